/*
 * Tests paying vendors by check against a test company's books. Most tests enter invoices with
 * Bill, build an APCheckRun with RunOf and process it, then read checks, invoices, vendor totals
 * and ledger postings back from the database. Others ask an APCheckFilter which invoices a run
 * could pay and how much on a given day. A message that a run is to show has to be announced with
 * User.Expect before Process is called.
 */
#include "Checks.h"

#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"

namespace {

class CheckRunTest : public CheckRunBooks<> {};
constexpr auto Pay = APCheckRun::Pay;

} // namespace

// Follows one run through all it writes: checks, ledger postings, paid marks, job cost records,
// vendor totals and the company's counters. ACE's invoice has retainage and insurance withheld,
// and BOB's two invoices share one check.
TEST_F(CheckRunTest, PaysWhatIsOwedAndPostsItOnce) {
    Bill("ACE", "7", {{900_usd, "1"}}, 18_usd);
    clsAPInvoice& invoice = Stored("ACE", "7");
    // The line stays at 900, which is the gross of 1000 less 100 retainage. The check is 1000 -
    // 100 - 18 insurance - 18 discount = 864.
    invoice.Gross = 1000_usd;
    invoice.RetainageAmount = 100_usd;
    invoice.WorkersComp = 18_usd;
    invoice.AllocateLineAdjustments();
    invoice.SaveWhole();
    Bill("BOB", "8", {{50_usd}});
    Bill("BOB", "9", {{70_usd}});
    // Numbers 1001 and 1002 are on file before the run starts at 1001. The run passes over both,
    // the voided one too because ReuseVoided is not set, so its checks are 1003 and 1004.
    AddCheck(1001, "", 0_usd); // voided
    AddCheck(1002, "BOB", 10_usd);

    APCheckRun run = RunOf({{"ACE", "7", Pay}, {"BOB", "8", Pay}, {"BOB", "9", Pay}});
    ASSERT_TRUE(run.Process());
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 1003));
    EXPECT_EQ(check.Amount(), 864_usd);
    ASSERT_TRUE(check.Read("=", 1004));
    EXPECT_EQ(check.Amount(), 120_usd);
    EXPECT_EQ(check.Payments().size(), 2u);
    // Cash falls by 864 + 120 = 984. Payables fall by 1002, since the 18 of discount settles debt
    // without cash and goes to its own account.
    EXPECT_EQ(Posted(10100), -984_usd);
    EXPECT_EQ(Posted(20100), -1002_usd);
    EXPECT_EQ(Posted(70100), 18_usd);
    EXPECT_TRUE(Stored("ACE", "7").Paid());
    EXPECT_EQ(Stored("ACE", "7").PayDate(), QDate(2010, 9, 30));

    clsJCPayment job;
    ASSERT_TRUE(job.Read("=", "1", "100", "M", "ACE", "7", 1003));
    // The job's payment is the cash of the check, while its cost below stays at the line's full
    // 900.
    EXPECT_EQ(job.Amount(), 864_usd);
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "1", "100", "M", "ACE", "7"));
    EXPECT_EQ(detail.Amount(), 900_usd);
    clsAPVendor vendor;
    vendor.Read("=", "BOB");
    EXPECT_EQ(vendor.PurchasesThisYear(), 120_usd);
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1005);
    EXPECT_EQ(ControlInfo().APBatchNumber(), 1);
}

