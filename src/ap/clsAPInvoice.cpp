#include "ap/clsAPInvoice.h"

#include "ap/clsAPVendor.h"
#include "jc/JobUse.h"
#include "shared/values/RangeList.h"
#include "shared/values/Spread.h"

namespace {

SqlCondition UnpaidOf(const QString& vendors, const QString& invoices) {
    SqlCondition unpaid{QStringLiteral("i.Type = 1 AND i.Paid = 0"), {}};
    unpaid &= RangeListToSQL(QStringLiteral("i.Vendor"), vendors, 6);
    unpaid &= RangeListToSQL(QStringLiteral("i.Invoice"), invoices, 10);
    return unpaid;
}

// The rate that gives the amount, as it is typed.
double RateOf(Money amount, Money whole) {
    return whole.IsZero() ? 0 : FNR(100 * amount.ToDouble() / whole.ToDouble(), 2);
}

} // namespace

const QString clsAPInvoice::OrdersDrawnOn =
    QStringLiteral(R"(SELECT PO FROM "AP Invoices" JOIN "AP Lines" AS drawn USING (Vendor, Invoice, Type) )"
                   R"(JOIN "PO Pending Line" AS ordered ON ordered.Number = PO )"
                   R"(AND ordered."Line No" = drawn."Line No")");

void clsAPInvoice::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor", "Invoice", "Type"});
    layout.Index("ByType", {"Type", "Vendor", "Invoice"});
    layout.Index("UnpaidInvoices", {"Type", "Paid", "Vendor", "Invoice"});
    layout.Index("ByOrder", {"PO", "Type"});
}

void clsAPInvoice::Loaded() {
    Lines.Forget();
    Payments.Forget();
}

void clsAPInvoice::Store(Bookmark at) {
    Write(at);
    Payments.TakeKey();
    Lines.TakeKey();
    for (clsAPLine& line : Lines.InMemory()) line.Payments.TakeKey();
}

bool clsAPInvoice::DeleteKeys(const Values& keys) {
    if (!Record::DeleteKeys(keys)) return false;
    Loaded();
    return true;
}

short clsAPInvoice::NextLineNumber() {
    short highest = 0;
    for (const clsAPLine& line : Lines()) highest = std::max(highest, line.Line());
    return short(highest + 1);
}

void clsAPInvoice::Begin(const clsAPVendor& vendor, const QString& number) {
    AddNew();
    Vendor = vendor.Vendor();
    Invoice = number;
    InvType = Pending;
    Operation = Add;
    DiscountRate = vendor.DiscountRate();
    RetainageRate = vendor.RetainageRate();
    DiscountRateEntered = true;
    RetainageRateEntered = true;
}

void clsAPInvoice::SaveWhole() {
    Transaction transaction(DataFile());
    Payments();
    for (clsAPLine& line : Lines()) line.Payments();
    Record::Save();
    Payments.Save();
    Lines.Save();
    for (clsAPLine& line : Lines()) line.Payments.Save();
    transaction.Commit();
}

void clsAPInvoice::MakePending(const char* operation) {
    Payments();
    for (clsAPLine& line : Lines()) line.Payments();
    InvType = Pending;
    Operation = operation;
}

Money clsAPInvoice::UnpaidBalance() {
    return AdjustedNet() - AmountPaid();
}

bool clsAPInvoice::IsPaidOff() {
    return DiscountTaken() == DiscountAmount() && UnpaidBalance().IsZero();
}

Money clsAPInvoice::UnpaidLineAmount() {
    Money unpaid;
    for (const clsAPLine& line : Lines())
        if (line.Account() && line.IsValidLine())
            unpaid += line.Amount() - line.PaymentAmount() - line.WCGLI();
    return unpaid;
}

Money clsAPInvoice::UnpaidDiscount() {
    Money unpaid;
    for (const clsAPLine& line : Lines()) {
        const Money discount = line.DiscountAmount(), payable = line.Amount() - discount;
        if (line.Account() && line.IsValidLine() && line.Amount() && payable)
            unpaid += discount - ShareOf(discount, line.PaymentAmount(), payable);
    }
    return unpaid;
}

void clsAPInvoice::ComputeRetainage() {
    const Money total = Gross() + Adjustment();
    if (RetainageRateEntered())
        RetainageAmount = total.Times(RetainageRate() / 100);
    else
        RetainageRate = RateOf(RetainageAmount(), total);
}

void clsAPInvoice::Withhold(const clsAPVendor& vendor) {
    if (HasExpired(vendor.WorkersCompCertificateExpires(), InvoiceDate()))
        WorkersComp = vendor.WorkersComp(NetAmount());
    if (HasExpired(vendor.GeneralLiabInsuranceExpires(), InvoiceDate()))
        GeneralLiability = vendor.GLI(NetAmount());
}

