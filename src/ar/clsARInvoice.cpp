#include "ar/clsARInvoice.h"

#include "ar/clsARReceipt.h"
#include "gl/GLLibrary.h"
#include "jc/JobUse.h"

void clsARInvoice::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"CustomerID", "InvoiceNumber", "Processed"});
    layout.Index("ByProcessed", {"Processed", "CustomerID", "InvoiceNumber"});
    layout.Index("ByNumber", {"InvoiceNumber"});
    layout.Index("UnpaidInvoices",
                 {"Processed", "Paid", "CustomerID", "InvoiceNumber"}); // as payables have it
}

bool clsARInvoice::SaveAt(Bookmark at) {
    if (SalesTaxAmount() != SalesTax()) SalesTaxAmount = SalesTax();
    if (RetainageAmount() != Retainage()) RetainageAmount = Retainage();
    return Record::SaveAt(at);
}

bool clsARInvoice::BillsRetainage() const {
    return IncomeAccount() && IncomeAccount() == RetainageAccount() && IncomeAccount() < FirstIncomeAccount;
}

void clsARInvoice::Loaded() {
    Lines.Forget();
    Payments.Forget();
}

void clsARInvoice::SaveWhole() {
    Transaction transaction(DataFile());
    Lines();
    Payments();
    Record::Save();
    Lines.Save();
    Payments.Save();
    transaction.Commit();
}

void clsARInvoice::AssignWhole(clsARInvoice& other) {
    Assign(other);
    for (const clsARLine& line : other.Lines()) Lines.Add().Assign(line);
    for (const clsARPayment& payment : other.Payments()) Payments.Add().Assign(payment);
}

void clsARInvoice::MakePending(Operations operation) {
    for (clsARLine& line : Lines()) line.Line = 0; // a new row: the processed copy keeps its own
    Payments();
    Processed = PendingCopy;
    Operation = operation;
}

Money clsARInvoice::LinesTotal() {
    Money total;
    for (const clsARLine& line : Lines()) total += line.Per().Times(line.Quantity());
    return total;
}

Money clsARInvoice::TotalPayments() {
    Money total;
    for (const clsARPayment& payment : Payments()) total += payment.Amount();
    return total;
}

void clsARInvoice::FollowRates() {
    const auto follow = [this](Field<double>& rate, Field<Money>& amount, bool rateEntered, double highest,
                               int decimals) {
        const Money gross = AdjustedGross();
        if (rateEntered) {
            amount = gross.Times(rate() / 100);
        } else if (amount().IsZero() || gross.IsZero()) {
            rate = 0;
            amount = Money();
        } else {
            rate = std::clamp(FNR(100 * amount().ToDouble() / gross.ToDouble(), decimals), 0.0, highest);
        }
    };
    follow(SalesTaxRate, SalesTaxAmount, SalesTaxRateEntered(), 99.9999, 4);
    follow(RetainageRate, RetainageAmount, RetainageRateEntered(), 99.99, 2);
}

QList<Bookmark> clsARInvoice::TransactionList() {
    QList<Bookmark> pending;
    if (!Init()) return pending;
    for (const Values& row : DataFile().Query(
             QStringLiteral("SELECT rowid FROM %1 WHERE Processed = 0 ORDER BY CustomerID, InvoiceNumber")
                 .arg(TableName())))
        pending << row[0].ToInt();
    return pending;
}

bool clsARInvoice::IsCleared() {
    return std::any_of(Payments().begin(), Payments().end(), [](const clsARPayment& payment) {
        clsARReceipt receipt;
        return receipt.Read("=", payment.Receipt()) && receipt.IsCleared();
    });
}

int clsARInvoice::FirstReceipt() {
    return int(
        DataFile()
            .QueryValue(QStringLiteral("SELECT min(r.ReceiptID) FROM %1 p JOIN %2 r ON r.ReceiptID = "
                                       "p.ReceiptID WHERE p.CustomerID = ? AND p.InvoiceNumber = ? AND "
                                       "p.Processed = ? AND r.FirstRecord = 1")
                            .arg(TableName("AR Payments"), TableName("AR Receipts")),
                        {Customer(), Invoice(), Processed()})
            .ToInt());
}

static const UsesJobs unpaid(UsesJobs::UnpaidInvoices, R"(
    SELECT trim(CustomerID) || ' ' || trim(InvoiceNumber) FROM "AR Invoices"
        WHERE Processed = 1 AND NOT Paid AND Job = ?1 AND ?2 = '')");
static const UsesJobs waiting(UsesJobs::WaitingEntries, R"(
    SELECT 'invoice ' || trim(CustomerID) || ' ' || trim(InvoiceNumber) FROM "AR Invoices"
        WHERE Processed = 0 AND Job = ?1 AND ?2 = '')");
