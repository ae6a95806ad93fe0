/*
 * Runs quick checks against a small company and reads the results back from the ledger, the job
 * costs and the stored records. A test opens a vendor, sets payments on the listed invoices and
 * calls Process, which writes the check and moves the same object on to the next number. Opening a
 * vendor again refills the invoice list. Ledger balances build up over a test, so later
 * expectations include the earlier checks. An expected message has to be announced before the call
 * that raises it.
 */
#include "../jc/JobCost.h"
#include "Checks.h"
#include "TwoUsers.h"
#include "ap/APCheckChanges.h"
#include "ap/APLibrary.h"
#include "ap/APQuickCheck.h"
#include "gl/InvoiceMonths.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"

namespace {

class QuickCheckTest : public CheckRunBooks<JobCostBooks<CompanyTest>> {
protected:
    QuickCheckTest() {
        AddAccount(50100, "D", 0_usd);
        Check.ChooseNumber(1051);
        Check.SetDate({2010, 9, 15});
    }
    // The reference points into Check.Invoices, so it has to be fetched again once the list is
    // refilled. At least one invoice must be listed, because front() of an empty list is
    // undefined.
    APQuickInvoice& Open(const char* vendor = "ACE") {
        EXPECT_TRUE(Check.Open(vendor));
        return Check.Invoices.front();
    }
    // Gives one amount for each line of a stored ACE invoice, in line order. A line the check did
    // not pay keeps the zero appended first, so the result can be compared position by position.
    static QList<Money> LinePayments(const char* invoice, int check, bool discounts = false) {
        QList<Money> amounts;
        for (clsAPLine& line : Stored("ACE", invoice).Lines()) {
            amounts.append(Money());
            for (const clsAPJCPayment& payment : line.Payments())
                if (payment.Check() == check)
                    amounts.last() = discounts ? payment.Discount() : payment.Amount();
        }
        return amounts;
    }
    // The three figures tie together: payables fall by the cash plus the discount, as in 490.00 +
    // 10.00 = 500.00. They are balances since the start of the test, not the effect of the last
    // check.
    static void ExpectPosted(Money cash, Money discounts, Money payables) {
        EXPECT_EQ(Posted(10100), cash);
        EXPECT_EQ(Posted(70100), discounts);
        EXPECT_EQ(Posted(20100), payables);
    }
    static APQuickLine NewLine(short number, Money net, Money paid, const char* job = "") {
        return {number, 50100, job, *job ? "100" : "", *job ? "M" : "", net, {}, paid};
    }
    APQuickCheck Check;
};

} // namespace

// The bill of 1000.00 costs 980.00 after its discount of 20.00. Paying 490.00 is half of that, so
// it takes half the discount, 10.00, and settles 500.00. The rest can then cost no more than
// 490.00.
TEST_F(QuickCheckTest, APartPaymentTakesItsPartOfTheDiscount) {
    Bill("ACE", "1", {{1000_usd, "200"}}, 20_usd);
    APQuickInvoice* invoice = &Open();
    EXPECT_EQ(invoice->Unpaid, 1000_usd);
    EXPECT_EQ(invoice->Discount, 20_usd);
    Check.Pay(*invoice, 490_usd);
    EXPECT_EQ(Check.PayLetter(*invoice), u"P");
    Check.Note = "On account";
    ASSERT_TRUE(Check.Process());
    ExpectPosted(-490_usd, 10_usd, -500_usd);
    EXPECT_FALSE(Stored("ACE", "1").Paid());
    clsAPCheck written;
    ASSERT_TRUE(written.Read("=", 1051));
    EXPECT_EQ(written.Amount(), 490_usd);
    EXPECT_EQ(written.Note(), u"On account");
    EXPECT_FALSE(written.Printed());
    clsJCPayment cost;
    ASSERT_TRUE(cost.Read("=", "200", "100", "M", "ACE", "1", 1051));
    EXPECT_EQ(cost.Amount(), 490_usd);
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1052);

    EXPECT_EQ(Check.Number(), 1052);
    const int batch = Check.Batch().Batch;
    invoice = &Open();
    Check.Pay(*invoice, 2000_usd); // no more than is due
    EXPECT_EQ(invoice->Payment, 490_usd);
    ASSERT_TRUE(Check.Process());
    ExpectPosted(-980_usd, 20_usd, -1000_usd);
    EXPECT_TRUE(Stored("ACE", "1").Paid());
    EXPECT_EQ(Stored("ACE", "1").PayDate(), QDate(2010, 9, 30));
    EXPECT_EQ(Check.Batch().Batch, batch);
    EXPECT_EQ(ControlInfo().APBatchNumber(), batch);
    clsAPVendor vendor;
    vendor.Read("=", "ACE");
    // Purchases count the cash of both checks, 2 x 490.00, without the discounts.
    EXPECT_EQ(vendor.PurchasesThisYear(), 980_usd);
}

