#include "ar/ARLibrary.h"

#include "ar/clsARCustomer.h"
#include "shared/clsControlInfo.h"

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
    const Value last = until.isValid() ? until : QDate(9999, 12, 31);
    const QString deposited = QStringLiteral("NOT EXISTS (SELECT 1 FROM main.\"AR Receipts\" r WHERE "
                                             "r.ReceiptID = p.ReceiptID AND r.DepositDate > ?)");
    const QString invoices =
        QStringLiteral("(SELECT CustomerID, InvoiceNumber, Processed FROM main.\"AR "
                       "Invoices\"%1)")
            .arg(condition.isEmpty() ? QString() : QStringLiteral(" WHERE ") + condition);
    const QString target =
        QStringLiteral("INSERT INTO \"%1\".\"AR Detail\"(CustomerID, InvoiceNumber, Processed")
            .arg(QString::fromUtf8(detail.Schema()));
    Transaction transaction(detail.DataFile());
    detail.DataFile().Execute(
        target +
            QStringLiteral(", Payments) SELECT i.*, coalesce((SELECT sum(Amount) FROM main.\"AR Payments\" "
                           "p WHERE p.CustomerID = i.CustomerID AND p.InvoiceNumber = i.InvoiceNumber AND "
                           "p.Processed = i.Processed AND ") +
            deposited + QStringLiteral("), 0) FROM ") + invoices + QStringLiteral(" i"),
        Values{last} + bound);
    detail.DataFile().Execute(
        target +
            QStringLiteral(", Line, Description, Quantity, Unit, Per, Total) SELECT l.CustomerID, "
                           "l.InvoiceNumber, l.Processed, Line, Description, Quantity, Unit, Per, Total "
                           "FROM main.\"AR InvoiceLines\" l NATURAL JOIN ") +
            invoices,
        bound);
    detail.DataFile().Execute(target +
                                  QStringLiteral(", ReceiptID, Amount) SELECT p.CustomerID, "
                                                 "p.InvoiceNumber, p.Processed, ReceiptID, Amount FROM "
                                                 "main.\"AR Payments\" p NATURAL JOIN ") +
                                  invoices + QStringLiteral(" WHERE ") + deposited,
                              bound + Values{last});
    transaction.Commit();
}
