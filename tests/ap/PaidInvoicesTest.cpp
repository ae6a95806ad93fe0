/*
 * Enters, pays, corrects, voids and deletes vendor invoices the way a bookkeeper would, then
 * checks that the ledger, the stored invoice, the checks and the job cost still agree. An entry or
 * correction only waits as a pending invoice until Process() runs, so the tests call the helpers
 * in the order Enter(), Process(), Pay(), and again Enter() and Process() for a correction. The
 * helpers open fresh windows each time and share nothing but the company's stored books. Prompts
 * and refusals are announced through User.Expect() before the step that raises them.
 */
#include "Checks.h"
#include "ap/APCheckChanges.h"
#include "ap/APInvoiceEdit.h"
#include "ap/APInvoiceRun.h"
#include "ap/APPaymentEdit.h"
#include "ap/APQuickCheck.h"
#include "gl/GLProcess.h"
#include "jc/JobCost.h"

namespace {

// Invoices of vendor ACE that are corrected after they were paid, through the windows' own steps and the real processes
class PaidInvoices : public CheckRunBooks<JobCostTest> {
protected:
    PaidInvoices() { AddAccount(50100, "D", 0_usd); }

    // Enters or corrects one whose only line bears all of it; job 200 has a part of its cost, where it is told.
    static bool Enter(const char* number, Money gross, Money discount = {}, bool isCreditMemo = false) {
        APInvoiceEdit edit;
        EXPECT_TRUE(edit.Open("ACE", number));
        // The kind is chosen only for a new invoice, so a correction keeps the kind it was entered
        // with, whatever the argument says.
        if (edit.State() == APInvoiceEdit::New) edit.CreditMemo = isCreditMemo;
        // Both dates lie before the 20 October that Owed() looks from, so by then the invoice is
        // due and its discount has run out.
        edit.Invoice.DiscountExpires = edit.Invoice.PayDate = QDate(2010, 9, 30);
        edit.Invoice.Gross = gross;
        edit.Invoice.DiscountAmount = discount;
        edit.Invoice.DiscountRateEntered = false;
        edit.Recalculate();
        // The first entry creates the line and a correction finds it again, so a corrected invoice
        // never gains a second line.
        if (edit.Invoice.Lines().empty()) {
            clsAPLine& line = edit.EmptyLine();
            line.Account = 50100;
            line.Job = "200";
            line.Category = "100";
            line.Class = "M";
            edit.StoreLine(0);
        }
        // Set on corrections too: the net moves with the gross, and this one line has to go on
        // bearing all of it.
        edit.Invoice.Lines().front().Amount = edit.Invoice.NetAmount();
        return edit.Save();
    }
    static void Process() { EXPECT_TRUE(APInvoiceRun().Process()); }
    static void Pay(const char* number, Money amount) {
        APQuickCheck check;
        // Takes the number the window already proposes, and the next one from the control record
        // where it proposes none.
        ASSERT_TRUE(check.ChooseNumber(check.Number() ? check.Number() : ControlInfo().NextCheckNumber()));
        ASSERT_TRUE(check.Open("ACE"));
        for (APQuickInvoice& invoice : check.Invoices)
            if (invoice.Number == NormalizeInvoiceCode(number)) check.Pay(invoice, amount);
        EXPECT_TRUE(check.Process());
    }
    // What the ledger owes, the invoice's unpaid balance, and what both check windows offer once the discount is gone
    static QList<Money> Owed(const char* number) {
        // Any date after 30 September would do; on an earlier one the discount could still be
        // deducted and the amounts would not be comparable with the ledger.
        const QDate late(2010, 10, 20);
        Money run, quick;
        for (const APUnpaidInvoice& invoice : APCheckFilter().Invoices()) run += invoice.AmountOn(late);
        APQuickCheck check;
        check.SetDate(late);
        EXPECT_TRUE(check.Open("ACE"));
        for (APQuickInvoice& invoice : check.Invoices) {
            check.TakeExpired(invoice, false);
            quick += invoice.Due(late);
        }
        // The order is ledger, invoice, check run, quick check. The ledger and both windows cover
        // every open invoice of the books, so the four can only match while no other invoice is
        // open.
        return {Posted(20100), Stored("ACE", number).UnpaidBalance(), run, quick};
    }
    static void Void(int number) {
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", number));
        APCheckChanges changes;
        // The void repeats vendor, date and amount as they were just read from the stored check.
        changes.Voids = {{number, check.Vendor(), check.CheckDate(), check.Amount()}};
        changes.PostingDate = QDate(2010, 9, 20);
        EXPECT_TRUE(changes.Process());
    }
    static Money AmountOf(int number) {
        clsAPCheck check;
        EXPECT_TRUE(check.Read("=", number));
        return check.Amount();
    }
};

} // namespace

