/*
 * Tests the run that takes in waiting invoice changes, additions and deletions. Change puts a
 * pending copy beside the processed invoice, and APInvoiceRun then brings the books from the old
 * state to the new one. The tests check the ledger, the checks, the open invoice journal, job
 * costs and vendor totals after it. Several tests let one invoice pass through a series of runs,
 * so their steps depend on the ones before.
 */
#include "Checks.h"
#include "ap/APInvoiceRun.h"
#include "ap/APReportTables.h"
#include "gl/EntryMonths.h"
#include "shared/report/clsReport.h"

namespace {

class InvoiceRunTest : public CheckRunBooks<> {
protected:
    InvoiceRunTest() {
        for (int account : {20500, 50100, 50150}) AddAccount(account, account == 20500 ? "C" : "D", 0_usd);
        // Insurance withheld from vendors is posted to 20500, which the tests of withholding read.
        ControlInfo().Update([](clsControlInfo& fresh) { fresh.APWCAccount = 20500; });
    }
    // Lets the invoice's change wait for the process.
    static void Change(const char* number, const std::function<void(clsAPInvoice&)>& change,
                       const char* operation = "1") {
        clsAPInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", "ACE", number, clsAPInvoice::Processed));
        // Only the copy in memory becomes pending, so saving it leaves the processed invoice in
        // place until the run. The operation "1" is a change and "2" a deletion.
        invoice.MakePending(operation);
        change(invoice);
        invoice.SaveWhole();
    }
    // Removes the payments of the invoice and of its lines, and the paid mark with them. Clearing
    // only one level would leave the two in disagreement.
    static void TakeOffCheck(clsAPInvoice& invoice) {
        invoice.Payments().clear();
        for (clsAPLine& line : invoice.Lines()) line.Payments().clear();
        invoice.Paid = false;
    }
    // Enters the payment for the invoice and, in full, for its first line. The paid mark is left
    // as it is.
    static void PutOnCheck(clsAPInvoice& invoice, int check, Money amount) {
        clsAPPayment& payment = invoice.Payments.Add();
        payment.Check = check;
        payment.Amount = amount;
        clsAPJCPayment& part = invoice.Lines().front().Payments.Add();
        part.Check = check;
        part.Amount = amount;
    }
    static Money Amount(int number) {
        clsAPCheck check;
        EXPECT_TRUE(check.Read("=", number));
        return check.Amount();
    }
};

} // namespace

// The run asks before it alters the amount of a check that the bank has cleared, and it asks only
// if the check's total would really change.
TEST_F(InvoiceRunTest, ClearedChecksChangeOnlyWithConsent) {
    Bill("ACE", "1", {{100_usd}});
    Bill("ACE", "2", {{100_usd}});
    ASSERT_TRUE(RunOf({{"ACE", "1", APCheckRun::Pay}}).Process());
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 1001));
    check.Cleared = true;
    check.Save();

    Change("1", [](clsAPInvoice& invoice) { invoice.Description = "Nails"; });
    EXPECT_TRUE(APInvoiceRun().Process()) << "nothing changes for the bank";
    Change("1", TakeOffCheck);
    // After a No the run still succeeds, but check 1001 keeps its 100 and the change goes on
    // waiting. The next run takes it up again.
    User.Expect("The bank has cleared check 1001 for $100.00.", AnswerNo);
    EXPECT_TRUE(APInvoiceRun().Process());
    EXPECT_EQ(Amount(1001), 100_usd);
    EXPECT_EQ(clsAPInvoice().TransactionList().size(), 1);
    // Both changes now meet in one run: 100 leaves check 1001 with invoice 1 and comes back with
    // invoice 2. The total stays 100, so there is no question.
    Change("2", [](clsAPInvoice& invoice) { PutOnCheck(invoice, 1001, 100_usd); });
    EXPECT_TRUE(APInvoiceRun().Process()) << "the payment moved to another invoice";
    EXPECT_EQ(Amount(1001), 100_usd);
    Change("2", TakeOffCheck);
    User.Expect("The bank has cleared check 1001 for $100.00.", AnswerYes);
    EXPECT_TRUE(APInvoiceRun().Process());
    EXPECT_EQ(Amount(1001), 0_usd);
}

