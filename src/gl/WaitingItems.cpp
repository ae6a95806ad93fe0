#include "gl/WaitingItems.h"

#include <map>

namespace {

// Each of these gives the debits of its items, by account. Those of an invoice or a bill are what it will come to, less
// what it has come to already; a correction belongs to the month that has it.
const char* const PostingDebits = R"(
    SELECT p.Source || p."Posting date" || p.Reference, p.Account, iif(a."Normal Balance" = 'C', -p.Amount, p.Amount)
    FROM "GL Postings" AS p LEFT JOIN "GL Accounts" AS a USING (Account, Sequence)
    WHERE p."Posting date" <= ? ORDER BY 1, p.Key)";

const char* const InvoiceDebits = R"(
    WITH Copies AS (
        SELECT i.CustomerID || i.InvoiceNumber AS Item, iif(i.Processed, -1, 1) AS Sign, i.Amount + i.Adjustment AS Gross,
            i."Sales tax amount" AS Tax, i.RetainageAmount AS Held, i.*
        FROM "AR Invoices" AS w JOIN "AR Invoices" AS i USING (CustomerID, InvoiceNumber)
        WHERE w.Processed = 0 AND (i.Processed = 1 OR w.Operation <> 2) AND coalesce((
            SELECT max(Month) FROM "Invoice Months" WHERE Source = 'AR' AND Owner = w.CustomerID
                AND Invoice = w.InvoiceNumber AND Entered), w.InvoiceDate, '') <= ?)
    SELECT Item, IncomeAccount, -Sign * Gross FROM Copies
    UNION ALL SELECT Item, SalesTaxAccount, -Sign * Tax FROM Copies
    UNION ALL SELECT Item, RetainageAccount, Sign * Held FROM Copies
    UNION ALL SELECT Item, ReceivablesAccount, Sign * (Gross + Tax - Held) FROM Copies ORDER BY 1)";

const char* const BillDebits = R"(
    WITH Copies AS (
        SELECT i.Vendor || i.Invoice AS Item, iif(i.Type = 1, -1, 1) AS Sign, i.*
        FROM "AP Invoices" AS w JOIN "AP Invoices" AS i USING (Vendor, Invoice)
        WHERE w.Type = 0 AND w.Operation IN ('0', '1', '2') AND (i.Type = 1 OR w.Operation <> '2') AND coalesce((
            SELECT max(Month) FROM "Invoice Months" WHERE Source = 'AP' AND Owner = w.Vendor
                AND Invoice = w.Invoice AND Entered), w."Invoice date", '') <= ?),
    Paid AS (
        SELECT Item, Sign * p.Amount AS Amount, Sign * p.Discount AS Discount
        FROM Copies JOIN "AP Payments" AS p USING (Vendor, Invoice, Type))
    SELECT Item, l.Account, Sign * l.Amount FROM Copies JOIN "AP Lines" AS l USING (Vendor, Invoice, Type)
    UNION ALL SELECT Item, "AP WC account", -Sign * "Workers Comp" FROM Copies, "Control Information"
    UNION ALL SELECT Item, "AP GLI account", -Sign * "General Liability" FROM Copies, "Control Information"
    UNION ALL SELECT Item, "AP account", -Sign * (Gross + Adjustment - "Retainage amount" - "Workers Comp"
        - "General Liability") FROM Copies, "Control Information"
    UNION ALL SELECT Item, "AP account", Amount + Discount FROM Paid, "Control Information"
    UNION ALL SELECT Item, "AP cash account", -Amount FROM Paid, "Control Information"
    UNION ALL SELECT Item, "AP discounts earned account", -Discount FROM Paid, "Control Information" ORDER BY 1)";

bool Changes(const Rows& debits, int from, int to, const WaitingItems::LineOf& lineOf) {
    std::map<int, Money> lines;
    for (int i = from; i < to; ++i) lines[lineOf(int(debits[i][1].ToInt()))] += debits[i][2].ToMoney();
    lines.erase(0);
    return std::any_of(lines.begin(), lines.end(), [](const auto& line) { return !line.second.IsZero(); });
}

// Postings count with the others of their entry, which ends where it balances: the balance sheet, which shows both
// sides, tells the same of it as the income statement. What doesn't balance counts alone.
int CountItems(const Rows& debits, const WaitingItems::LineOf& lineOf, bool arePostings = false) {
    int count = 0, first = 0;
    Money balance;
    for (int i = 0; i < debits.Count(); ++i) {
        balance += debits[i][2].ToMoney();
        const bool isLast = i + 1 == debits.Count() || debits[i + 1][0].ToText() != debits[i][0].ToText();
        if (!isLast && !(arePostings && balance.IsZero())) continue;
        const int size = arePostings && balance ? 1 : i + 1 - first;
        for (; first <= i; first += size)
            if (Changes(debits, first, first + size, lineOf)) count += arePostings ? size : 1;
        balance = {};
    }
    return count;
}

} // namespace

void WaitingItems::Count(Database& company, const QDate& month, const LineOf& lineOf) {
    const ReadLock together(company);
    const Values end{QDate(month.year(), month.month(), month.daysInMonth())};
    Postings += CountItems(company.Query(QString::fromLatin1(PostingDebits), end), lineOf, true);
    Invoices += CountItems(company.Query(QString::fromLatin1(InvoiceDebits), end), lineOf);
    Bills += CountItems(company.Query(QString::fromLatin1(BillDebits), end), lineOf);
}