TEST_F(PaidInvoices, LedgerInvoiceAndCheckWindowsAgreeAfterACorrectedDiscount) {
    const struct {
        const char* Number;
        Money Gross, Discount, Paid, CorrectGross, CorrectDiscount, Owed;
    } cases[] = {{"1", 1000_usd, 20_usd, 980_usd, 1000_usd, 0_usd, 20_usd}, // the vendor wants it
                 {"2", 1000_usd, 20_usd, 980_usd, 990_usd, 10_usd, 0_usd},
                 {"3", 1000_usd, 0_usd, 980_usd, 1000_usd, 20_usd, 0_usd}};
    for (const auto& each : cases) {
        const char* const number = each.Number;
        SCOPED_TRACE(number);
        ASSERT_TRUE(Enter(number, each.Gross, each.Discount));
        Process();
        Pay(number, each.Paid);
        ASSERT_TRUE(Enter(number, each.CorrectGross, each.CorrectDiscount));
        Process();
        EXPECT_EQ(Owed(number), QList<Money>(4, each.Owed));
        // The paid flag has to fall back when a correction makes something owed again, not only be
        // set when the balance reaches zero.
        EXPECT_EQ(Stored("ACE", number).Paid(), !each.Owed);
        // Grants as discount just what was not paid: 1000 - 980 = 20, or 990 - 980 = 10 in the
        // second case. Ending at zero also clears the ledger for the next case, which reads the
        // same account.
        ASSERT_TRUE(Enter(number, each.CorrectGross, each.CorrectGross - each.Paid)); // after all
        Process();
        EXPECT_EQ(Owed(number), QList<Money>(4, 0_usd));
    }
}

// A discount lowered below what the checks have taken cuts their shares in proportion, and raising
// it again restores them, up to what each check took at first.
TEST_F(PaidInvoices, WhatChecksTakeOfADiscountFollowsItAndComesBackWithIt) {
    ASSERT_TRUE(Enter("1", 1000_usd, 20_usd));
    Process();
    // At 20.00 on 1,000.00, a check of 294.00 settles 300.00 and takes 6.00, and one of 196.00
    // settles 200.00 and takes 4.00.
    for (const Money part : {294_usd, 196_usd}) Pay("1", part);
    // Reads the waiting correction unless told otherwise; where no invoice of that type is stored
    // the list comes back empty, which fails the comparison.
    const auto taken = [](int type = clsAPInvoice::Pending) {
        clsAPInvoice invoice;
        QList<Money> discounts;
        if (invoice.Read("=", "ACE", "1", type))
            for (const clsAPPayment& payment : invoice.Payments()) discounts << payment.Discount();
        return discounts;
    };
    const QList<Money> whole{6_usd, 4_usd};
    ASSERT_EQ(taken(clsAPInvoice::Processed), whole);
    const QList<Values> before = StoredInvoice(NormalizeVendorCode("ACE"), NormalizeInvoiceCode("1"));
    // The checks took 10.00 together. A discount of 5.00 halves that to 3.00 and 2.00, and none
    // leaves nothing, while 12.00 and 40.00 both cover the 10.00 and add nothing to it.
    for (const auto& [discount, parts] :
         {std::pair{5_usd, QList{3_usd, 2_usd}}, {0_usd, {0_usd, 0_usd}}, {12_usd, whole}, {40_usd, whole}}) {
        ASSERT_TRUE(Enter("1", 1000_usd, discount));
        EXPECT_EQ(taken(), parts);
    }
    // With the first figures back, the stored rows must equal those from before the first
    // correction, so no waiting version may remain.
    ASSERT_TRUE(Enter("1", 1000_usd, 20_usd));
    EXPECT_EQ(StoredInvoice(NormalizeVendorCode("ACE"), NormalizeInvoiceCode("1")), before);

    // Another check, entered by hand while the lower discount waits
    ASSERT_TRUE(Enter("1", 1000_usd, 5_usd));
    APInvoiceEdit edit;
    ASSERT_TRUE(edit.Open("ACE", "1"));
    APPaymentEdit checks(edit);
    User.Expect("Do you want to add it now?", AnswerYes);
    // Index 2 is the place after the two existing payments, so this adds a third one; check 1050
    // does not exist yet, hence the question announced above.
    ASSERT_EQ(checks.ChangeCheck(2, 1050), APPaymentEdit::Accepted);
    checks.SetAmount(2, 100_usd);
    checks.Payments[2].Parts = {100_usd};
    // Accept() has to come before Save(), which stores the invoice with the payments it then
    // holds.
    ASSERT_TRUE(checks.Accept() && edit.Save());
    EXPECT_EQ(taken(), (QList{3_usd, 2_usd, 0_usd}));
    ASSERT_TRUE(Enter("1", 1000_usd, 20_usd));
    EXPECT_EQ(taken(), (QList{6_usd, 4_usd, 0_usd}));
    Process();
    // 1000 - (294 + 6) - (196 + 4) - 100 = 400; the third check took no discount, and gets none
    // when the 20.00 returns.
    EXPECT_EQ(Posted(20100), 400_usd);
}

