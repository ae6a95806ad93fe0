#include "ap/RemovePaidItems.h"

#include "ap/clsAPInvoice.h"
#include "gl/GLLibrary.h"
#include "gl/InvoiceMonths.h"
#include "shared/Messages.h"

// When an invoice of this number and one of these amounts was paid; invalid: the books don't know of any.
static QDate WhenPaid(const QString& vendor, const QString& invoice, const QList<Money>& amounts) {
    const QDate posted = WhenInvoiceWasSettled("AP", vendor, invoice, amounts);
    return posted.isValid() ? posted : WhenInvoiceWasSettled("RP", vendor, invoice, amounts);
}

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
        for (const Values& row : CompanyDatabase().Query(
                 staying + QStringLiteral(R"(SELECT i.Vendor, i.Invoice, i.Gross + i.Adjustment,
                        max(coalesce(c.Date, p.Date)) FROM "AP Payments" AS p
                        JOIN "AP Invoices" AS i USING (Vendor, Invoice, Type)
                        LEFT JOIN "AP Checks" AS c ON c."Check" = p."Check"
                    WHERE p.)") +
                     leaving + QStringLiteral(" GROUP BY i.Vendor, i.Invoice"),
                 {until})) {
            const QString vendor = row[0].ToText(), invoice = row[1].ToText();
            const Money amount = row[2].ToMoney();
            if (!WhenPaid(vendor, invoice, {amount}).isValid()) // it came over from older books, for instance
                NoteInvoicePosting("RP", vendor, invoice, row[3].ToDate(), amount, amount);
        }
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

bool MayComeAgain(const clsAPInvoice& invoice, const QString& title) {
    const Money whole = invoice.Gross() + invoice.Adjustment(), net = invoice.NetAmount();
    const QDate paid = WhenPaid(invoice.Vendor(), invoice.Invoice(),
                                {whole, net, net - invoice.WorkersComp() - invoice.GeneralLiability()});
    return !paid.isValid() || AskCarefully(QStringLiteral("Invoice %1 of %2 for %3 was paid in %4 and later "
                                                          "removed from the books.\nEnter it anyway?")
                                               .arg(invoice.Invoice().trimmed(), invoice.Vendor().trimmed(),
                                                    whole.ToText(), MonthText(paid)),
                                           title);
}
