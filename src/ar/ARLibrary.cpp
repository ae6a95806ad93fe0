#include "ar/ARLibrary.h"

#include "ar/clsARCustomer.h"

QString ARBatchReference() {
    return QStringLiteral("%1 %2")
        .arg(ControlInfo().SysDate().toString(QStringLiteral("yyyyMMdd")))
        .arg(ControlInfo().ARBatchNumber(), 2, 10, QLatin1Char('0'));
}

QDate CalculateARDueDate(const QString& customer, const QDate& invoiceDate) {
    clsARCustomer owing;
    return invoiceDate.isValid() && owing.Read("=", customer) ? owing.DueDate(invoiceDate) : QDate();
}

void UpdateCustomerActivity(const QString& customer, const QDate& date, Money amount) {
    clsARCustomer row;
    if (!row.Read("=", customer)) return;
    if (!row.LastActivity().isValid() || row.LastActivity() < date) row.LastActivity = date;
    if (amount) row.PurchasesThisYear.Add(amount);
    row.Save();
}

bool IsNewSalesYear(const QDate& date) {
    ControlInfo().Read();
    const int month = ControlInfo().ARUseCalendarYear() ? 12 : ControlInfo().MonthFiscalYearEnds();
    return date >= QDate(ControlInfo().CurrentSalesYear(), month, 1).addMonths(1);
}

static bool Exists(const char* query) {
    return !CompanyDatabase().QueryValue(QLatin1String(query)).IsNull();
}

bool NoPendingARInvoices() {
    return !Exists("SELECT 1 FROM \"AR Invoices\" WHERE Processed = 0 LIMIT 1");
}

bool UnpaidARInvoicesExist() {
    return Exists("SELECT 1 FROM \"AR Invoices\" WHERE Processed = 1 AND Paid = 0 LIMIT 1");
}

bool ReceiptsExist() {
    return Exists("SELECT 1 FROM \"AR Receipts\" LIMIT 1");
}

void FillARReportDetail(clsARDetail& detail, const QString& condition, const Values& bound,
                        const QDate& until) {
    if (!detail.Init()) return;
    const QString deposited = QStringLiteral("NOT EXISTS (SELECT 1 FROM main.\"AR Receipts\" r WHERE "
                                             "r.ReceiptID = p.ReceiptID AND r.DepositDate > ?1)");
    const QString paid =
        QStringLiteral("coalesce((SELECT sum(Amount) FROM main.\"AR Payments\" p WHERE p.CustomerID = "
                       "i.CustomerID AND p.InvoiceNumber = i.InvoiceNumber AND p.Processed = i.Processed "
                       "AND %1), 0)")
            .arg(deposited);
    QStringList conditions;
    if (!condition.isEmpty()) conditions << u'(' + condition + u')';
    if (until.isValid())
        conditions << QStringLiteral("\"Date Processed\" <= ?1 AND Amount + Adjustment + \"Sales tax "
                                     "amount\" - RetainageAmount <> ") +
                          paid;
    const QString invoices =
        QStringLiteral("(SELECT CustomerID, InvoiceNumber, Processed FROM main.\"AR Invoices\" i%1)")
            .arg(conditions.isEmpty() ? QString()
                                      : QStringLiteral(" WHERE ") + conditions.join(QStringLiteral(" AND ")));
    const Values dateAndBound = Values{until.isValid() ? until : QDate(9999, 12, 31)} + bound;
    const auto fill = [&](const QString& columns, const QString& rows) {
        // The date comes first, so that the condition's values follow it.
        detail.DataFile().Execute(
            QStringLiteral("WITH Until(Date) AS (SELECT ?1) INSERT INTO \"%1\".\"AR Detail\"(CustomerID, "
                           "InvoiceNumber, Processed, %2) %3")
                .arg(QString::fromUtf8(detail.Schema()), columns, rows),
            dateAndBound);
    };
    Transaction transaction(detail.DataFile());
    fill(QStringLiteral("Payments"), QStringLiteral("SELECT i.*, %1 FROM %2 i").arg(paid, invoices));
    fill(QStringLiteral("Line, Description, Quantity, Unit, Per, Total"),
         QStringLiteral("SELECT l.CustomerID, l.InvoiceNumber, l.Processed, Line, Description, Quantity, "
                        "Unit, Per, Total FROM main.\"AR InvoiceLines\" l NATURAL JOIN ") +
             invoices);
    fill(QStringLiteral("ReceiptID, Amount"),
         QStringLiteral("SELECT p.CustomerID, p.InvoiceNumber, p.Processed, ReceiptID, Amount FROM "
                        "main.\"AR Payments\" p NATURAL JOIN %1 WHERE %2")
             .arg(invoices, deposited));
    transaction.Commit();
}
