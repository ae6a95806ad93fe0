#include "po/POReprice.h"

#include "ap/clsAPVendor.h"
#include "po/Catalog.h"
#include "po/OrderChoice.h"
#include "po/POMessages.h"
#include "po/clsPOCatalog.h"
#include "po/clsPOPending.h"
#include "po/clsPORemaining.h"
#include "shared/report/clsReport.h"

// The work tables of the audit trail.

class clsPORepriced : public Record {
public:
    explicit clsPORepriced(Database& database) : Record(database, "PO Repriced", "clsPORepriced") {}

    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<QString> POType{this, "Type", 1};
    Field<QString> Name{this, "Name", 50};
    Field<QString> PreviousVendor{this, "Previous Vendor", 6, Key<6>};
    Field<Money> PreviousGross{this, "Previous Gross"};
    Field<Money> PreviousTax{this, "Previous Tax"};
    Field<Money> PreviousFreight{this, "Previous Freight"};
    Field<Money> PreviousDiscount{this, "Previous Discount"};
    Field<Money> PreviousNet{this, "Previous Net"};
    Field<QString> CurrentVendor{this, "Current Vendor", 6, Key<6>};
    Field<Money> CurrentTax{this, "Current Tax"};
    Field<Money> CurrentFreight{this, "Current Freight"};
    Field<Money> CurrentDiscount{this, "Current Discount"};
    Field<Money> CurrentNet{this, "Current Net"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Number"}); }
};

class clsPORepricedLine : public Record {
public:
    explicit clsPORepricedLine(Database& database)
        : Record(database, "PO Repriced Line", "clsPORepricedLine") {}

    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<int> LineNo{this, "Line No"};
    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> ItemCode{this, "Item Code", 16, Key<16>};
    Field<QString> Name{this, "Name", 50};
    Field<double> Quantity{this, "Quantity"};
    Field<Money> PreviousPrice{this, "Previous Price"}; // with tax and freight
    Field<Money> CurrentPrice{this, "Current Price"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Number", "Line No"}); }
};

namespace {

// The catalog price of an item passes to a vendor who has none of his own.
void CopyPrice(const clsPOPendingLine& line, const QString& from, const QString& to) {
    if (line.Division().isEmpty()) return;
    AddPricingRegion(line.Division(), to);
    clsPOVendorPrices known, price;
    if (!known.Read("=", line.Division(), from, NoRegion, line.ItemCode()) ||
        price.Read("=", line.Division(), to, NoRegion, line.ItemCode()))
        return;
    price.Assign(known);
    price.Vendor = to;
    SaveStamped(price);
}

void Reprice(const POReprice& run, clsPOPending& order, clsPORepriced& audit, clsPORepricedLine& auditLine) {
    const QString vendorBefore = order.Vendor();
    const Money discountBefore = order.PORevision().DiscountAmount();
    if (clsAPVendor vendor; !run.Vendor.isEmpty() && FormatKey(run.Vendor, 6) != vendorBefore) {
        if (!vendor.Read("=", run.Vendor))
            Abandon(QStringLiteral("Vendor Not on file."), POTitle, ExclamationIcon);
        order.TakeVendor(vendor, order.PORevision());
    }
    order.Region = NoRegion;
    clsPORevisions& totals = order.PORevision();
    if (!totals.BookMark()) { // there is nothing to reprice
        SaveStamped(order);
        return;
    }

    audit.AddNew();
    audit.Number = order.Number();
    audit.POType = order.POType();
    audit.Name = order.Description();
    audit.PreviousVendor = vendorBefore;
    audit.PreviousGross = totals.GrossAmount();
    audit.PreviousTax = totals.TaxAmount();
    audit.PreviousFreight = totals.FreightAmount();
    audit.PreviousDiscount = discountBefore;
    audit.PreviousNet = totals.NetAmount();
    QList<Money> linesBefore;
    for (const clsPOPendingLine& line : order.Lines())
        linesBefore << line.ExtendedCost() + line.SalesTax() + line.Freight();

    Release(order);
    totals.TaxRate = run.TaxRate.value_or(totals.TaxRate());
    totals.FreightRate = run.FreightRate.value_or(totals.FreightRate());
    if (run.FreightRate) totals.FreightIsAmount = false;
    totals.DiscountRate = run.DiscountRate.value_or(totals.DiscountRate());
    order.UpdateAmounts();
    order.SaveWhole();
    Commit(order);

    audit.CurrentVendor = order.Vendor();
    audit.CurrentTax = totals.TaxAmount();
    audit.CurrentFreight = totals.FreightAmount();
    audit.CurrentDiscount = totals.DiscountAmount();
    audit.CurrentNet = totals.NetAmount();
    audit.Save();
    for (const clsPOPendingLine& line : order.Lines()) {
        CopyPrice(line, vendorBefore, order.Vendor());
        auditLine.AddNew();
        auditLine.Number = order.Number();
        auditLine.LineNo = line.LineNo();
        auditLine.Division = line.Division();
        auditLine.ItemCode = line.ItemCode();
        auditLine.Name = line.Name();
        auditLine.Quantity = line.QuantityOrdered();
        auditLine.PreviousPrice = linesBefore.takeFirst();
        auditLine.CurrentPrice = line.NetAmount();
        auditLine.Save();
    }
}

} // namespace

QStringList POReprice::Chosen() const {
    // One that has ended has the amounts of its invoices.
    return OrderChoice{.Numbers = Numbers}.Find(
        {clsPOPending::Waiting + QStringLiteral(" AND NOT Ended"), {}});
}

int POReprice::Run(const MayChangeOrders& ask) const {
    clsReport report;
    InitReport(report,
               AuditTrail == Detail ? QStringLiteral("Popriced.rpt") : QStringLiteral("Poprices.rpt"));
    auto& audit = report.WorkTable<clsPORepriced>();
    auto& auditLine = report.WorkTable<clsPORepricedLine>();
    int done = 0;
    const bool committed = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        const QStringList numbers = Chosen();
        done = int(numbers.size());
        if (!done) Abandon(QStringLiteral("No purchase order meets your selection criteria."), POTitle);
        if (ask && !ask(done)) throw Abandoned{};
        Progress progress(QStringLiteral("Repricing Purchase Orders"), done);
        clsPOPending order;
        for (const QString& number : numbers) {
            progress.Advance();
            if (order.Read("=", number)) Reprice(*this, order, audit, auditLine);
        }
    });
    if (!committed) return 0;
    report.Destination = clsReport::Printer;
    if (AuditTrail != None) AfterSave([&] { report.Action(); }, POTitle);
    return done;
}