void clsAPInvoice::FollowWithheld(const Withheld& former, const clsAPVendor& vendor) {
    const Money net = NetAmount();
    const bool isMore = net.Abs() > former.Net.Abs() && (net < Money()) == (former.Net < Money());
    const auto follow = [&](Money held, auto rated) {
        if (!held) return held;
        if (rated(former.Net) == held) return rated(net); // no share of what was rounded
        return isMore ? held + rated(net) - rated(former.Net) : ShareOf(held, net, former.Net).Rounded();
    };
    WorkersComp = follow(former.WorkersComp, [&](Money of) { return vendor.WorkersComp(of); });
    GeneralLiability = follow(former.Liability, [&](Money of) { return vendor.GLI(of); });
}

void clsAPInvoice::ComputeDiscount() {
    if (DiscountRateEntered())
        DiscountAmount = NetAmount().Times(DiscountRate() / 100);
    else
        DiscountRate = RateOf(DiscountAmount(), NetAmount());
}

void clsAPInvoice::ChangeDiscount(Money change) {
    DiscountAmount = DiscountAmount() + change;
    DiscountRateEntered = false;
    ComputeDiscount();
}

void clsAPInvoice::ReopenRetainage() {
    const auto isCharged = [](const clsAPLine& line) { return line.Account() && !IsBlank(line.Job()); };
    if (!RetainageAmount()) return;
    for (const clsAPLine& line : Lines())
        if (isCharged(line) && !line.RetainageReleased()) return;
    for (clsAPLine& line : Lines()) {
        line.RetainageReleased = false;
        line.RetainageAmount = Money();
    }
}

void clsAPInvoice::SpreadRetainage() {
    ReopenRetainage();
    Money billed;
    for (const clsAPLine& line : Lines())
        if (!line.RetainageReleased()) billed += line.Billed();
    Spread shares(RetainageAmount(), billed);
    for (clsAPLine& line : Lines()) {
        if (line.RetainageReleased()) continue;
        const Money whole = line.Billed();
        line.RetainageAmount = shares.Next(whole);
        line.Amount = whole - line.RetainageAmount();
    }
}

void clsAPInvoice::SignOrderCharges() {
    double charges = 0;
    for (const clsAPLine& line : Lines()) charges += line.POSalesTax() + line.POFreight();
    if (charges * Adjustment().ToDouble() >= 0) return;
    for (clsAPLine& line : Lines()) {
        line.POSalesTax = -line.POSalesTax();
        line.POFreight = -line.POFreight();
    }
}

// Lines with an account share what the invoice withholds, discounts and retains. Costs that go to a job only are besides
// the invoice's amounts and bear as much of each.
void clsAPInvoice::ShareInsurance() {
    const auto isPaidOff = [](clsAPLine& line) {
        return line.Account() && line.WCGLI() && line.AmountPaid() &&
               line.AmountPaid() + line.DiscountTaken() + line.WCGLI() == line.Amount();
    };
    const Money net = NetAmount(), insurance = WorkersComp() + GeneralLiability();
    Money openNet = net, openInsurance = insurance;
    for (clsAPLine& line : Lines()) {
        if (!isPaidOff(line)) continue;
        openNet -= line.Amount();
        openInsurance -= line.WCGLI();
    }
    const bool keeps = openInsurance.IsZero() || (openInsurance.Abs() <= openNet.Abs() &&
                                                  (openInsurance < Money()) == (openNet < Money()));
    Spread shares(keeps ? openInsurance : insurance, keeps ? openNet : net);
    for (clsAPLine& line : Lines())
        if (!line.Account())
            line.WCGLI = ShareOf(insurance, line.Amount(), net);
        else if (!keeps || !isPaidOff(line))
            line.WCGLI = shares.Next(line.Amount());
}

void clsAPInvoice::ShareDiscount() {
    const Money net = NetAmount(), discount = DiscountAmount();
    Spread shares(discount, net);
    for (clsAPLine& line : Lines())
        line.DiscountAmount =
            line.Account() ? shares.Next(line.Amount()) : ShareOf(discount, line.Amount(), net);
}

void clsAPInvoice::ShareRetainage() {
    Money retained, held, released, ledgerOnly, costOnly;
    for (const clsAPLine& line : Lines()) {
        if (!line.Account()) {
            costOnly += line.Amount();
        } else if (IsBlank(line.Job())) {
            ledgerOnly += line.Amount();
        } else if (!line.RetainageReleased()) {
            retained += line.Amount();
            held += line.RetainageAmount();
        }
        if (line.Account() && line.RetainageReleased()) released += line.Amount();
    }
    // Costs of a job only hold back as much as the others. But where they stand for lines that are charged to
    // an account only, the rest of the lines bears their retainage already.
    Money costRetainage = RetainageAmount();
    if (ledgerOnly && (ledgerOnly > Money()) == (costOnly > Money()))
        costRetainage = ledgerOnly.Abs() < costOnly.Abs()
                            ? ShareOf(costRetainage, costOnly - ledgerOnly, costOnly)
                            : Money();
    const bool isSpread =
        !PO().isEmpty() && held == RetainageAmount(); // whole amounts were billed, to the cent
    Spread shares(RetainageAmount(), retained), costShares(costRetainage, NetAmount() - released);
    for (clsAPLine& line : Lines()) {
        if (line.RetainageReleased()) continue;
        if (!line.Account())
            line.RetainageAmount = costShares.Next(line.Amount());
        else if (!IsBlank(line.Job()) && !isSpread)
            line.RetainageAmount = shares.Next(line.Amount());
    }
}