TEST_F(QuickCheckTest, APartPaymentIsSpreadOverTheLines) {
    const struct {
        APSettings::PaymentMode Mode;
        Money Payment;
        QList<Money> Lines;
    } cases[] = {
        {APSettings::ByPercentage, 100_usd, {33.33_usd, 33.34_usd, 33.33_usd, 100_usd}},
        {APSettings::FirstUnpaidLines, 150_usd, {100_usd, 50_usd, 0_usd, 150_usd}},
    };
    int number = 0;
    for (const auto& each : cases) {
        PayablesSettings().QuickCheckPaymentMode = each.Mode;
        const QByteArray invoice = QByteArray::number(++number);
        // The last one is a cost of the job only, besides the others.
        Bill("ACE", invoice.constData(), {{100_usd}, {100_usd}, {100_usd}, {300_usd, "200", false, 0}});
        Open();
        Check.Pay(Check.Invoices.back(), each.Payment);
        // Taken before Process, which moves the object on to the next number.
        const int check = Check.Number();
        ASSERT_TRUE(Check.Process());
        EXPECT_EQ(LinePayments(invoice.constData(), check), each.Lines);
    }
}

// Both bills are 1000.00 with a discount of 20.00 that ended on September 10. On the 15th, the
// invoice that takes it anyway costs 980.00 and the one that refuses it costs 1000.00, together
// 1980.00.
TEST_F(QuickCheckTest, AnExpiredDiscountIsTakenOrGivenUpForGood) {
    for (const char* number : {"1", "2"})
        Bill("ACE", number, {{600_usd}, {400_usd}}, 20_usd, QDate(2010, 9, 10));
    APQuickInvoice& taken = Open();
    APQuickInvoice& refused = Check.Invoices.back();
    EXPECT_TRUE(taken.IsExpired(Check.Date()));
    refused.TakeExpired = false;
    for (APQuickInvoice& invoice : Check.Invoices) Check.PayInFull(invoice);
    EXPECT_EQ(Check.Total(), 1980_usd);
    // The refusal matters only once the discount has expired. On the 9th both still run, so the
    // new date alone brings the total to 2 x 980.00 = 1960.00.
    Check.SetDate({2010, 9, 9}); // not expired then
    EXPECT_EQ(Check.Total(), 1960_usd);
    Check.SetDate({2010, 9, 15});
    Check.Pay(refused, 500_usd);
    ASSERT_TRUE(Check.Process());
    ExpectPosted(-1480_usd, 20_usd, -1500_usd);
    EXPECT_EQ(LinePayments("1", 1051, true), (QList<Money>{12_usd, 8_usd}));
    // Even a part payment takes the refused discount off the stored invoice, so the remaining
    // 500.00 is offered without one.
    EXPECT_EQ(Stored("ACE", "2").DiscountAmount(), 0_usd);

    APQuickInvoice& rest = Open();
    EXPECT_EQ(rest.Unpaid, 500_usd);
    EXPECT_EQ(rest.Discount, 0_usd);
    Check.PayInFull(rest);
    ASSERT_TRUE(Check.Process());
    EXPECT_TRUE(Stored("ACE", "2").Paid());
    ExpectPosted(-1980_usd, 20_usd, -2000_usd);

    // Voiding brings the refused discount back in step with the payments. Each check paid 500.00
    // of the 1000.00, so the first void restores 10.00 and the second makes it 20.00.
    for (const auto& [voided, discount] : {std::pair{1051, 10_usd}, {1052, 20_usd}}) {
        APCheckChanges changes;
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", voided));
        changes.Voids = {{voided, check.Vendor(), check.CheckDate(), check.Amount()}};
        changes.PostingDate = check.CheckDate();
        ASSERT_TRUE(changes.Process());
        EXPECT_EQ(Stored("ACE", "2").DiscountAmount(), discount) << voided;
    }
}