// Pays one invoice per case, in part or in full. Where something stays open, a second run pays the
// rest, and both runs together must come to the gross and to the whole discount, without a cent
// lost in rounding.
TEST_F(CheckRunTest, EveryCentOfAPartPaymentIsAccountedFor) {
    struct Case {
        const char* What;
        QList<Line> Lines;
        Money Discount, PaidBefore, TakenBefore; // of the first line
        QDate Expires;
        const char* Jobs;
        Money Check, Taken;
        bool Paid;
    };
    // The runs are dated September 15, so a discount that expires on that very day still counts
    // and one of the day before does not.
    const QDate good(2010, 9, 15), over(2010, 9, 14);
    // For two jobs of three, 10 of discount on 300 gives 6.67 for the 200 chosen, so the check is
    // 193.33 and 3.33 is left for the third line. For the overpaid line, 118 paid against 100 is
    // 18 too much, which comes off the second line: 100 - 18 = 82. For the third share, 10 - 1.67
    // leaves 8.33 of discount, and 300 - 50 - 8.33 = 241.67 is the check.
    const QList<Case> cases{
        {"the rest", {{1000_usd}}, 20_usd, 490_usd, 10_usd, good, "", 490_usd, 10_usd, true},
        {"the rest, too late", {{1000_usd}}, 20_usd, 490_usd, 10_usd, over, "", 500_usd, 0_usd, true},
        {"no date is too late", {{1000_usd}}, 20_usd, 0_usd, 0_usd, {}, "", 1000_usd, 0_usd, true},
        {"a line on hold",
         {{600_usd}, {400_usd, "", true}},
         20_usd,
         0_usd,
         0_usd,
         good,
         "",
         588_usd,
         12_usd,
         false},
        {"two jobs of three",
         {{100_usd, "1"}, {100_usd, "2"}, {100_usd, "3"}},
         10_usd,
         0_usd,
         0_usd,
         good,
         "1-2",
         193.33_usd,
         6.67_usd,
         false},
        {"a line without a job",
         {{100_usd, "1"}, {100_usd}},
         0_usd,
         0_usd,
         0_usd,
         good,
         "1",
         100_usd,
         0_usd,
         false},
        {"cost for the job only",
         {{100_usd}, {80_usd, "1", false, 0}},
         2_usd,
         0_usd,
         0_usd,
         good,
         "",
         98_usd,
         2_usd,
         true},
        {"a job's cost outside the jobs chosen",
         {{80_usd, "2", false, 0}, {100_usd, "1"}},
         0_usd,
         0_usd,
         0_usd,
         good,
         "1",
         100_usd,
         0_usd,
         true},
        {"a line that a change left overpaid",
         {{100_usd}, {100_usd}},
         0_usd,
         118_usd,
         0_usd,
         good,
         "",
         82_usd,
         0_usd,
         true},
        {"a third share",
         {{100_usd}, {100_usd}, {100_usd}},
         10_usd,
         48.33_usd,
         1.67_usd,
         good,
         "",
         241.67_usd,
         8.33_usd,
         true},
    };
    int number = 0;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.What);
        const std::string key = std::to_string(++number);
        const char* const invoice = key.c_str();
        Bill("ACE", invoice, c.Lines, c.Discount, c.Expires);
        // An earlier payment is entered twice, for the invoice and for its first line, with the
        // same check, amount and discount. Both levels have to agree because a run can pay some
        // lines and leave others.
        if (c.PaidBefore) {
            clsAPInvoice& stored = Stored("ACE", invoice);
            clsAPPayment& payment = stored.Payments.Add();
            payment.Check = 900;
            payment.Amount = c.PaidBefore;
            payment.Discount = c.TakenBefore;
            clsAPJCPayment& part = stored.Lines().front().Payments.Add();
            part.Line = 1;
            part.Check = 900;
            part.Amount = c.PaidBefore;
            part.Discount = c.TakenBefore;
            stored.SaveWhole();
        }
        // Postings pile up from case to case, so each case compares the balances before and after
        // its own run.
        const Money cash = Posted(10100), payables = Posted(20100), discounts = Posted(70100);
        APCheckRun run = RunOf({{"ACE", invoice, Pay}});
        run.Jobs = QString::fromLatin1(c.Jobs);
        APCheckFilter filter;
        // The filter gets the same jobs as the run, so that the amount it shows can be compared
        // with the amount the check pays.
        filter.Jobs = run.Jobs;
        filter.JobOption = APCheckFilter::PayTheseJobs;
        // Finding exactly one invoice relies on the cases before having left nothing open, which
        // is why a partly paid invoice is settled in full at the end of its case.
        ASSERT_EQ(filter.Invoices().size(), 1);
        EXPECT_EQ(filter.Invoices()[0].AmountOn(run.Date), c.Check);
        ASSERT_TRUE(run.Process());
        EXPECT_TRUE(filter.Invoices().isEmpty()) << "nothing more that this run could pay";
        EXPECT_EQ(cash - Posted(10100), c.Check);
        EXPECT_EQ(Posted(70100) - discounts, c.Taken);
        EXPECT_EQ(payables - Posted(20100), c.Check + c.Taken);
        clsAPInvoice& stored = Stored("ACE", invoice);
        EXPECT_EQ(stored.Paid(), c.Paid);
        EXPECT_EQ(stored.UnpaidBalance().IsZero(), c.Paid);
        // The cases that go on from here had no earlier payment, so the two runs alone must add up
        // to the gross.
        if (c.Paid) continue;
        // Releasing the held lines, and naming no jobs in the second run, lets that run reach what
        // the first one left out.
        for (clsAPLine& line : stored.Lines()) {
            line.Hold = false;
            line.Save();
        }
        APCheckRun rest = RunOf({{"ACE", invoice, Pay}});
        ASSERT_TRUE(rest.Process());
        EXPECT_EQ(run.Cash + rest.Cash + run.Discounts + rest.Discounts, stored.Gross());
        EXPECT_EQ(run.Discounts + rest.Discounts, c.Discount);
        EXPECT_TRUE(Stored("ACE", invoice).Paid());
    }
}

