#include "ap/APReportTables.h"

#include "shared/Messages.h"

namespace {

const QString Chosen = QStringLiteral(R"( FROM main."AP Invoices" AS i
    JOIN main."AP Lines" AS l ON l.Vendor = i.Vendor AND l.Invoice = i.Invoice AND l.Type = i.Type
    LEFT JOIN main."AP Vendors" AS v ON v.Vendor = i.Vendor WHERE )");

// "%1" in the statement is the schema of the work tables.
void Fill(Record& table, const char* statement, const QString& rest, const Values& bound) {
    table.DataFile().Execute(
        QString::fromLatin1(statement).replace(QStringLiteral("%1"), QString::fromUtf8(table.Schema())) +
            rest,
        bound);
}

QDate LastOf(const QDate& until) {
    return until.isValid() ? until : QDate(9999, 12, 31);
}

} // namespace

void FillAPBalances(clsAPBalance& balances, const SqlCondition& chosen) {
    if (!balances.Init()) return;
    Transaction transaction(balances.DataFile(), Transaction::FillsMemory);
    Fill(balances, R"(INSERT INTO "%1"."AP Balances"(Vendor, Invoice, Type)
            SELECT DISTINCT i.Vendor, i.Invoice, i.Type)",
         Chosen + chosen.Text, chosen.Bound);
    Fill(balances, R"(UPDATE "%1"."AP Balances" AS b SET (Paid, Discount, "Paid on") = (
            SELECT coalesce(sum(p.Amount), 0), coalesce(sum(p.Discount), 0), max(p.Date) FROM main."AP Payments" AS p
            WHERE p.Vendor = b.Vendor AND p.Invoice = b.Invoice AND p.Type = b.Type))",
         {}, {});
    transaction.Commit();
}

int CountWaitingBills(const SqlCondition& chosen, bool withLines) {
    const QString figures = QStringLiteral(R"((%1."Invoice date", %1."Pay date", %1."Discount expires",
        %1.Gross + %1.Adjustment, %1."Retainage amount", %1."Workers Comp" + %1."General Liability",
        %1."Discount amount", (SELECT total(Amount) FROM main."AP Payments" AS p
            WHERE p.Vendor = %1.Vendor AND p.Invoice = %1.Invoice AND p.Type = %1.Type)))");
    SqlCondition waiting{QStringLiteral(R"((i.Vendor, i.Invoice) IN (SELECT w.Vendor, w.Invoice
        FROM main."AP Invoices" AS w LEFT JOIN main."AP Invoices" AS s
            ON s.Vendor = w.Vendor AND s.Invoice = w.Invoice AND s.Type = 1
        WHERE w.Type = 0 AND (w.Operation IN ('0', '2') OR w.Operation = '1' AND (? OR %1 IS NOT %2))))")
                             .arg(figures.arg(QLatin1Char('w')), figures.arg(QLatin1Char('s'))),
                         {withLines}};
    waiting &= chosen;
    return int(
        CompanyDatabase()
            .QueryValue(QStringLiteral("SELECT count(*) FROM (SELECT DISTINCT i.Vendor, i.Invoice%1%2)")
                            .arg(Chosen, waiting.Text),
                        waiting.Bound)
            .ToInt());
}

void FillAPPurchases(clsAPPurchases& purchases, int year) {
    if (!purchases.Init()) return;
    Fill(purchases, R"(INSERT INTO "%1"."AP Purchases"(Vendor, "This year", "Last year")
            SELECT Vendor, "Purchases this year" - (SELECT coalesce(sum(Amount), 0) FROM main."AP Checks" AS c
                WHERE c.Vendor = v.Vendor AND Date >= ?), "Purchases last year" FROM main."AP Vendors" AS v)",
         {}, {QDate(year + 1, 1, 1)});
}

void FillOpenAPInvoices(clsOpenInvoice& open, const SqlCondition& chosen, const QDate& until) {
    FillOpenInvoices(open, "AP",
                     QStringLiteral(R"(SELECT Vendor, Invoice, Gross + Adjustment - "Retainage amount" -
                         "Workers Comp" - "General Liability", coalesce((SELECT sum(p.Amount + p.Discount)
                         FROM main."AP Payments" AS p WHERE p.Vendor = i.Vendor AND p.Invoice = i.Invoice
                         AND p.Type = 1), 0) FROM main."AP Invoices" AS i WHERE Type = 1)"),
                     chosen, until);
}