// Lines are entered net of the discount, so they must add up to 100.00 - 2.00 = 98.00. The first
// try gives 32.67 + 32.67 + 32.00 = 97.34 and is refused; 32.66 on the last line closes the gap.
TEST_F(QuickCheckTest, ANewInvoiceIsPostedWholeAndPaidInPart) {
    JobCostBooks::Post("100", "M", "ACE", "77", 1000_usd); // left by a removed invoice of that number
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "JC Detail" SET "Read Only" = 1)"));
    ASSERT_TRUE(Check.Open("ACE"));
    APQuickInvoice invoice;
    invoice.IsNew = true;
    invoice.Number = NormalizeInvoiceCode(QStringLiteral("77"));
    invoice.Unpaid = 100_usd;
    invoice.Discount = 2_usd;
    QList<APQuickLine> lines{NewLine(1, 32.67_usd, 32.67_usd, "200"), NewLine(2, 32.67_usd, 0_usd, "200"),
                             NewLine(3, 32_usd, 0_usd)};
    User.Expect(
        "Your invoice lines do not match the amount of the invoice.  Change the line amount(s) or press "
        "Cancel.");
    EXPECT_FALSE(Check.PayLines(invoice, lines));
    lines[2].Net = 32.66_usd;
    ASSERT_TRUE(Check.PayLines(invoice, lines));
    Check.Invoices.append(invoice);
    ASSERT_TRUE(Check.Process());

    clsAPInvoice& stored = Stored("ACE", "77");
    Money amounts, discounts;
    for (const clsAPLine& line : stored.Lines()) {
        amounts += line.Amount();
        discounts += line.DiscountAmount();
    }
    EXPECT_EQ(amounts, 100_usd);
    EXPECT_EQ(discounts, 2_usd);
    EXPECT_EQ(stored.DateProcessed(), QDate(2010, 9, 15));
    EXPECT_FALSE(stored.Paid());
    EXPECT_EQ(Posted(50100), 100_usd);
    EXPECT_EQ(Posted(10100), -32.67_usd);
    EXPECT_EQ(Posted(20100) + Posted(70100), 67.33_usd);
    clsJCDetail cost;
    ASSERT_TRUE(cost.Read("=", "200", "100", "M", "ACE", "77"));
    // The two job lines are posted gross: 65.34 x 100 / 98 = 66.67. That is added to the 1000.00
    // already in the row, although the row is marked read-only.
    EXPECT_EQ(cost.Amount(), 1066.67_usd);
    EXPECT_EQ(Check.Batch().Added.Items, 1);

    ASSERT_TRUE(Check.Open("ACE"));
    User.Expect("Invoice 77 is already in the list.  Please pay it there.");
    EXPECT_FALSE(Check.MayAdd(QStringLiteral("77"), -1));
}

TEST_F(QuickCheckTest, WhatChangesAfterTheLinesWereEnteredStillBalances) {
    Bill("ACE", "1", {{600_usd}, {400_usd}}, 20_usd, QDate(2010, 9, 10));
    APQuickInvoice& expired = Open();
    Check.TakeExpired(expired, false);
    QList<APQuickLine> lines = expired.Lines;
    lines[0].Payment = 600_usd;
    ASSERT_TRUE(Check.PayLines(expired, lines));
    Check.TakeExpired(expired, true);
    EXPECT_EQ(expired.Payment, 588_usd); // the line has no more to get

    APQuickInvoice invoice;
    invoice.IsNew = true;
    invoice.Number = NormalizeInvoiceCode(QStringLiteral("77"));
    invoice.Unpaid = 100_usd;
    invoice.Discount = 2_usd;
    ASSERT_TRUE(Check.PayLines(invoice, {NewLine(1, 98_usd, 98_usd)}));
    // Gross and discount both rise by 1.00, so the net stays 98.00 and the entered line still
    // fits. The expense has to follow the new gross of 101.00.
    invoice.Unpaid = 101_usd;
    invoice.Discount = 3_usd;
    Check.Invoices.append(invoice);
    ASSERT_TRUE(Check.Process());
    EXPECT_EQ(Posted(50100), 101_usd);
    // Cash is 588.00 + 98.00 and the discounts are 12.00 + 3.00. Payables fall only by the old
    // bill's 600.00, since the new invoice adds 101.00 and takes it off again.
    ExpectPosted(-686_usd, 15_usd, -600_usd);
}