// A credit memo reduces the vendor's check only by its lines that are not on hold. The held part
// stays open as credit, and cannot be paid out alone because a check must be above zero.
TEST_F(CheckRunTest, ACreditMemoWithALineOnHoldKeepsTheRestOfItsCredit) {
    Bill("ACE", "1", {{500_usd}});
    Bill("ACE", "2", {{-60_usd}, {-40_usd, "", true}});
    APCheckRun run = RunOf({{"ACE", "1", Pay}, {"ACE", "2", Pay}});
    ASSERT_TRUE(run.Process());
    // 500 - 60 = 440; the held line of -40 is not used.
    EXPECT_EQ(run.Cash, 440_usd);
    EXPECT_FALSE(Stored("ACE", "2").Paid());
    EXPECT_EQ(Stored("ACE", "2").UnpaidBalance(), -40_usd);

    User.Expect("The check total for vendor ACE is -$40.00.\nChecks must have positive amounts.");
    clsAPLine line;
    line.Read("=", "ACE", "2", 1, 2);
    line.Hold = false;
    line.Save();
    APCheckRun credit = RunOf({{"ACE", "2", Pay}});
    EXPECT_FALSE(credit.Process());
    // The refused run leaves no trace: still one check, the same cash balance and the same next
    // number.
    EXPECT_EQ(clsAPCheck().RecordCount(), 1);
    EXPECT_EQ(Posted(10100), -440_usd);
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1002);

    // An invoice of 40 against the credit of 40 gives a total of exactly zero, which is refused
    // just like a negative one, with a hint on how to settle it.
    Bill("ACE", "3", {{40_usd}});
    User.Expect(
        "is $0.00.\nChecks must have positive amounts.\n\nTo settle an invoice with a credit memo, open the "
        "invoice in \"Invoices and Credit Memos\", press \"Apply Payments\" and enter a check number that no "
        "form has");
    EXPECT_FALSE(RunOf({{"ACE", "2", Pay}, {"ACE", "3", Pay}}).Process());
}

// With ReuseVoided the run fills the voided numbers and passes over the one in use: ACE gets 1001
// and BOB 1003. The next number becomes 1004, although a voided check has it, as it follows the
// last one used.
TEST_F(CheckRunTest, VoidedNumbersAreUsedAgainOnceTheUserAgreed) {
    for (const char* vendor : {"ACE", "BOB"}) Bill(vendor, "1", {{50_usd}});
    AddCheck(1001, "", 0_usd);
    AddCheck(1002, "ACE", 10_usd);
    AddCheck(1003, "", 0_usd);
    AddCheck(1004, "", 0_usd);
    APCheckRun run = RunOf({{"ACE", "1", Pay}, {"BOB", "1", Pay}});
    run.ReuseVoided = true;
    ASSERT_TRUE(run.Process());
    // Check 1002 is in the list because AddCheck entered it and nothing has printed it.
    EXPECT_EQ(clsAPCheck().ListUnprinted(), (QList<int>{1001, 1002, 1003}));
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1004);
}

// Checks drawn on an account other than the company's cash account, 10100, move the next number on
// only if they start at that very number.
TEST_F(CheckRunTest, AnotherBanksNumbersLeaveTheNextOne) {
    AddAccount(10200, "D", 0_usd);
    // Each row is the account, the first check and the next number expected afterwards. The rows
    // build on each other: 301 leaves 1001 alone, 1001 raises it to 1002, 5001 leaves that alone,
    // and 2001 on the company's own account sets 2002.
    for (const auto& [account, first, next] : {std::tuple{10200, 301, 1001},
                                               {10200, 1001, 1002}, // both banks' checks have one series
                                               {10200, 5001, 1002},
                                               {10100, 2001, 2002}}) {
        const QString number = QString::number(first);
        Bill("ACE", number.toLatin1().constData(), {{50_usd}});
        APCheckRun run = RunOf({{"ACE", number, Pay}});
        run.CashAccount = account;
        run.FirstCheck = first;
        ASSERT_TRUE(run.Process());
        EXPECT_EQ(ControlInfo().NextCheckNumber(), next) << first;
    }
}

