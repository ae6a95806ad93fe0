/*
 * Tests the removal of paid invoices with their checks up to a date, and what is remembered of
 * them afterwards. Invoices and checks that share payments form a group that goes as a whole or
 * stays as a whole. Once a removed invoice is entered again, its posting history decides whether
 * the user is asked about it.
 */
#include "ap/RemovePaidItems.h"
#include "ap/APReportTables.h"
#include "ap/Payables.h"
#include "gl/clsBankAcct.h"
#include "shared/report/clsReport.h"

namespace {

class RemovePaidItemsTest : public PayablesTest {
protected:
    // Creates an invoice only if it is not stored yet, so naming it in a second call adds another
    // payment. That is how the tests link checks through a shared invoice.
    static void Pay(int check, const QDate& date, const QList<const char*>& invoices, bool paid = true) {
        AddCheck(check, "ACE", 100_usd, date);
        for (const char* number : invoices) {
            clsAPInvoice invoice;
            if (!invoice.Read("=", "ACE", number, clsAPInvoice::Processed)) {
                AddInvoice("ACE", number);
                invoice.Read("=", "ACE", number, clsAPInvoice::Processed);
            }
            invoice.Paid = paid;
            invoice.Save();
            AddPayment("ACE", number, check, 50_usd);
        }
    }
    static QString Left() {
        QStringList left;
        clsAPInvoice invoice;
        for (const clsAPInvoice& each : Each(invoice)) left << each.Invoice().trimmed();
        clsAPCheck check;
        for (const clsAPCheck& each : Each(check)) left << QString::number(each.Check());
        return left.join(u' ');
    }
};

} // namespace

TEST_F(RemovePaidItemsTest, InvoicesAndTheirChecksGoTogetherOrNotAtAll) {
    const QDate until(2010, 2, 28), later(2010, 3, 1);
    Pay(101, until, {"A", "B"});
    Pay(102, until, {"B"});
    AddCheck(103, "", 0_usd, until); // voided
    // D was paid by a later check too, so 112 stays, and with it E and the check that shares it
    Pay(111, later, {"D"});
    Pay(112, until, {"D", "E"});
    Pay(113, until, {"E", "F"});
    Pay(121, until, {"G"}, false);
    Pay(122, until, {"H"});
    AddInvoice("ACE", "H", clsAPInvoice::Pending);
    Pay(123, until, {"I"});
    clsAPInvoice retained;
    retained.Read("=", "ACE", "I", clsAPInvoice::Processed);
    retained.RetainageAmount = 10_usd;
    retained.Save();
    AddCheck(131, "ACE", 0_usd, until); // reserved by an invoice that waits
    AddInvoice("ACE", "J", clsAPInvoice::Pending);
    AddPayment("ACE", "J", 131, 100_usd, clsAPInvoice::Pending);

    EXPECT_EQ(RemovePaidItems(until), 2);
    EXPECT_EQ(Left(), u"D E F G H H I J 111 112 113 121 122 123 131");
    EXPECT_EQ(RemovePaidItems(until), 0);
}

TEST_F(RemovePaidItemsTest, OnceTheBankIsReconciledWhatItHasNotClearedStays) {
    const QDate until(2010, 2, 28);
    Pay(101, until, {"A"});
    Pay(102, until, {"B"});
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 101));
    check.Cleared = true;
    ASSERT_TRUE(check.Save());
    clsBankAcct account;
    account.AddNew();
    account.Name = "Checking";
    account.AP = true;
    account.StatementStartDate = until.addDays(1);
    ASSERT_TRUE(account.Save());
    EXPECT_EQ(RemovePaidItems(until), 1);
    EXPECT_EQ(RemovePaidItems(until), 0); // though no cleared check is left
    // The account no longer has its AP mark, so only the shared cash account 10100 ties check 102
    // to it. That is enough to keep the uncleared check and its invoice.
    account.AP = false;
    account.CashAccount = 10100; // tells as well that the check is drawn on it
    ASSERT_TRUE(account.Save() && check.Read("=", 102));
    check.CashAccount = 10100;
    ASSERT_TRUE(check.Save());
    EXPECT_EQ(RemovePaidItems(until), 0);
    EXPECT_EQ(Left(), u"B 102");
}

