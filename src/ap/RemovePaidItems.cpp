#include "ap/RemovePaidItems.h"

#include "gl/GLLibrary.h"
#include "shared/data/Record.h"

int RemovePaidItems(const QDate& until) {
    // From each check that has to stay on to all others that share an invoice with it, and so on.
    const QString staying =
        QStringLiteral(R"(
        WITH RECURSIVE Staying("Check") AS (
            SELECT p."Check" FROM "AP Payments" AS p
                JOIN "AP Invoices" AS i ON i.Vendor = p.Vendor AND i.Invoice = p.Invoice
                LEFT JOIN "AP Checks" AS c ON c."Check" = p."Check"
            WHERE i.Type = 0 OR i.Paid = 0 OR i."Retainage amount" <> 0
                OR coalesce(c.Date, p.Date, '9999') > ?
            UNION SELECT "Check" FROM "AP Checks" WHERE Cleared = 0 AND Amount <> 0
                AND %1
            UNION SELECT other."Check" FROM Staying AS s
                JOIN "AP Payments" AS p ON p."Check" = s."Check"
                JOIN "AP Payments" AS other ON other.Vendor = p.Vendor AND other.Invoice = p.Invoice)
        )")
            .arg(ReconcilesBank("AP Checks",
                                R"((AP OR "Cash account" IN (SELECT "Cash account" FROM "AP Checks")))",
                                R"("Check" > 0)"));
    const QString leaving = QStringLiteral(R"("Check" NOT IN (SELECT "Check" FROM Staying))");
    int removed = 0;
    const bool done = RunInTransaction(CompanyDatabase(), QStringLiteral("Remove AP Paid Items"), [&] {
        removed = CompanyDatabase().Execute(
            staying + QStringLiteral(R"(DELETE FROM "AP Invoices" WHERE (Vendor, Invoice, Type) IN
                    (SELECT Vendor, Invoice, Type FROM "AP Payments" WHERE )") +
                leaving + u')',
            {until});
        CompanyDatabase().Execute(
            staying + QStringLiteral(R"(DELETE FROM "AP Checks" WHERE Date <= ? AND )") + leaving,
            {until, until});
    });
    return done ? removed : -1;
}