// The same rule for a bill that was never processed, where no processed version exists to take the
// former share from.
TEST_F(PaidInvoices, ANewBillsPartPaymentGetsItsDiscountBackToo) {
    ASSERT_TRUE(Enter("1", 1000_usd, 20_usd));
    APInvoiceEdit edit;
    ASSERT_TRUE(edit.Open("ACE", "1"));
    APPaymentEdit checks(edit);
    User.Expect("Do you want to add it now?", AnswerYes);
    ASSERT_EQ(checks.ChangeCheck(0, 1050), APPaymentEdit::Accepted);
    checks.SetAmount(0, 490_usd);
    checks.Payments[0].Parts = {490_usd};
    ASSERT_TRUE(checks.Accept() && edit.Save());
    // 490.00 is half of the 980.00 due, so its share is 10.00. A discount of 5.00 caps it there,
    // 0.00 removes it, and each return to 20.00 must bring back 10.00, not the reduced share.
    for (const auto& [discount, taken] :
         {std::pair{5_usd, 5_usd}, {20_usd, 10_usd}, {0_usd, 0_usd}, {20_usd, 10_usd}}) {
        ASSERT_TRUE(Enter("1", 1000_usd, discount));
        clsAPInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", "ACE", "1", clsAPInvoice::Pending));
        EXPECT_EQ(invoice.DiscountTaken(), taken);
    }
}

// Changing the kind of a paid invoice would reverse its sign within a check already written, so it
// is refused until that check is void.
TEST_F(PaidInvoices, AreNotTurnedIntoTheOtherKind) {
    ASSERT_TRUE(Enter("1", 1000_usd) && Enter("2", 300_usd) && Enter("3", 300_usd, {}, true));
    Process();
    const auto pay = [](const QString& number, int check) {
        APCheckRun run = RunOf({{"ACE", "1", APCheckRun::Pay}, {"ACE", number, APCheckRun::Pay}});
        run.FirstCheck = check;
        EXPECT_TRUE(run.Process());
    };
    const auto convert = [](const char* number, bool toCreditMemo) {
        APInvoiceEdit edit;
        EXPECT_TRUE(edit.Open("ACE", number));
        // Makes sure the call really converts; an invoice already of the wanted kind would save
        // without testing anything.
        EXPECT_NE(edit.CreditMemo, toCreditMemo);
        edit.CreditMemo = toCreditMemo;
        return edit.Save();
    };
    pay("2", 1001);
    // Check 1001 pays 1000 + 300 = 1300. As a credit memo the 300.00 would be deducted, giving
    // 700.00; the same effect under a new number takes twice the amount, 600.00.
    User.Expect(
        "Converting this invoice to a credit memo would change the amount of check 1001 to $700.00.\n"
        "Please void check 1001 before converting this invoice to a credit memo.\n\nIf the vendor has "
        "the check, press \"Cancel\", and enter a credit memo for $600.00 under a new number.");
    EXPECT_FALSE(convert("2", true));
    Void(1001);
    EXPECT_TRUE(convert("2", true) && convert("2", false));
    pay("3", 1002);
    // Check 1002 is 1000 - 300 = 700, and would become 1000 + 300 = 1300.
    User.Expect(
        "Converting this credit memo to an invoice would change the amount of check 1002 to $1,300.00.");
    EXPECT_FALSE(convert("3", false));
    EXPECT_EQ(AmountOf(1002), 700_usd);

    // Goods of an order go back: its check stays as it is
    clsAPInvoice& drawn = Stored("ACE", "1");
    // The order number is written straight to the stored invoice, so the window opens it as one
    // drawn from an order.
    drawn.PO = "7";
    drawn.Save();
    APInvoiceEdit edit;
    ASSERT_TRUE(edit.Open("ACE", "1"));
    edit.Invoice.Lines().front().Amount = -100_usd;
    edit.Invoice.Gross = 100_usd;
    edit.Recalculate();
    EXPECT_TRUE(edit.Save());
    Process();
    // The gross was typed as 100.00 beside a line of -100.00, and is stored negative once
    // processed.
    EXPECT_EQ(Stored("ACE", "1").Gross(), -100_usd);
    EXPECT_EQ(AmountOf(1002), 700_usd);
}

