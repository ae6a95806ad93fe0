#include "ar/ARLibrary.h"

#include "ar/clsARCustomer.h"
#include "gl/clsGLAccount.h"

QDate CalculateARDueDate(const QString& customer, const QDate& invoiceDate) {
    clsARCustomer owing;
    return invoiceDate.isValid() && owing.Read("=", customer) ? owing.DueDate(invoiceDate) : QDate();
}

void UpdateCustomerActivity(const QString& customer, const QDate& date, Money amount,
                            const QDate& invoiceDate) {
    clsARCustomer row;
    if (!row.Read("=", customer)) return;
    if (!row.LastActivity().isValid() || row.LastActivity() < date) row.LastActivity = date;
    const QDate sold = invoiceDate.isValid() ? invoiceDate : date;
    const int year = ControlInfo().CurrentSalesYear();
    if (amount && sold >= FirstDayOfSalesYear(year))
        row.PurchasesThisYear.Add(amount);
    else if (amount && sold >= FirstDayOfSalesYear(year - 1)) // what is older counts no more
        row.PurchasesLastYear.Add(amount);
    row.Save();
}

QDate FirstDayOfSalesYear(int year) {
    const int lastMonth = ControlInfo().ARUseCalendarYear() ? 12 : ControlInfo().MonthFiscalYearEnds();
    return QDate(year - 1, lastMonth, 1).addMonths(1);
}

bool IsNewSalesYear(const QDate& date) {
    ControlInfo().Read();
    return date >= FirstDayOfSalesYear(ControlInfo().CurrentSalesYear() + 1);
}

static bool Exists(const char* query) {
    return !CompanyDatabase().QueryValue(QLatin1String(query)).IsNull();
}

bool NoPendingARInvoices() {
    return !Exists(R"(SELECT 1 FROM "AR Invoices" WHERE Processed = 0 LIMIT 1)");
}

QString ProblemOfBill(const QString& customer, const QList<std::pair<const char*, int>>& accounts) {
    if (!clsARCustomer().Read("=", customer)) return QStringLiteral("its customer is not on file");
    for (const auto& [name, account] : accounts)
        if (!clsGLAccount().IsGLPostingAccount(account))
            return QStringLiteral("its %1 account %2 takes no postings")
                .arg(QLatin1String(name))
                .arg(account);
    return {};
}

bool UnpaidARInvoicesExist() {
    return Exists(R"(SELECT 1 FROM "AR Invoices" WHERE Processed = 1 AND Paid = 0 LIMIT 1)");
}

bool ARRetainageExists() {
    return Exists(R"(SELECT 1 FROM "AR Invoices" WHERE Processed = 1 AND RetainageAmount > 0 LIMIT 1)");
}

bool ReceiptsExist() {
    return Exists(R"(SELECT 1 FROM "AR Receipts" LIMIT 1)");
}

const char* const IsLatestCopy = R"((NOT (i.Processed = 0 AND i.Operation = 2) AND NOT EXISTS )"
                                 R"((SELECT 1 FROM main."AR Invoices" p WHERE p.CustomerID = i.CustomerID )"
                                 R"(AND p.InvoiceNumber = i.InvoiceNumber AND p.Processed < i.Processed)))";

int SalesTaxAccountOf(const QString& customer, const QString& job, const QString& except) {
    const int last =
        job.trimmed().isEmpty()
            ? 0
            : int(CompanyDatabase()
                      .QueryValue(QStringLiteral(R"(SELECT SalesTaxAccount FROM "AR Invoices" i )"
                                                 R"(WHERE CustomerID = ? AND Job = ? AND InvoiceNumber <> ? )"
                                                 R"(AND "Sales tax amount" > 0 AND %1 )"
                                                 R"(ORDER BY InvoiceDate DESC, "Entered at" DESC LIMIT 1)")
                                      .arg(QLatin1String(IsLatestCopy)),
                                  {FormatKey(customer, 6), FormatKey(job, 6), except})
                      .ToInt());
    return clsGLAccount().IsGLPostingAccount(last) ? last : ControlInfo().SalesTaxAccount();
}