// A run can also put invoices on hold or mark them for deletion without paying anything. A mark
// that cannot be applied is reported and skipped, but a choice that is out of date stops the whole
// run.
TEST_F(CheckRunTest, MarksAreAppliedToWhatIsStillUnpaidOnly) {
    for (const char* number : {"1", "2", "3", "4"}) Bill("ACE", number, {{100_usd}});
    // A part payment of 40 out of 100 is enough to make the deletion of invoice 3 impossible.
    AddPayment("ACE", "3", 900, 40_usd);
    User.Expect("Vendor ACE, Invoice 3:\nYou may not delete a paid invoice.");
    APCheckRun marks = RunOf(
        {{"ACE", "1", APCheckRun::Hold}, {"ACE", "2", APCheckRun::Delete}, {"ACE", "3", APCheckRun::Delete}});
    ASSERT_TRUE(marks.Process());
    EXPECT_TRUE(Stored("ACE", "1").Hold());
    // No check was written, so no batch number was used up.
    EXPECT_EQ(ControlInfo().APBatchNumber(), 0);
    const QList<APInvoiceKey> waiting = clsAPInvoice().TransactionList();
    ASSERT_EQ(waiting.size(), 1);
    EXPECT_EQ(waiting[0].Invoice.trimmed(), u"2");

    // Invoice 2 now waits for its deletion: the whole run is refused.
    User.Expect("Vendor ACE, Invoice 2 was changed or paid after you opened this list.");
    APCheckRun run = RunOf({{"ACE", "1", APCheckRun::None}, {"ACE", "4", Pay}, {"ACE", "2", Pay}});
    EXPECT_FALSE(run.Process());
    EXPECT_TRUE(run.IsOutdated);
    // The None mark for invoice 1 was not applied either, and invoice 4 got no check, although
    // both come before the outdated choice in the list.
    EXPECT_TRUE(Stored("ACE", "1").Hold());
    EXPECT_FALSE(Stored("ACE", "4").Paid());
    EXPECT_EQ(clsAPCheck().RecordCount(), 0);
    EXPECT_EQ(Posted(10100), 0_usd);
}

// An earlier check paid 98 and left the 2 of discount open, but recorded none as taken. Once the
// discount has expired the 2 are owed again, and a run pays them.
TEST_F(CheckRunTest, ADiscountThatNoCheckTookIsPaidOnceItHasExpired) {
    Bill("ACE", "1", {{100_usd}}, 2_usd, {2010, 9, 10});
    AddPayment("ACE", "1", 900, 98_usd);
    AddLinePayment("ACE", "1", 1, 900, 98_usd);
    EXPECT_EQ(APCheckFilter().Invoices()[0].AmountOn({2010, 9, 15}), 2_usd);
    APCheckRun run = RunOf({{"ACE", "1", Pay}});
    ASSERT_TRUE(run.Process());
    EXPECT_EQ(run.Cash, 2_usd);
    EXPECT_TRUE(Stored("ACE", "1").Paid());
}

