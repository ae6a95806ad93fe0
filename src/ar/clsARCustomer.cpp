#include "ar/clsARCustomer.h"

#include "ar/ARLibrary.h"

void clsARCustomer::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"CustomerID"});
    layout.Index("ByName", {"Name"});
    layout.Totals({"PurchasesLastYear", "PurchasesThisYear"});
}

// Takes his recurring invoices along: else whoever gets the code later would be billed by them.
bool clsARCustomer::DeleteKeys(const Values& given) {
    const Value customer = Customer.Convert(AllKeys(given)[0]);
    Transaction transaction(DataFile());
    if (!Record::DeleteKeys(given)) return false;
    DataFile().Execute(
        QStringLiteral("DELETE FROM %1 WHERE CustomerID = ?").arg(TableName("AR Recurring Invoices")),
        {customer});
    transaction.Commit();
    return true;
}

const QList<QByteArray>& clsARCustomer::NoteNames() {
    static const QList<QByteArray> names{"Note1", "Note2", "Note3", "Note4", "Note5", "Note6"};
    return names;
}

QDate clsARCustomer::DueDate(const QDate& invoiceDate) const {
    if (DueIn() > 0) return invoiceDate.addDays(DueIn());
    if (DueOn() > 0) return NextDayOfMonth(invoiceDate, DueOn());
    return invoiceDate.addMonths(1);
}

QString clsARCustomer::Autonumber() const {
    ControlInfo().Read();
    const int sequence = ControlInfo().ARAutonumber();
    const QString last = sequence == 1   ? ControlInfo().ARLastInvoiceNumber()
                         : sequence == 2 ? LastInvoiceNumber()
                                         : QString();
    bool isNumber = false;
    qint64 number = last.trimmed().toLongLong(&isNumber);
    return isNumber ? QString::number(FreeNumber(number + 1)) : QString();
}

// Recurring invoices and other modules take numbers of their own.
qint64 clsARCustomer::FreeNumber(qint64 number) const {
    const bool isShared = ControlInfo().ARAutonumber() == 1;
    const QString taken =
        QStringLiteral("SELECT 1 FROM %1 WHERE InvoiceNumber = ?%2 LIMIT 1")
            .arg(TableName("AR Invoices"), isShared ? QString() : QStringLiteral(" AND CustomerID = ?"));
    for (;; ++number) {
        Values keys{NormalizeInvoiceCode(QString::number(number))};
        if (!isShared) keys << Customer();
        if (DataFile().QueryValue(taken, keys).IsNull()) return number;
    }
}

void clsARCustomer::NumberUsed(const QString& invoice) {
    bool isNumber = false;
    invoice.trimmed().toLongLong(&isNumber);
    LastInvoiceNumber = isNumber ? invoice.trimmed() : QString();
    ControlInfo().ARLastInvoiceNumber = LastInvoiceNumber;
}

void clsARCustomer::CountSales() {
    const int year = ControlInfo().CurrentSalesYear();
    const auto sold = [&](const QDate& from, const QDate& before) {
        return DataFile()
            .QueryValue(
                QStringLiteral(R"(SELECT sum(Amount + Adjustment + "Sales tax amount" - RetainageAmount) )"
                               R"(FROM %1 WHERE CustomerID = ? )"
                               R"(AND Processed = 1 AND InvoiceDate >= ? AND InvoiceDate < ?)")
                    .arg(TableName("AR Invoices")),
                {Customer(), from, before})
            .ToMoney();
    };
    PurchasesThisYear = sold(FirstDayOfSalesYear(year), {9999, 12, 31});
    PurchasesLastYear = sold(FirstDayOfSalesYear(year - 1), FirstDayOfSalesYear(year));
}

QList<Bookmark> clsARCustomer::PayableInvoices() {
    QList<Bookmark> invoices;
    for (const Values& row : DataFile().Query(
             QStringLiteral("SELECT rowid FROM %1 i WHERE CustomerID = ? AND Processed = 1 AND Paid = 0 AND "
                            "NOT EXISTS (SELECT 1 FROM %1 p WHERE p.CustomerID = i.CustomerID AND "
                            "p.InvoiceNumber = i.InvoiceNumber AND p.Processed = 0) ORDER BY InvoiceNumber")
                 .arg(TableName("AR Invoices")),
             {Customer()}))
        invoices << row[0].ToInt();
    return invoices;
}

bool clsARCustomer::Has(const char* table, const char* condition) {
    return !DataFile()
                .QueryValue(QStringLiteral("SELECT 1 FROM %1 WHERE CustomerID = ? AND %2 LIMIT 1")
                                .arg(TableName(table), QLatin1String(condition)),
                            {Customer()})
                .IsNull();
}

bool clsARCustomer::UnpaidInvoices() {
    return Has("AR Invoices", "Paid = 0");
}

bool clsARCustomer::UnappliedReceipts() {
    return Has("AR Receipts", "Applied = 0");
}

Money clsARCustomer::Retainage() {
    return DataFile()
        .QueryValue(
            QStringLiteral("SELECT coalesce(sum(RetainageAmount), 0) FROM %1 WHERE CustomerID = ? AND "
                           "Processed = 1")
                .arg(TableName("AR Invoices")),
            {Customer()})
        .ToMoney();
}