// Amounts that belonged to an account since deleted are taken back from an account that still
// exists, so that the ledger stays in balance.
TEST_F(InvoiceRunTest, WhatADeletedAccountHeldIsTakenBackFromAnother) {
    Bill("ACE", "1", {{60_usd, "", false, 50150}, {40_usd}});
    Bill("ACE", "2", {{60_usd, "", false, 50150}, {40_usd}});
    clsGLAccount().Delete(50150);
    Change("1", [](clsAPInvoice& invoice) { invoice.Lines().front().Account = 50100; });
    EXPECT_TRUE(APInvoiceRun().Process());
    // Moving the line adds 60 to 50100, and the 60 to be taken from the missing 50150 comes off
    // 50100 as well, so the sum is zero.
    EXPECT_EQ(Posted(50100) + Posted(50150), 0_usd);
    Change(
        "1", [](clsAPInvoice&) {}, "2");
    Change(
        "2", [](clsAPInvoice&) {}, "2");
    EXPECT_TRUE(APInvoiceRun().Process());
    EXPECT_EQ(clsAPInvoice().RecordCount(), 0);
    // Both deletions take back 100 each, including the 60 of invoice 2 that still named 50150. The
    // balance is negative because Bill had posted nothing.
    EXPECT_EQ(Posted(50100), -200_usd);
    EXPECT_EQ(Posted(20100), -200_usd);
}

// An account of 0 in the run means the company's account at the time of processing. An account
// that was chosen is used instead and becomes the company's own.
TEST_F(InvoiceRunTest, PostsToTheAccountsInForceUnlessOthersWereChosen) {
    AddAccount(20200, "C", 0_usd);
    AddAccount(20300, "C", 0_usd);
    Bill("ACE", "1", {{100_usd}});
    for (const auto& [chosen, expected] : {std::pair(0, 20200), std::pair(20300, 20300)}) {
        // The run is made before the company's account changes below, so the first pass would fail
        // if the run kept the account it found when it was made.
        APInvoiceRun run;
        run.PayablesAccount = chosen;
        ControlInfo().Update([](clsControlInfo& fresh) { fresh.APAccount = 20200; }); // somebody else
        Change("1", [](clsAPInvoice& invoice) {
            invoice.Gross = invoice.Gross() + 5_usd;
            // The line follows the gross so that the two agree. Only the difference of 5 is posted
            // in each pass, not the whole invoice.
            invoice.Lines().front().Amount = invoice.Gross();
        });
        EXPECT_TRUE(run.Process());
        EXPECT_EQ(Posted(expected), 5_usd);
        EXPECT_EQ(ControlInfo().APAccount(), expected);
    }
}

// The date and cash account of a run apply to its check and postings. The company's date moves
// only forward, and its cash account is filled in only if it had none.
TEST_F(InvoiceRunTest, AnEarlierDateAndAnotherCashAccountHoldForTheirRun) {
    AddAccount(10200, "D", 0_usd);
    Bill("ACE", "1", {{100_usd}});
    const QDate today = ControlInfo().SysDate();
    struct Case {
        int Check, CompanysCash;
        QDate Date, Stays;
        int CashStays;
    };
    // The first run is dated five days back and leaves the company's date and account alone. The
    // second is dated five days ahead and finds no cash account, so both its date and 10200 stay.
    for (const Case& each : {Case{2001, 10100, today.addDays(-5), today, 10100},
                             Case{2002, 0, today.addDays(5), today.addDays(5), 10200}}) {
        ControlInfo().Update([&](clsControlInfo& fresh) { fresh.APCashAccount = each.CompanysCash; });
        Change("1", [&](clsAPInvoice& invoice) { PutOnCheck(invoice, each.Check, 40_usd); });
        APInvoiceRun run;
        run.Date = each.Date;
        run.CashAccount = 10200;
        ASSERT_TRUE(run.Process());
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", each.Check));
        EXPECT_EQ(check.CashAccount(), 10200);
        EXPECT_EQ(Stored("ACE", "1").DateProcessed(), each.Date);
        clsGLPosting posting;
        ASSERT_TRUE(posting.MoveLast());
        EXPECT_EQ(posting.PostingDate(), each.Date);
        EXPECT_EQ(ControlInfo().SysDate(), each.Stays);
        EXPECT_EQ(ControlInfo().APCashAccount(), each.CashStays);
    }
    EXPECT_EQ(Posted(10200), -80_usd);
}