// Checks which invoices the filter lists and the amount it gives for each. Invoice 1's discount
// has expired by the day used, invoice 3's has not, invoice 2 belongs to two jobs and invoice 4 to
// none.
TEST_F(CheckRunTest, TheListFollowsJobsDatesAndPendingCopies) {
    Bill("ACE", "1", {{100_usd, "1"}}, 2_usd, {2010, 9, 10});
    Bill("ACE", "2", {{100_usd, "1"}, {50_usd, "2"}});
    Bill("ACE", "3", {{100_usd, "2"}}, 2_usd);
    Bill("BOB", "4", {{70_usd}});
    // Writes each invoice as number, job and amount on September 15. An invoice without a job
    // shows two spaces in a row.
    const auto listed = [](const APCheckFilter& filter) {
        QStringList found;
        for (const APUnpaidInvoice& invoice : filter.Invoices())
            found << invoice.Invoice.trimmed() + u' ' + invoice.Job.trimmed() + u' ' +
                         invoice.AmountOn({2010, 9, 15}).ToText();
        return found.join(u", ");
    };
    APCheckFilter filter;
    EXPECT_EQ(listed(filter), u"1 1 $100.00, 2 Multiple $150.00, 3 2 $98.00, 4  $70.00");
    filter.DateOption = APCheckFilter::DiscountExpiresBy;
    filter.Date = QDate(2010, 9, 12);
    EXPECT_EQ(listed(filter), u"1 1 $100.00");
    filter = {};
    // Without a job option set, an invoice that also has lines for other jobs is left out, so
    // invoice 2 is missing.
    filter.Jobs = "1";
    EXPECT_EQ(listed(filter), u"1 1 $100.00");
    // Now invoice 2 is listed, but only with the 100 of its job 1 line. The 50 for job 2 stays
    // out.
    filter.JobOption = APCheckFilter::PayTheseJobs;
    EXPECT_EQ(listed(filter), u"1 1 $100.00, 2 Multiple $100.00");
    EXPECT_EQ(filter.JobsToPay(), u"1");
    filter.JobOption = APCheckFilter::PayAllJobs;
    EXPECT_EQ(filter.JobsToPay(), u"");
    // A copy waiting to be processed takes invoice 1 off the list. Invoice 2 comes with its full
    // 150, because this option pays all jobs of an invoice that has one of those chosen.
    AddInvoice("ACE", "1", clsAPInvoice::Pending);
    EXPECT_EQ(listed(filter), u"2 Multiple $150.00");
    filter = {};
    // Its only line is on hold, so nothing can be paid and it is not listed. Held as a whole it
    // does appear, with $0.00.
    Bill("BOB", "5", {{30_usd, "", true}});
    EXPECT_EQ(listed(filter), u"2 Multiple $150.00, 3 2 $98.00, 4  $70.00");
    clsAPInvoice& held = Stored("BOB", "5");
    held.Hold = true; // as a whole: it is released there
    held.Save();
    EXPECT_EQ(listed(filter), u"2 Multiple $150.00, 3 2 $98.00, 4  $70.00, 5  $0.00");
}

// The text names at most five waiting invoices and counts the others. Changes come before
// additions, so BOB's stand ahead of ACE's.
TEST_F(CheckRunTest, WhatWaitsIsNamedCorrectedInvoicesFirst) {
    // Enters a pending invoice and reads it back to set its operation. A failed ASSERT_TRUE leaves
    // only this lambda, not the test.
    const auto wait = [](const char* vendor, const char* number, const char* operation, bool paid = false) {
        AddInvoice(vendor, number, clsAPInvoice::Pending);
        clsAPInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", vendor, number, clsAPInvoice::Pending));
        invoice.Operation = operation;
        invoice.Paid = paid;
        EXPECT_TRUE(invoice.Save());
    };
    APCheckFilter filter;
    EXPECT_EQ(filter.Waiting(), u"");
    for (const char* number : {"1", "2", "3", "4"}) wait("ACE", number, clsAPInvoice::Add);
    // Neither this deletion nor the change of a paid invoice below is named. That leaves six: two
    // changes and four additions, the last of which becomes "and 1 more".
    wait("ACE", "5", clsAPInvoice::Remove);
    wait("ACE", "6", clsAPInvoice::Change, true);
    for (const char* number : {"7", "8"}) wait("BOB", number, clsAPInvoice::Change);
    EXPECT_EQ(filter.Waiting(),
              u"Waiting to be processed, so not listed: BOB 7, BOB 8, ACE 1, ACE 2, ACE 3 and 1 more");
    filter.Vendors = "BOB";
    EXPECT_EQ(filter.Waiting(), u"Waiting to be processed, so not listed: BOB 7, BOB 8");
}

// GONE has an invoice but no vendor record. It is paid after ACE, so a run that kept using the
// last vendor it had read would add the 1000 to ACE's purchases.
TEST_F(CheckRunTest, AVendorNoLongerOnFileLeavesOthersTotalsAlone) {
    Bill("ACE", "1", {{50_usd}});
    Bill("GONE", "1", {{1000_usd}});
    ASSERT_TRUE(RunOf({{"ACE", "1", APCheckRun::Pay}, {"GONE", "1", APCheckRun::Pay}}).Process());
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.PurchasesThisYear(), 50_usd);
    EXPECT_EQ(vendor.RecordCount(), 2);
}