void clsAPInvoice::AllocateLineAdjustments() {
    ReopenRetainage();
    ShareRetainage();
    ShareInsurance();
    ShareDiscount();
}

QList<APInvoiceKey> clsAPInvoice::Keys(const QString& condition, const Values& bound) {
    QList<APInvoiceKey> keys;
    if (!Init()) return keys;
    for (const Values& row : DataFile().Query(
             QStringLiteral("SELECT i.Vendor, i.Invoice, i.Type FROM %1 AS i LEFT JOIN %2 AS v ON v.Vendor = "
                            "i.Vendor WHERE %3 ORDER BY i.Vendor, i.Invoice")
                 .arg(TableName(), TableName("AP Vendors"), condition),
             bound))
        keys.append({row[0].ToText(), row[1].ToText(), int(row[2].ToInt())});
    return keys;
}

QList<APInvoiceKey> clsAPInvoice::TransactionList() {
    return Keys(QStringLiteral("i.Type = 0"), {});
}

QList<APInvoiceKey> clsAPInvoice::WithRetainage(const QString& vendors) {
    SqlCondition retaining{QStringLiteral(R"(i.Type = 1 AND i."Retainage amount" <> 0)"), {}};
    retaining &= RangeListToSQL(QStringLiteral("i.Vendor"), vendors, 6);
    return Keys(retaining.Text, retaining.Bound);
}

QList<APInvoiceKey> clsAPInvoice::UnpaidInvoices(const QString& vendors, const QString& invoices,
                                                 bool includeHolds) {
    const SqlCondition unpaid = UnpaidOf(vendors, invoices);
    return Keys(unpaid.Text + QStringLiteral(" AND ifnull(v.Hold, 0) = 0") +
                    (includeHolds ? QString() : QStringLiteral(" AND i.Hold = 0")),
                unpaid.Bound);
}

bool clsAPInvoice::UnpaidInvoicesExist(const QString& vendors, const QString& invoices) {
    const SqlCondition unpaid = UnpaidOf(vendors, invoices);
    return Init() &&
           !DataFile()
                .QueryValue(
                    QStringLiteral("SELECT 1 FROM %1 AS i WHERE %2 LIMIT 1").arg(TableName(), unpaid.Text),
                    unpaid.Bound)
                .IsNull();
}

bool clsAPInvoice::DrawsOnOrder(const QString& purchaseOrder) {
    return CompanyDatabase()
        .QueryValue(QStringLiteral("SELECT ? IN (%1)").arg(OrdersDrawnOn), {FormatKey(purchaseOrder, 10)})
        .ToBool();
}

int clsAPInvoice::LastOrderLine(const QString& purchaseOrder) {
    return CompanyDatabase()
        .QueryValue(QStringLiteral(R"(SELECT max("Line No") FROM "AP Invoices" )"
                                   R"(JOIN "AP Lines" USING (Vendor, Invoice, Type) WHERE PO = ?)"),
                    {FormatKey(purchaseOrder, 10)})
        .ToInt();
}

static const UsesJobs unpaid(UsesJobs::UnpaidInvoices, R"(
    SELECT trim(i.Vendor) || ' ' || trim(i.Invoice) FROM "AP Invoices" AS i WHERE Type = 1 AND NOT Paid
        AND EXISTS (SELECT 1 FROM "AP Lines" AS l WHERE l.Vendor = i.Vendor AND l.Invoice = i.Invoice
            AND l.Type = i.Type AND Job = ?1 AND ?2 IN ('', Category)))");
// A release after the job's deletion would reach the ledger, but no job.
static const UsesJobs retaining(UsesJobs::HeldRetainage, R"(
    SELECT trim(i.Vendor) || ' ' || trim(i.Invoice) FROM "AP Invoices" AS i WHERE Type = 1 AND Paid
        AND "Retainage amount" <> 0 AND EXISTS (SELECT 1 FROM "AP Lines" AS l WHERE l.Vendor = i.Vendor
            AND l.Invoice = i.Invoice AND l.Type = i.Type AND Job = ?1 AND ?2 IN ('', Category)
            AND l."Retainage amount" <> 0 AND NOT l."Retainage released"))");
static const UsesJobs waiting(UsesJobs::WaitingEntries, R"(
    SELECT 'invoice ' || trim(i.Vendor) || ' ' || trim(i.Invoice) FROM "AP Invoices" AS i WHERE Type = 0
        AND EXISTS (SELECT 1 FROM "AP Lines" AS l WHERE l.Vendor = i.Vendor AND l.Invoice = i.Invoice
            AND l.Type = i.Type AND Job = ?1 AND ?2 IN ('', Category)))");