// Each bill of 1,580.00 was entered and paid as 1,850.00. The help tells what to do.
TEST_F(PaidInvoices, WhatAVendorWasPaidTooMuchComesBackInThreeWays) {
    // Leaves the bill overpaid and shows that simply correcting it is refused: 1580 - 1850 = -270.
    // Each way below starts from here.
    const auto pay = [this](const char* number) {
        ASSERT_TRUE(Enter(number, 1850_usd));
        Process();
        Pay(number, 1850_usd);
        User.Expect(
            "The unpaid balance (-$270.00) must not be negative.\n\nSee \"A vendor was paid too much\"");
        EXPECT_FALSE(Enter(number, 1580_usd));
    };
    pay("1"); // the check has not gone out
    // Voiding makes the whole bill unpaid again, after which the correction refused a moment ago
    // is accepted.
    Void(1001);
    ASSERT_TRUE(Enter("1", 1580_usd));
    Process();
    Pay("1", 1580_usd);
    EXPECT_EQ(Posted(10100), -1580_usd);
    EXPECT_EQ(Actual(), 1580_usd);

    pay("2"); // the vendor takes it off his next bill
    ASSERT_TRUE(Enter("C2", 270_usd, {}, true) && Enter("3", 500_usd));
    Process();
    ASSERT_TRUE(RunOf({{"ACE", "C2", APCheckRun::Pay}, {"ACE", "3", APCheckRun::Pay}}).Process());
    // -1580 - 1850 - (500 - 270) = -3660: the run nets the credit memo against the new bill and
    // pays 230.00.
    EXPECT_EQ(Posted(10100), -3660_usd);
    EXPECT_EQ(Actual(), 3660_usd);

    pay("4"); // he sends it, and a credit memo is there
    ASSERT_TRUE(Enter("C4", 270_usd, {}, true));
    Process();
    APInvoiceEdit edit;
    ASSERT_TRUE(edit.Open("ACE", "C4"));
    // The refund arrives as money, so the credit memo has to go; left in place, it would take the
    // same 270.00 off a later check as well.
    User.Expect("Delete this invoice?", AnswerYes);
    ASSERT_TRUE(edit.Delete());
    Process();
    // Cash rises and cost falls by the same 270.00, so the two entries balance. The cost side also
    // names job, category, class, vendor and invoice, which lets it reach the job.
    for (const auto& [account, amount] : {std::pair{10100, 270_usd}, {50100, -270_usd}}) {
        clsGLPosting posting;
        posting.AddNew();
        posting.Source = "GJ";
        posting.PostingDate = QDate(2010, 9, 20);
        posting.Account = account;
        posting.Amount = amount;
        if (account == 50100) {
            posting.Job = "200";
            posting.Category = "100";
            posting.Class = "M";
            posting.Vendor = "ACE";
            posting.Invoice = "4";
        }
        ASSERT_TRUE(posting.Save());
    }
    // -3660 - 1850 + 270 = -5240, and the job cost below must come to the same figure.
    EXPECT_EQ(Posted(10100), -5240_usd);
    EXPECT_EQ(Posted(20100), 0_usd);
    // The job's cost is compared only after this run, while the ledger balances above count the
    // entries as soon as they are saved.
    ASSERT_TRUE(ProcessGLPostings(0, 0, 0, 2));
    EXPECT_EQ(Actual(), 5240_usd);
    EXPECT_TRUE(APCheckFilter().Invoices().isEmpty());
}
