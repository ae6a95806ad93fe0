#include "ap/clsAPInvoice.h"

#include "shared/values/RangeList.h"
#include "shared/values/Spread.h"

namespace {

SqlCondition UnpaidOf(const QString& vendors, const QString& invoices) {
    SqlCondition unpaid{QStringLiteral("i.Type = 1 AND i.Paid = 0"), {}};
    unpaid &= RangeListToSQL(QStringLiteral("i.Vendor"), vendors, 6);
    unpaid &= RangeListToSQL(QStringLiteral("i.Invoice"), invoices, 10);
    return unpaid;
}

} // namespace

void clsAPInvoice::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor", "Invoice", "Type"});
    layout.Index("ByType", {"Type", "Vendor", "Invoice"});
    layout.Index("UnpaidInvoices", {"Type", "Paid", "Vendor", "Invoice"});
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

void clsAPInvoice::SaveWhole() {
    Transaction transaction(DataFile());
    Payments();
    for (clsAPLine& line : Lines()) line.Payments();
    Save();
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
    Money balance = AdjustedNet();
    for (const clsAPPayment& payment : Payments()) balance -= payment.Amount();
    return balance;
}

bool clsAPInvoice::IsPaidOff() {
    Money discount = DiscountAmount();
    for (const clsAPPayment& payment : Payments()) discount -= payment.Discount();
    return discount.IsZero() && UnpaidBalance().IsZero();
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

void clsAPInvoice::AllocateLineAdjustments() {
    const auto isRetained = [](const clsAPLine& line) {
        return line.Account() && !IsBlank(line.Job()) && !line.RetainageReleased();
    };
    Money retained, released;
    for (const clsAPLine& line : Lines()) {
        if (isRetained(line)) retained += line.Amount();
        if (line.Account() && line.RetainageReleased()) released += line.Amount();
    }

    const Money net = NetAmount(), insurance = WorkersComp() + GeneralLiability();
    // The rate of the whole invoice falls with each release, that of the other lines does not.
    const Money rest = Gross() + Adjustment() - released;
    const double kept =
        1 - (released && rest ? RetainageAmount().ToDouble() / rest.ToDouble() : RetainageRate() / 100);
    Spread insuranceShares(insurance, net), discountShares(DiscountAmount(), net);
    Spread retainageShares(RetainageAmount(), retained);
    for (clsAPLine& line : Lines()) {
        const Money amount = line.Amount();
        if (line.Account()) {
            line.WCGLI = insuranceShares.Next(amount);
            line.DiscountAmount = discountShares.Next(amount);
            if (isRetained(line)) line.RetainageAmount = retainageShares.Next(amount);
        } else { // cost that goes to the job only, besides the invoice's amounts
            line.WCGLI = ShareOf(insurance, amount, net);
            line.DiscountAmount = ShareOf(DiscountAmount(), amount, net);
            if (!line.RetainageReleased())
                line.RetainageAmount = kept == 0 ? Money() : amount.Times(1 / kept - 1);
        }
    }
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
    SqlCondition retaining{QStringLiteral("i.Type = 1 AND i.\"Retainage amount\" > 0"), {}};
    retaining &= RangeListToSQL(QStringLiteral("i.Vendor"), vendors, 6);
    return Keys(retaining.Text, retaining.Bound);
}

QList<APInvoiceKey> clsAPInvoice::UnpaidInvoices(const QString& vendors, const QString& invoices,
                                                 bool includeHolds) {
    const SqlCondition unpaid = UnpaidOf(vendors, invoices);
    DataFile().Execute(
        QStringLiteral("UPDATE %1 SET \"Unpaid invoices\" = 1 WHERE \"Unpaid invoices\" = 0 AND "
                       "Vendor IN (SELECT i.Vendor FROM %2 AS i WHERE %3)")
            .arg(TableName("AP Vendors"), TableName(), unpaid.Text),
        unpaid.Bound);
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
    return CountRows(QStringLiteral("PO = ?"), {FormatKey(purchaseOrder, 10)}) > 0;
}

int clsAPInvoice::LastOrderLine(const QString& purchaseOrder) {
    return CompanyDatabase()
        .QueryValue(QStringLiteral("SELECT max(\"Line No\") FROM \"AP Invoices\" JOIN \"AP Lines\" USING "
                                   "(Vendor, Invoice, Type) WHERE PO = ?"),
                    {FormatKey(purchaseOrder, 10)})
        .ToInt();
}