TEST_F(RemovePaidItemsTest, ARemovedInvoiceThatComesAgainIsAskedAbout) {
    struct Posting {
        int Month;
        Money Invoiced, Settled;
    };
    const struct {
        const char* Number;
        QList<Posting> Postings;
        Money Again;
        const char* Paid; // as the question says; empty: there is none
    } cases[] = {
        {"PARTS", {{1, 100_usd, 0_usd}, {2, 0_usd, 60_usd}, {3, 0_usd, 40_usd}}, 100_usd, "March 2010"},
        {"OTHER", {{1, 100_usd, 0_usd}, {2, 0_usd, 60_usd}, {3, 0_usd, 40_usd}}, 60_usd, ""},
        {"RETAINED", {{1, 90_usd, 90_usd}, {5, 10_usd, 0_usd}, {6, 0_usd, 10_usd}}, 100_usd, "June 2010"},
        {"RELEASED", {{1, 90_usd, 0_usd}, {2, 10_usd, 100_usd}}, 90_usd, "February 2010"},
        {"TWICE", {{1, 70_usd, 70_usd}, {2, 50_usd, 50_usd}}, 70_usd, "January 2010"},
        {"DELETED", {{1, 80_usd, 80_usd}, {2, 0_usd, -80_usd}, {3, -80_usd, 0_usd}}, 80_usd, ""},
        {"AGAIN", {{1, 80_usd, 80_usd}, {2, 80_usd, 0_usd}, {3, -80_usd, 0_usd}}, 80_usd, "January 2010"},
        {"REPAID", {{1, 80_usd, 80_usd}, {2, 0_usd, -80_usd}, {3, 0_usd, 80_usd}}, 80_usd, "March 2010"},
        {"CREDIT", {{1, -30_usd, 0_usd}, {2, 0_usd, -30_usd}}, -30_usd, "February 2010"},
    };
    // The question needs an amount that was both invoiced and settled. PARTS reaches 100.00 with
    // 60.00 + 40.00 in March, while OTHER's 60.00 was only a part payment. RETAINED adds up to
    // 90.00 + 10.00, settled in June. DELETED comes back to zero and raises nothing, but REPAID
    // was settled again in March. The invoice itself is never saved; just its postings are noted.
    for (const auto& each : cases) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = each.Number;
        for (const Posting& posting : each.Postings)
            NoteInvoicePosting("AP", invoice.Vendor(), invoice.Invoice(), QDate(2010, posting.Month, 9),
                               posting.Invoiced, posting.Settled);
        invoice.Gross = each.Again;
        const bool asks = *each.Paid;
        if (asks)
            User.Expect(QStringLiteral("was paid in %1 and later removed").arg(QLatin1String(each.Paid)),
                        AnswerNo);
        EXPECT_EQ(MayComeAgain(invoice, {}), !asks) << each.Number;
    }
}

TEST_F(RemovePaidItemsTest, WhatTheBooksNeverPostedIsKnownOnceItIsRemovedAndChangesNoReport) {
    Pay(101, {2010, 2, 20}, {"A"}); // as older books bring it
    ASSERT_EQ(RemovePaidItems({2010, 2, 28}), 1);
    clsAPInvoice again;
    again.AddNew();
    again.Vendor = "ACE";
    again.Invoice = "A";
    again.Gross = 110_usd;
    EXPECT_TRUE(MayComeAgain(again, {}));
    // The gross stays 110.00, but holding back 10.00 leaves 100.00. Only now is the invoice
    // recognized as the removed one, so the comparison goes by what is left after retainage.
    again.RetainageAmount = 10_usd;
    User.Expect("Invoice A of ACE for $110.00 was paid in February 2010", AnswerYes);
    EXPECT_TRUE(MayComeAgain(again, {}));

    EXPECT_FALSE(WasInvoiceKnown("AP", again.Vendor(), again.Invoice()));
    // What was noted at the removal must not turn up as an open invoice, either before the payment
    // month or at its end.
    for (const QDate& until : {QDate(2010, 1, 31), QDate(2010, 2, 28)}) {
        clsReport report;
        auto& open = report.WorkTable<clsOpenInvoice>();
        FillOpenAPInvoices(open, {}, until);
        EXPECT_EQ(open.RecordCount(), 0) << qPrintable(DateText(until));
    }
}