// The one that a new contract goes on with was entered under the same number.
const char* const IsContractRetainage =
    R"((substr(i.InvoiceNumber, -2) = '00' AND (i.Source = 'CB' )"
    R"(OR EXISTS (SELECT 1 FROM main."CB Information" c WHERE c.CustomerID = i.CustomerID )"
    R"(AND i.InvoiceNumber = 'CB' || substr('000000' || trim(c.ContractID), -6) || '00'))))";

// From a query that gives the invoice copies with their net amounts and payments.
static void Fill(clsARDetail& detail, const QString& invoices, const Values& bound, const QDate& until) {
    const auto fill = [&](const char* columns, const char* rows) {
        detail.DataFile().Execute(
            QStringLiteral(R"(WITH Until(Date) AS (SELECT ?), )"
                           R"(Chosen(CustomerID, InvoiceNumber, Processed, Net, Payments) AS (%1) )"
                           R"(INSERT INTO "%2"."AR Detail"(CustomerID, InvoiceNumber, Processed, %3) %4)")
                .arg(invoices, QString::fromUtf8(detail.Schema()), QLatin1String(columns),
                     QLatin1String(rows)),
            Values{until} + bound);
    };
    Transaction transaction(detail.DataFile(), Transaction::FillsMemory);
    const QByteArray retainage =
        QByteArray("SELECT Chosen.*, Net > Payments AND coalesce((SELECT ") + IsContractRetainage +
        R"( FROM main."AR Invoices" i WHERE i.CustomerID = Chosen.CustomerID )"
        R"(AND i.InvoiceNumber = Chosen.InvoiceNumber AND i.Processed = Chosen.Processed), 0) FROM Chosen)";
    fill("Net, Payments, Retainage", retainage.constData());
    fill(R"(Line, "First line", Description, Quantity, Unit, Per, Total)",
         R"(SELECT l.CustomerID, l.InvoiceNumber, l.Processed, Line, )"
         R"(Line = min(Line) OVER (PARTITION BY l.CustomerID, l.InvoiceNumber, l.Processed), Description, )"
         R"(Quantity, Unit, Per, Total FROM main."AR InvoiceLines" l NATURAL JOIN Chosen)");
    fill("ReceiptID, Amount",
         R"(SELECT p.CustomerID, p.InvoiceNumber, p.Processed, ReceiptID, Amount FROM main."AR Payments" p )"
         R"(NATURAL JOIN Chosen WHERE NOT EXISTS (SELECT 1 FROM main."AR Receipts" r )"
         R"(WHERE r.ReceiptID = p.ReceiptID AND r.DepositDate > (SELECT Date FROM Until)))");
    transaction.Commit();
}

static const QString Standing =
    QStringLiteral(R"(Amount + Adjustment + "Sales tax amount" - RetainageAmount, )"
                   R"(coalesce((SELECT sum(Amount) FROM main."AR Payments" p )"
                   R"(WHERE p.CustomerID = i.CustomerID AND p.InvoiceNumber = i.InvoiceNumber )"
                   R"(AND p.Processed = i.Processed), 0) FROM main."AR Invoices" i WHERE )");

void FillARReportDetail(clsARDetail& detail, const QString& condition, const Values& bound) {
    if (detail.Init())
        Fill(detail,
             QStringLiteral("SELECT CustomerID, InvoiceNumber, Processed, ") + Standing +
                 (condition.isEmpty() ? QStringLiteral("1") : condition),
             bound, {9999, 12, 31});
}

void FillARReportDetail(clsARDetail& detail, clsOpenInvoice& open, const SqlCondition& chosen,
                        const QDate& until) {
    FillOpenInvoices(open, "AR",
                     QStringLiteral("SELECT CustomerID, InvoiceNumber, ") + Standing +
                         QStringLiteral("Processed = 1"),
                     chosen, until);
    if (detail.Init())
        Fill(detail,
             QStringLiteral(R"(SELECT Owner AS CustomerID, Invoice AS InvoiceNumber, 1 AS Processed, )"
                            R"(Invoiced, Settled FROM "%1"."Open Invoices")")
                 .arg(QString::fromUtf8(open.Schema())),
             {}, until);
}