// The object goes on to 302 in the old checkbook, while the company's next number stays at 1001
// and is not pulled back.
TEST_F(QuickCheckTest, AnOldCheckbookLeavesTheNextNumber) {
    ASSERT_TRUE(Check.ChooseNumber(301));
    Bill("ACE", "1", {{50_usd}});
    Check.PayInFull(Open());
    ASSERT_TRUE(Check.Process());
    EXPECT_EQ(Check.Number(), 302);
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1001);
}

TEST_F(QuickCheckTest, AVendorDeletedMeanwhileGetsNoCheck) {
    ASSERT_TRUE(Check.Open("ACE"));
    APQuickInvoice invoice;
    invoice.IsNew = true;
    invoice.Number = NormalizeInvoiceCode(QStringLiteral("77"));
    invoice.Unpaid = 100_usd;
    ASSERT_TRUE(Check.PayLines(invoice, {NewLine(1, 100_usd, 100_usd)}));
    Check.Invoices.append(invoice);
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "AP Vendors" WHERE Vendor = 'ACE')"));
    // The function passed along tests that M01S2F01B is free when the message comes, not just
    // after Process has returned.
    User.Expect("That Vendor is not on file.", AnswerOK, [] { ExpectFree("M01S2F01B"); });
    EXPECT_FALSE(Check.Process());
    EXPECT_EQ(clsAPCheck().RecordCount(), 0);
    EXPECT_EQ(Posted(50100), 0_usd);
}

TEST_F(QuickCheckTest, NothingIsWrittenOverWhatOthersHaveDone) {
    Bill("ACE", "1", {{100_usd}});
    Check.PayInFull(Open());
    AddCheck(1051, "BOB", 5_usd); // another user's, since the number was chosen
    User.Expect("The check number you are about to use (1051) has already been assigned.\nThe next available "
                "check number is 1052.\nUse 1052?",
                AnswerNo);
    EXPECT_FALSE(Check.Process());
    User.Expect("The check number you are about to use (1051) has already been assigned.\nThe next available "
                "check number is 1052.\nUse 1052?",
                AnswerYes);
    // One call of Process now raises two messages. The number question is answered Yes, then the
    // invoice turns out to be paid by somebody else, so check 1052 must not exist in spite of the
    // Yes.
    AddPayment("ACE", "1", 1051, 100_usd);
    User.Expect(
        "Invoice 1 was paid, changed or removed since you began this check.  Nothing was written.\nPlease "
        "cancel this check and begin it again.");
    EXPECT_FALSE(Check.Process());
    EXPECT_FALSE(clsAPCheck().CheckExists(1052));
    EXPECT_EQ(Posted(10100), 0_usd);

    Bill("ACE", "2", {{100_usd}});
    Check.PayInFull(Open()); // the one that was paid is gone
    EXPECT_EQ(Check.Invoices.size(), 1);
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.APDiscountsEarnedAccount = 0; });
    User.Expect("There is no account for \"Discounts earned\".");
    EXPECT_FALSE(Check.Process());
    EXPECT_FALSE(clsAPCheck().CheckExists(1052));
}

TEST_F(QuickCheckTest, OthersInPayablesHoldUpTheCheckOnly) {
    Bill("ACE", "1", {{100_usd}});
    ASSERT_TRUE(MultiUser().LockMe(QStringLiteral("M01S1F02"), QStringLiteral("ACE"), {}, nullptr,
                                   QStringLiteral("Joe")));
    User.Expect("Vendor 'ACE' is not available\nThe record is in use by user 'Joe'.  (AP Vendors)");
    EXPECT_FALSE(Check.Open("ACE"));
    MultiUser().ReleaseAll(QStringLiteral("Joe"));
    Check.PayInFull(Open());
    // Joe now holds BOB, a vendor this check does not touch. Process still refuses, and the
    // entered payment survives, so the same check goes through once he has left.
    MultiUser().LockMe(QStringLiteral("M01S1F02"), QStringLiteral("BOB"), {}, nullptr, QStringLiteral("Joe"));
    User.Expect(
        "All other users must exit Accounts Payable before you can process this check.\nUser 'Joe' is "
        "working in 'AP Vendors'.\nProcess again or press Cancel to cancel the check.");
    EXPECT_FALSE(Check.Process());
    MultiUser().ReleaseAll(QStringLiteral("Joe"));
    EXPECT_TRUE(Check.Process());
    EXPECT_TRUE(Stored("ACE", "1").Paid());
}