// Takes one invoice through the steps of a shared table and compares ledger and open invoice
// journal at the end of September and of October after each step. A correction must not show in a
// month before the one its invoice belongs to.
TEST_F(InvoiceRunTest, NoMonthBeforeItsInvoiceGetsACorrection) {
    Money removed; // taken for paid
    // Expense and payables must both come to the expected amount by that day, and the journal's
    // open total must match them.
    const auto check = [&](const QDate& monthEnd, Money expected) {
        for (int account : {50100, 20100})
            EXPECT_EQ(CompanyDatabase()
                          .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" )"
                                                     R"(WHERE Account = ? AND "Posting date" <= ?)"),
                                      {account, monthEnd})
                          .ToMoney(),
                      expected);
        clsReport report;
        clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
        FillOpenAPInvoices(open, {}, monthEnd);
        Money total;
        for (const clsOpenInvoice& invoice : Each(open)) total += invoice.Invoiced() - invoice.Settled();
        EXPECT_EQ(total, expected - removed);
    };
    for (const MonthStep& step : MonthSteps) {
        SCOPED_TRACE(&step - MonthSteps);
        if (step.What == MonthStep::Remove) {
            // The invoice is deleted directly and not by a run, so its postings stay in the ledger
            // while the journal no longer has it. From here on the difference is allowed for.
            removed = Stored("ACE", "1").Gross();
            ASSERT_TRUE(Stored("ACE", "1").Delete());
            continue;
        }
        const QDate day = step.Day({2010, 9, 30}, {2010, 10, 4});
        // Only a base to copy from: Change turns it into a pending addition, and the processed one
        // is deleted below so that the run meets a new invoice.
        if (step.What == MonthStep::Enter) Bill("ACE", "1", {{1_usd}});
        Change(
            "1",
            [&](clsAPInvoice& invoice) {
                clsAPLine& line = invoice.Lines().front();
                if (step.Amount) invoice.Gross = line.Amount = Money(step.Amount);
                if (step.What == MonthStep::Enter || step.What == MonthStep::Redate)
                    invoice.InvoiceDate = day;
                if (step.What != MonthStep::Reassign) return;
                line.Job = "7";
                line.Category = "100";
                line.Class = "M";
            },
            step.What == MonthStep::Enter    ? clsAPInvoice::Add
            : step.What == MonthStep::Delete ? clsAPInvoice::Remove
                                             : clsAPInvoice::Change);
        if (step.What == MonthStep::Enter) {
            ASSERT_TRUE(Stored("ACE", "1").Delete());
        }
        if (step.IsMoved) User.Expect(step.Told("September 2010", "Invoice 1 of ACE: October 2010"));
        APInvoiceRun run;
        run.Date = day;
        ASSERT_TRUE(run.Process());
        // Former is what the ledger holds by the end of September once the step is done, and
        // Present is October's share on top of it.
        check({2010, 9, 30}, Money(step.Former));
        check({2010, 10, 31}, Money(step.Former + step.Present));
    }
}

// By a credit memo, as "An invoice is in the wrong month" in the help says
TEST_F(InvoiceRunTest, APaidInvoiceMovesToItsMonthWithoutAVoid) {
    const QDate september(2010, 9, 30), october(2010, 10, 31);
    // Enters a new invoice of 1000 less 100 retainage and 20 insurance, so 880 is owed, and
    // processes it on the given date. A sign of -1 makes it the matching credit memo.
    const auto process = [&](const char* number, const QDate& date, int sign = 1, Money discount = {}) {
        Bill("ACE", number, {{Money(sign * 900), "7"}}, discount, october);
        Change(
            number,
            [&](clsAPInvoice& invoice) {
                invoice.Gross = Money(sign * 1000);
                invoice.RetainageAmount = Money(sign * 100);
                invoice.WorkersComp = Money(sign * 20);
                invoice.AllocateLineAdjustments();
            },
            clsAPInvoice::Add);
        ASSERT_TRUE(Stored("ACE", number).Delete());
        APInvoiceRun run;
        run.Date = date;
        ASSERT_TRUE(run.Process());
    };
    const auto pay = [](const QList<const char*>& numbers, const QDate& date) {
        QList<APCheckRun::Choice> choices;
        for (const char* number : numbers) choices.append({"ACE", number, APCheckRun::Pay});
        ASSERT_TRUE(RunOf(choices, date).Process());
    };
    // The first round moves an invoice from September to October, the second one back from October
    // to September.
    for (const auto& [paid, memo, again, next, wrong, right] :
         {std::tuple("1", "1C", "1A", "1N", september, october),
          {"2", "2C", "2A", "2N", october, september}}) {
        process(paid, wrong, 1, 10_usd);
        pay({paid}, wrong);
        // With its check cleared, the paid invoice is corrected by a memo and a new entry, and the
        // check itself stays as it is.
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AP Checks" SET Cleared = 1)"));
        process(memo, wrong, -1);
        process(again, right);
        process(next, october);
        // The memo and the new entry cancel out at 880 each, and a check for zero would be
        // refused. The third invoice brings the total to 880.
        pay({memo, again, next}, october);
    }
    // The journal of a month's end, and cash, payables, insurance, discounts, expenses and the job's costs by then
    const auto until = [](const QDate& end) {
        clsReport report;
        clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
        FillOpenAPInvoices(open, {}, end);
        QStringList texts;
        for (const clsOpenInvoice& invoice : Each(open))
            texts << invoice.Invoice().trimmed() + u':' + (invoice.Invoiced() - invoice.Settled()).ToText();
        const auto sum = [&](const char* query, const Values& bound) {
            texts << CompanyDatabase().QueryValue(query, bound).ToMoney().ToText();
        };
        for (int account : {10100, 20100, 20500, 70100, 50100})
            sum(R"(SELECT sum(Amount) FROM "GL Postings" WHERE "Posting date" <= ? AND Account = ?)",
                {end, account});
        sum(R"(SELECT sum(Amount) FROM "JC Detail" WHERE "Processing date" <= ?)", {end});
        return texts.join(u' ');
    };
    // By the end of September the memo 1C and the new entry 2A are open and offset each other in
    // payables. Cash is the first check, 880 - 10 discount = 870. Insurance is 20 - 20 + 20 = 20,
    // and expenses and job costs are 900 - 900 + 900 = 900.
    EXPECT_EQ(until(september), u"1C:-$880.00 2A:$880.00 -$870.00 $0.00 $20.00 $10.00 $900.00 $900.00");
    // Nothing is open any more. Cash is two checks of 870 and two of 880, 3500 in all, and the
    // four invoices left after the memos give 80 of insurance and 3600 of cost.
    EXPECT_EQ(until(october), u"-$3,500.00 $0.00 $80.00 $20.00 $3,600.00 $3,600.00");
}