bool FillAPDetail(clsAPDetail& detail, const SqlCondition& chosen, bool linePayments, const QDate& until) {
    if (!detail.Init()) return false;
    Transaction transaction(detail.DataFile(), Transaction::FillsMemory);
    Fill(detail,
         R"(INSERT INTO "%1"."AP Detail"(Vendor, Invoice, Type, Line, Account, Sequence, Job, Category,
            Class, Amount, Hold)
        SELECT l.Vendor, l.Invoice, l.Type, l.Line, l.Account, coalesce((SELECT max(a.Sequence)
                FROM main."GL Accounts" AS a WHERE a.Account = l.Account AND a.Type = 'P'), 0),
            l.Job, l.Category, l.Class, l.Amount, l.Hold)",
         Chosen + chosen.Text, chosen.Bound);
    const bool found = detail.RecordCount() > 0;
    if (linePayments)
        Fill(detail, R"(INSERT INTO "%1"."AP Detail"(Vendor, Invoice, Type, Line, "Check", "Line Pmt Amount",
                "Line Pmt Discount")
            SELECT j.Vendor, j.Invoice, j.Type, j.Line, j."Check", j.Amount, j.Discount
            FROM "%1"."AP Detail" AS d JOIN main."AP JC Payments" AS j ON j.Vendor = d.Vendor
                AND j.Invoice = d.Invoice AND j.Type = d.Type AND j.Line = d.Line
            LEFT JOIN main."AP Payments" AS p ON p.Vendor = j.Vendor AND p.Invoice = j.Invoice
                AND p.Type = j.Type AND p."Check" = j."Check"
            WHERE coalesce(p.Date, '') <= ?)",
             {}, {LastOf(until)});
    Fill(detail, R"(INSERT INTO "%1"."AP Detail"(Vendor, Invoice, Type, Line, "Check", "Pmt Amount",
            "Pmt Discount", "Paid here", "Discount here")
        SELECT p.Vendor, p.Invoice, p.Type, ?, p."Check", p.Amount, p.Discount, p.Amount, p.Discount
        FROM (SELECT DISTINCT Vendor, Invoice, Type FROM "%1"."AP Detail") AS d
            JOIN main."AP Payments" AS p ON p.Vendor = d.Vendor AND p.Invoice = d.Invoice AND p.Type = d.Type
        WHERE coalesce(p.Date, '') <= ?)",
         {}, {clsAPDetail::AfterAllLines, LastOf(until)});
    Fill(detail, R"(UPDATE "%1"."AP Detail" AS d SET ("Paid here", "Discount here") = (
            SELECT coalesce(sum(j.Amount), 0), coalesce(sum(j.Discount), 0)
            FROM main."AP JC Payments" AS j JOIN "%1"."AP Detail" AS l ON l.Vendor = j.Vendor
                AND l.Invoice = j.Invoice AND l.Type = j.Type AND l.Line = j.Line AND l."Check" = 0
            WHERE j.Vendor = d.Vendor AND j.Invoice = d.Invoice AND j.Type = d.Type AND j."Check" = d."Check")
        WHERE Line = ? AND EXISTS (SELECT 1 FROM main."AP Lines" AS l WHERE l.Vendor = d.Vendor
            AND l.Invoice = d.Invoice AND l.Type = d.Type AND NOT EXISTS (SELECT 1 FROM "%1"."AP Detail" AS t
                WHERE t.Vendor = l.Vendor AND t.Invoice = l.Invoice AND t.Type = l.Type AND t.Line = l.Line)))",
         {}, {clsAPDetail::AfterAllLines});
    Fill(detail,
         R"(UPDATE "%1"."AP Detail" AS d SET "Paid on" = (SELECT max(p.Date) FROM main."AP Payments" AS p
            WHERE p.Vendor = d.Vendor AND p.Invoice = d.Invoice AND p.Type = d.Type))",
         {}, {});
    transaction.Commit();
    if (!found)
        AppMsgBox(QStringLiteral("There are no invoices that meet your qualifications."), InformationIcon,
                  QStringLiteral("AP Reports"));
    return found;
}