TEST_F(QuickCheckTest, OnlyInvoicesThatMayBePaidAreOffered) {
    Bill("ACE", "1", {{100_usd, "200"}, {50_usd}, {70_usd, "200", true}});
    Bill("BOB", "2", {{100_usd}});
    AddInvoice("BOB", "2", clsAPInvoice::Pending);
    EXPECT_EQ(APQuickCheck::VendorsToPay(), QSet<QString>{QStringLiteral("ACE")});
    EXPECT_EQ(Open().Unpaid, 150_usd);
    Check.Jobs = "200";
    EXPECT_EQ(Open().Unpaid, 100_usd);
    Check.Jobs = "300";
    EXPECT_EQ(Open().Unpaid, 0_usd);
    User.Expect("To pay them, press \"Cancel\", then \"Setup\", and choose all jobs.");
    EXPECT_FALSE(Check.MayAdd(QStringLiteral("1"), -1));
    PayablesSettings().QuickCheckDueLimit = QDate(2010, 9, 29);
    EXPECT_TRUE(APQuickCheck::VendorsToPay().isEmpty());
}

TEST_F(QuickCheckTest, AnOpenInvoiceThatIsNotListedIsRefusedWithTheReason) {
    for (const char* number : {"LATE", "HELD", "WAITS", "PAID"}) Bill("ACE", number, {{100_usd}});
    const auto change = [](const char* number, auto how) {
        clsAPInvoice& invoice = Stored("ACE", number);
        how(invoice);
        invoice.Save();
    };
    change("HELD", [](clsAPInvoice& invoice) { invoice.Hold = true; });
    change("PAID", [](clsAPInvoice& invoice) { invoice.Paid = true; });
    AddInvoice("ACE", "WAITS", clsAPInvoice::Pending);
    // Opens the vendor afresh each time, because the settings change between calls. ASSERT_TRUE
    // leaves only this lambda, so the test itself goes on.
    const auto refuses = [this](const char* number, const char* reason) {
        ASSERT_TRUE(Check.Open("ACE"));
        EXPECT_TRUE(Check.Invoices.isEmpty());
        User.Expect(QString::fromLatin1(reason));
        EXPECT_FALSE(Check.MayAdd(QString::fromLatin1(number), -1));
    };
    PayablesSettings().QuickCheckDueLimit = QDate(2010, 9, 29);
    refuses("late", "\"Setup\" hides it: it is due on 09/30/2010, after 09/29/2010.");
    refuses("held", "Invoice HELD is on file.  It is on hold.");
    refuses("waits", "Invoice WAITS is on file.  It is waiting to be processed.");
    refuses("paid", "Invoice PAID is on file.  It was for $100.00 and is paid.");
    PayablesSettings() = {.QuickCheckDueLimit = {}, .QuickCheckDiscountLimit = QDate(2010, 9, 29)};
    refuses("late", "\"Setup\" hides it: its discount expires on 09/30/2010, after 09/29/2010.");
    // Its discount ends on September 20, inside the limit, so no setting hides it. It is absent
    // only because the list was filled before it was billed.
    Bill("ACE", "NEW", {{100_usd}}, {}, QDate(2010, 9, 20)); // by a colleague, since the vendor was chosen
    User.Expect("press \"Cancel\" and choose the vendor again");
    EXPECT_FALSE(Check.MayAdd(QStringLiteral("new"), -1));
}

// Only the posting history knows this invoice, as 100.00 billed and settled in January. The
// question comes during Process, so No must leave cash untouched and Yes lets the same entry
// through.
TEST_F(QuickCheckTest, ANewInvoiceThatWasPaidAndRemovedIsAskedAbout) {
    NoteInvoicePosting("AP", NormalizeVendorCode("ACE"), NormalizeInvoiceCode("77"), {2010, 1, 9}, 100_usd,
                       100_usd);
    ASSERT_TRUE(Check.Open("ACE"));
    APQuickInvoice invoice;
    invoice.IsNew = true;
    invoice.Number = NormalizeInvoiceCode("77");
    invoice.Unpaid = invoice.Payment = 100_usd;
    invoice.Lines = {NewLine(1, 100_usd, 100_usd)};
    Check.Invoices = {invoice};
    const QString question = "Invoice 77 of ACE for $100.00 was paid in January 2010";
    User.Expect(question, AnswerNo);
    EXPECT_FALSE(Check.Process());
    EXPECT_EQ(Posted(10100), 0_usd);
    User.Expect(question, AnswerYes);
    EXPECT_TRUE(Check.Process());
}