// Deletes one invoice and corrects another whose 20 of insurance no longer counts in the vendor's
// total for this year. Taking back 20 or 15 would push that total below zero, so it must stay at
// 0.
TEST_F(InvoiceRunTest, NoDeletionOrCorrectionTakesBackMoreThanWasWithheldThisYear) {
    clsAPVendor vendor;
    for (const auto& [number, operation] : {std::pair("1", "2"), std::pair("2", "1")}) { // last year's
        Bill("ACE", number, {{100_usd}});
        clsAPInvoice& invoice = Stored("ACE", number);
        invoice.WorkersComp = 20_usd;
        invoice.Save();
        // Read anew in each pass, so that saving does not write back old figures over what the
        // last run changed.
        vendor.Read("=", "ACE");
        vendor.WCWithheldThisYear = Money();
        vendor.Save();
        Change(
            number, [](clsAPInvoice& change) { change.WorkersComp = 5_usd; }, operation);
        EXPECT_TRUE(APInvoiceRun().Process());
        vendor.Read("=", "ACE");
        EXPECT_EQ(vendor.WCWithheldThisYear(), 0_usd);
    }
}

// The year's withholding may go below zero while a credit memo of the same year is still there,
// and must return to zero when the memo goes too.
TEST_F(InvoiceRunTest, WithholdingsEndAtNothingOnceTheirInvoiceAndItsCreditMemoAreDeleted) {
    clsAPVendor vendor;
    vendor.Read("=", "ACE");
    vendor.WCWithholdingRate = 10;
    vendor.Save();
    for (const auto& [number, withheld] : {std::pair("1", 20_usd), std::pair("2", -15_usd)}) {
        // At a rate of 10 percent, 20 withheld needs an invoice of 200, and -15 a memo of -150.
        Bill("ACE", number, {{withheld.Times(10)}});
        Change(number, [&](clsAPInvoice& change) {
            change.WorkersComp = withheld;
            change.AllocateLineAdjustments();
        });
    }
    EXPECT_TRUE(APInvoiceRun().Process());
    // The run above leaves 20 - 15 = 5. Deleting invoice 1 gives 5 - 20 = -15, and deleting the
    // memo gives 0. Stopping at zero after the first deletion would end at 15 instead.
    for (const auto& [number, left] : {std::pair("1", -15_usd), std::pair("2", 0_usd)}) {
        Change(
            number, [](clsAPInvoice&) {}, "2");
        EXPECT_TRUE(APInvoiceRun().Process());
        vendor.Read("=", "ACE");
        EXPECT_EQ(vendor.WCWithheldThisYear(), left);
        EXPECT_EQ(vendor.YTDLaborEligibleForWC(), left.Times(10));
    }
}
