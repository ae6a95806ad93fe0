/*
 * Tests what posting a payables invoice does to the ledger, the job costs, the vendor's totals,
 * the checks and the purchase orders, and whether changing or reversing it undoes the right part.
 * A test saves a pending invoice, posts it through an APPosting batch inside a transaction and
 * reads the records back from the tables. For a change, it loads the processed invoice twice,
 * makes one copy pending and hands both to Modify. A second fixture plays short written stories in
 * which invoices meet costs typed by hand, journal entries, wages and an archived job.
 */
#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/APPosting.h"
#include "ap/BudgetWarning.h"
#include "ap/Payables.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "jc/JCLibrary.h"
#include "jc/JobArchive.h"
#include "jc/JobCost.h"
#include "jc/JobEdit.h"
#include "po/clsPOCatalog.h"
#include "po/clsPONumberLog.h"
#include "po/clsPOPending.h"
#include "po/clsPORemaining.h"
#include <QTemporaryDir>

namespace {

// Most helpers here work on one invoice, number 123 of vendor ACE. Enter saves it as pending, Post
// carries it into the books, and Balances sums up the ledger, so a test can compare the whole
// effect as one string.
class InvoicePosting : public PayablesBooks<JobCostTest> {
protected:
    InvoicePosting() {
        // These accounts have to exist before anything is posted: an account that is not in the
        // chart gets the invoice refused, as the 99999 case further down shows.
        for (const auto& [number, side] : std::initializer_list<std::pair<int, const char*>>{
                 {10100, "D"}, {20100, "C"}, {20500, "C"}, {20600, "C"}, {40900, "C"}, {50100, "D"}}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.Name = QString::number(number);
            account.AccountType = "P";
            account.NormalBalance = side;
            EXPECT_TRUE(account.Save());
        }
        // The reference leads to settings shared with the posting code. Tests that later assign
        // ControlInfo().APCashAccount without saving count on the next batch seeing the new value.
        clsControlInfo& information = ControlInfo();
        information.APCashAccount = 10100;
        information.APAccount = 20100;
        information.APWCAccount = 20500;
        information.APGLIAccount = 20600;
        information.APDiscountsEarnedAccount = 40900;
        information.APBatchNumber = 1;
        information.NextCheckNumber = 1000;
        information.CurrentPurchasingYear = 2010;
        information.Save();
    }

    // Gross 1,000.00 with 10 % retainage, 2 % discount and 18.00 withheld: two jobs' costs and an account's
    static void Enter(clsAPInvoice& invoice, int check = 0) {
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = "123";
        invoice.Operation = "0";
        invoice.InvoiceDate = QDate(2010, 9, 10);
        invoice.PayDate = QDate(2010, 10, 10);
        // The lines have to add up to the net amount: 1,000.00 less 100.00 retainage is 900.00,
        // which is 600 + 200 + 100. The discount is 2 % of that net, 18.00. What a check has to
        // pay is 900.00 - 18.00 - 18.00 = 864.00.
        invoice.Gross = 1000_usd;
        invoice.RetainageRate = 10;
        invoice.RetainageAmount = 100_usd;
        invoice.WorkersComp = 18_usd;
        invoice.DiscountAmount = 18_usd;
        for (const auto& [category, amount] : std::initializer_list<std::pair<const char*, Money>>{
                 {"100", 600_usd}, {"150", 200_usd}, {"", 100_usd}}) {
            // The number is taken before the line is added, so the new, still unnumbered line has
            // no part in finding it.
            const short number = invoice.NextLineNumber();
            clsAPLine& line = invoice.Lines.Add();
            line.Line = number;
            line.Account = 50100;
            // An empty category stands for a line without a job: its 100.00 goes to account 50100
            // but to no job cost.
            line.Job = *category ? "200" : "";
            line.Category = category;
            line.Class = *category ? "S" : "";
            line.Amount = amount;
        }
        // Spreads the invoice's insurance and discount over its lines, so it has to come after the
        // lines and before the payment parts below, which read the shares. The 600.00 line bears
        // 600/900 of each 18.00, that is 12.00 and 12.00, and its part of the check becomes
        // 576.00.
        invoice.AllocateLineAdjustments();
        if (check) {
            invoice.Paid = true;
            clsAPPayment& payment = invoice.Payments.Add();
            payment.Check = check;
            payment.CheckDate = QDate(2010, 9, 12);
            payment.Amount = 864_usd;
            payment.Discount = 18_usd;
            for (clsAPLine& line : invoice.Lines()) {
                clsAPJCPayment& part = line.Payments.Add();
                part.Check = check;
                part.Amount = line.Amount() - line.WCGLI() - line.DiscountAmount();
            }
        }
        invoice.SaveWhole();
    }
    // Gives the work a batch of its own inside one transaction and returns what the work returned.
    // Finish runs even when the work returned false, and the transaction is still expected to
    // succeed: a refused invoice is an ordinary result here, not a database failure.
    static bool Run(const std::function<bool(APPosting&)>& work) {
        bool applied = false;
        EXPECT_TRUE(RunInTransaction(CompanyDatabase(), QStringLiteral("Test"), [&] {
            APPosting batch(ControlInfo().SysDate());
            applied = work(batch);
            batch.Finish();
        }));
        return applied;
    }
    // Reads the pending invoice from the tables instead of taking the caller's object, so changes
    // made in a test count only once they are saved with SaveWhole.
    static bool Post(const char* invoice = "123") {
        clsAPInvoice pending;
        EXPECT_TRUE(pending.Read("=", "ACE", invoice, clsAPInvoice::Pending));
        return Run([&](APPosting& batch) { return batch.Post(pending); });
    }
    // Amounts carry the sign of the account's normal side: a cost on the debit account 50100 and a
    // debt on the credit account 20100 both show as positive, while money leaving 10100 shows as
    // negative. Accounts that come to zero are left out, so fully reversed postings give an empty
    // string. Each entry ends with a blank, which the expected texts need too.
    static QString Balances() { // what the postings add up to
        QString text;
        for (const Values& row :
             CompanyDatabase().Query(QStringLiteral(R"(SELECT Account, sum(Amount) FROM "GL Postings" )"
                                                    R"(GROUP BY Account HAVING sum(Amount) <> 0)")))
            text += row[0].ToText() + u' ' + row[1].ToMoney().ToText({}) + u' ';
        return text;
    }
};

} // namespace

TEST_F(InvoicePosting, AnInvoiceReachesLedgerJobsAndVendor) {
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    // With a rate of 5 %, the 18.00 withheld stands for 18.00 / 0.05 = 360.00 of eligible labor,
    // the figure checked below.
    vendor.WCWithholdingRate = 5;
    vendor.Save();
    clsAPInvoice invoice;
    Enter(invoice);
    ASSERT_TRUE(Post());
    // Payables get 900.00 - 18.00 = 882.00. The discount is not booked yet, because it is earned
    // only when the invoice is paid.
    EXPECT_EQ(Balances(), u"20100 882.00 20500 18.00 50100 900.00 ");
    EXPECT_EQ(Actual("100"), 600_usd);
    EXPECT_EQ(Actual("150"), 200_usd);
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.WCWithheldThisYear(), 18_usd);
    EXPECT_EQ(vendor.YTDLaborEligibleForWC(), 360_usd);
    // Posting has used up the pending transaction; from here on the invoice is found only as
    // Processed.
    EXPECT_TRUE(invoice.TransactionList().isEmpty());
    ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
    EXPECT_EQ(invoice.DateProcessed(), QDate(2010, 9, 15));

    // Reversing has to undo every effect checked above and also remove the invoice with its lines,
    // which is why both record counts must come to 0.
    Run([&](APPosting& batch) { return batch.Reverse(invoice); });
    EXPECT_EQ(Balances(), u"");
    EXPECT_EQ(Actual("100"), 0_usd);
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.WCWithheldThisYear() + vendor.YTDLaborEligibleForWC(), 0_usd);
    EXPECT_EQ(invoice.RecordCount() + clsAPLine().RecordCount(), 0);
}

TEST_F(InvoicePosting, ACorrectionTakesNothingOfLastYearsInsuranceOffThisYear) {
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    vendor.WCWithholdingRate = 5;
    vendor.Save();
    clsAPInvoice invoice;
    Enter(invoice);
    // The general liability is added after Enter has spread the other amounts, so the shares of
    // the lines must be worked out again before saving.
    invoice.GeneralLiability = 7_usd;
    invoice.AllocateLineAdjustments();
    invoice.SaveWhole();
    ASSERT_TRUE(Post());
    // Reads the vendor afresh on each call, then gives workers' compensation, general liability
    // and eligible labor in one string.
    const auto withheld = [&vendor] {
        EXPECT_TRUE(vendor.Read("=", "ACE"));
        return QStringList{vendor.WCWithheldThisYear.Text(), vendor.GLIWithheldThisYear.Text(),
                           vendor.YTDLaborEligibleForWC.Text()}
            .join(u' ');
    };
    EXPECT_EQ(withheld(), u"$18.00 $7.00 $360.00");
    // Clearing the totals puts the vendor at the start of a new year, while the posted invoice
    // still carries the 18.00 and 7.00 withheld before.
    vendor.WCWithheldThisYear = vendor.GLIWithheldThisYear = vendor.YTDLaborEligibleForWC = 0_usd;
    ASSERT_TRUE(vendor.Save());
    // Sets both kinds of insurance to the same amount and posts the change. Both copies are read
    // anew each time, because Modify needs the invoice as it was last posted next to its new
    // state.
    const auto correct = [&](Money insurance, const char* description) {
        clsAPInvoice pending;
        for (clsAPInvoice* copy : {&invoice, &pending})
            ASSERT_TRUE(copy->Read("=", "ACE", "123", clsAPInvoice::Processed));
        pending.MakePending("1");
        pending.WorkersComp = insurance;
        pending.GeneralLiability = insurance;
        pending.Description = description;
        pending.AllocateLineAdjustments();
        pending.SaveWhole();
        EXPECT_TRUE(Run([&](APPosting& batch) { return batch.Modify(invoice, pending); }));
    };
    // Insurance falls from 18.00 and 7.00 to 5.00 each. The decrease belongs to the year already
    // closed, so the totals stay at zero instead of going to -13.00 and -2.00.
    correct(5_usd, "");
    EXPECT_EQ(withheld(), u"$0.00 $0.00 $0.00");
    correct(5_usd, "Plumbing");
    EXPECT_EQ(withheld(), u"$0.00 $0.00 $0.00");
    // An increase does count: from 5.00 to 15.00 adds 10.00 to each total, and 10.00 / 0.05 =
    // 200.00 of labor.
    correct(15_usd, "Plumbing");
    EXPECT_EQ(withheld(), u"$10.00 $10.00 $200.00");
    // The plain difference from 15.00 to -4.00 is -19.00 and would leave 10.00 - 19.00 = -9.00.
    // Expected is -4.00, the credit alone, because a decrease takes back no more than this year's
    // 10.00. Labor follows with -4.00 / 0.05 = -80.00.
    correct(-4_usd, "A credit after all"); // which counts below 0
    EXPECT_EQ(withheld(), u"-$4.00 -$4.00 -$80.00");
}

TEST_F(InvoicePosting, ACheckThatCameWithTheInvoiceIsPostedAndFreedAgain) {
    clsAPInvoice invoice;
    Enter(invoice, 1050);
    ASSERT_TRUE(Post());
    // Payables are missing because the debt and its payment cancel out. The cost of 900.00 is
    // covered by 864.00 of cash, 18.00 withheld and 18.00 of discount.
    EXPECT_EQ(Balances(), u"10100 -864.00 20500 18.00 40900 18.00 50100 900.00 ");
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 1050));
    EXPECT_EQ(check.Amount(), 864_usd);
    EXPECT_EQ(check.CheckDate(), QDate(2010, 9, 12));
    EXPECT_TRUE(check.Printed());
    // The settings are read again to see what was stored. The next number was 1000 and has to move
    // past the check just used, or 1050 could be given out a second time.
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1051);
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.PurchasesThisYear(), 864_usd);
    clsJCPayment payment;
    ASSERT_TRUE(payment.Read("=", "200", "100", "S", "ACE", "123", 1050));
    EXPECT_EQ(payment.Amount(), 576_usd);
    ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
    // The planned pay date stays as entered; it is not replaced by the date of the check,
    // September 12.
    EXPECT_EQ(invoice.PayDate(), QDate(2010, 10, 10));
    EXPECT_EQ(invoice.Lines().front().PaymentAmount(), 576_usd);

    // A change keeps the check as it is.
    clsAPInvoice pending;
    ASSERT_TRUE(pending.Read("=", "ACE", "123", clsAPInvoice::Processed));
    pending.MakePending("1");
    pending.Description = "Plumbing";
    pending.SaveWhole();
    Run([&](APPosting& batch) { return batch.Modify(invoice, pending); });
    EXPECT_EQ(Balances(), u"10100 -864.00 20500 18.00 40900 18.00 50100 900.00 ");
    ASSERT_TRUE(check.Read("=", 1050));
    EXPECT_EQ(check.Amount(), 864_usd);
    EXPECT_EQ(check.CheckDate(), QDate(2010, 9, 12));

    check.Cleared = true;
    ASSERT_TRUE(check.Save());
    ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
    // Copies the payment while the invoice still has it, since ClaimCheck needs it after the
    // reversal.
    clsAPPayment paid;
    paid.Assign(invoice.Payments().front());
    Run([&](APPosting& batch) { return batch.Reverse(invoice); });
    EXPECT_EQ(Balances(), u"");
    // The check's record outlives the reversal, without vendor and with amount zero, so its number
    // can be claimed again.
    ASSERT_TRUE(check.Read("=", 1050));
    EXPECT_EQ(check.Vendor(), u"");
    EXPECT_EQ(check.Amount(), 0_usd);
    EXPECT_EQ(payment.RecordCount(), 0);
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.PurchasesThisYear(), 0_usd);
    // Claiming the freed number must keep the cleared mark that was set before the reversal.
    ClaimCheck(paid); // for the invoice that it had been meant for
    EXPECT_TRUE(check.Read("=", 1050) && check.Cleared());
}

TEST_F(InvoicePosting, WhatAPaidInvoiceGivesBackReturnsToTheChecksAccount) {
    for (const int number : {10200, 10300}) {
        clsGLAccount account;
        account.AddNew();
        account.Account = number;
        account.AccountType = "P";
        account.NormalBalance = "D";
        ASSERT_TRUE(account.Save());
    }
    clsAPInvoice invoice;
    // Played twice with the same invoice and check number, which works because the first round
    // ends with a reversal that frees both. With 0 no account is named for returned cash; with
    // 10300 one is.
    for (const int typed : {0, 10300}) {
        ControlInfo().APCashAccount = 10100;
        Enter(invoice, 1050);
        ASSERT_TRUE(Post());
        // The default cash account now differs from the one the check was drawn on, so a posting
        // that took the default would show up on 10200.
        ControlInfo().APCashAccount = 10200;
        const QString posted = Balances();
        clsAPInvoice pending; // the bank account of a check stays when its invoice changes
        for (clsAPInvoice* copy : {&invoice, &pending})
            ASSERT_TRUE(copy->Read("=", "ACE", "123", clsAPInvoice::Processed));
        pending.MakePending("1");
        pending.Description = "Lumber";
        pending.SaveWhole();
        Run([&](APPosting& batch) {
            batch.CashForReturns = typed;
            return batch.Modify(invoice, pending);
        });
        EXPECT_EQ(Balances(), posted);
        clsAPCheck check;
        EXPECT_TRUE(check.Read("=", 1050) && check.CashAccount() == 10100);
        ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
        Run([&](APPosting& batch) {
            batch.CashForReturns = typed;
            return batch.Reverse(invoice);
        });
        // Without a named account the 864.00 goes back to 10100, the check's own, and everything
        // cancels out. With 10300 named, 10100 stays at -864.00 and the money arrives in 10300.
        EXPECT_EQ(Balances(), typed ? u"10100 -864.00 10300 864.00 " : u"");
    }
}

TEST_F(InvoicePosting, AChangeReplacesJobCostsAndKeepsThemBilled) {
    clsAPInvoice invoice;
    Enter(invoice);
    ASSERT_TRUE(Post());
    // Both job costs are marked as billed, but only category 100 changes below, so only that one
    // may appear in the message.
    for (const char* category : {"100", "150"}) {
        clsJCDetail detail;
        ASSERT_TRUE(detail.Read("=", "200", category, "S", "ACE", "123"));
        detail.Billed = true;
        detail.Save();
    }
    ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
    clsAPInvoice pending;
    ASSERT_TRUE(pending.Read("=", "ACE", "123", clsAPInvoice::Processed));
    pending.MakePending("1");
    pending.Gross = 1050_usd;
    pending.Lines().front().Amount = 650_usd;
    pending.SaveWhole();
    // The cost rises from 600.00 to 650.00, hence +$50.00. The expected text covers only a part of
    // the message.
    User.Expect(QStringLiteral("changed costs that were already billed to the customer:\n\nJob 200, category "
                               "100, class S: +$50.00\n\nType"));
    Run([&](APPosting& batch) { return batch.Modify(invoice, pending); });
    EXPECT_EQ(Actual("100"), 650_usd);
    EXPECT_EQ(Actual("150"), 200_usd);
    // The mark has to survive although the change replaces the cost record's amount; otherwise the
    // cost would look as if the customer had never been charged for it.
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "200", "100", "S", "ACE", "123"));
    EXPECT_TRUE(detail.Billed());
    // Net is now 1,050.00 - 100.00 = 950.00, and payables are 950.00 - 18.00 = 932.00.
    EXPECT_EQ(Balances(), u"20100 932.00 20500 18.00 50100 950.00 ");
}

TEST_F(InvoicePosting, ABilledCostThatStaysTheSameIsNotNamed) {
    // The base class has to be named, because the Post of InvoicePosting hides the one of
    // JobCostTest whatever their parameters are.
    ASSERT_TRUE(
        JobCostTest::Post("100", "S", "ACE", "123", 600_usd)); // typed by hand until the invoice comes
    clsJCDetail typed;
    ASSERT_TRUE(typed.Read("=", "200", "100", "S", "ACE", "123"));
    typed.Billed = true;
    ASSERT_TRUE(typed.Save());
    clsAPInvoice invoice;
    Enter(invoice);
    // The invoice takes the place of the typed cost instead of adding to it. The billed amount
    // changes by 600.00 - 600.00 = 0, so no message is set up as expected.
    ASSERT_TRUE(Post());
    EXPECT_EQ(Actual("100"), 600_usd);
}

TEST_F(InvoicePosting, WhatCannotBePostedWholeStaysPending) {
    AddCheck(1050, "BOB", 70_usd);
    clsAPInvoice invoice;
    // Besides the message, a refusal must leave no trace in the ledger and keep the one pending
    // transaction, so the invoice can be corrected and posted later.
    const auto refuses = [&](const char* reason) {
        User.Expect(QString::fromUtf8(reason));
        EXPECT_FALSE(Post());
        EXPECT_EQ(Balances(), u"");
        EXPECT_EQ(invoice.TransactionList().size(), 1);
    };
    Enter(invoice, 1050);
    refuses("Check 1050 was written to Vendor BOB.");
    invoice.Payments().clear();
    // Net becomes 1,001.00 - 100.00 = 901.00, while the lines still add up to 900.00.
    invoice.Gross = 1001_usd;
    invoice.SaveWhole();
    refuses("does not equal the Net amount ($901.00)");
    // Gross is still 1,001.00, so the unknown account is reported even though the lines are also
    // 1.00 short.
    invoice.Lines().front().Account = 99999;
    invoice.SaveWhole();
    refuses("99999 is not a valid GL posting account.");
}

TEST_F(InvoicePosting, AnOrderIsInvoicedAndCompleteByWhatIsBilledWithItsRetainage) {
    clsPOPending order;
    order.AddNew();
    order.Number = "7";
    order.Vendor = "ACE";
    order.Region = NoRegion;
    order.Job = "200";
    order.Status = POStatuses::Issued;
    ASSERT_TRUE(order.Save());
    // Agrees with the single item below: 100 units at 20.00 each. The unit is a percent, so the
    // whole item costs 2,000.00 and one unit is a hundredth of it.
    order.PORevision().NetAmount = 2000_usd;
    ASSERT_TRUE(order.PORevision().Save());
    clsPONumberLog log;
    log.AddNew();
    log.Number = "7";
    ASSERT_TRUE(log.Save());
    clsPORemaining remaining;
    remaining.AddNew();
    remaining.Job = "200";
    remaining.Category = "100";
    ASSERT_TRUE(remaining.Save());
    clsPOPendingLine item;
    item.AddNew();
    item.Number = "7";
    item.LineNo = 3;
    item.Division = "1";
    item.ItemCode = "FRAME";
    item.Category = "100";
    item.QuantityOrdered = 100;
    item.OrderingUnit = "PCT";
    item.UnitCost = 20_usd;
    ASSERT_TRUE(item.Save());
    clsPOVendorPrices price;
    price.AddNew();
    price.Division = "1";
    price.Vendor = "ACE";
    price.Region = NoRegion;
    price.ItemCode = "FRAME";
    price.OrderingUnitCost = 2000_usd;
    ASSERT_TRUE(price.Save());
    ControlInfo().POUpdateVendorPriceFromAP = true;

    // Bills half of the item. The line's amount of 900.00 leaves out the 100.00 held back, but the
    // order has to count both, or two such invoices would reach only 1,800.00 and never complete
    // it.
    const auto bill = [&](const char* number, Money unitCost) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = number;
        invoice.PO = "7";
        invoice.Operation = "0";
        invoice.Gross = 1000_usd;
        invoice.RetainageRate = 10;
        invoice.RetainageAmount = 100_usd;
        clsAPLine& line = invoice.Lines.Add();
        line.Line = 1;
        line.Account = 50100;
        line.Job = "200";
        line.Category = "100";
        line.Class = "S";
        line.Amount = 900_usd;
        line.RetainageAmount = 100_usd;
        line.LineNo = 3;
        line.LineQuantity = 50;
        line.LineUnitCost = unitCost;
        invoice.SaveWhole();
        Post(number);
    };
    // Reads order, number log and remaining costs again and checks that all three agree, then
    // gives status, completeness, quantity and amount in one string.
    const auto state = [&] {
        order.Read("=", "7");
        log.Read("=", "7");
        remaining.Read("=", "200", "100");
        const clsPOPendingLine& line = order.Lines().front();
        EXPECT_EQ(log.Status(), order.Status());
        EXPECT_EQ(order.PORevision().NetInvoiced(), line.NetInvoiced());
        EXPECT_EQ(remaining.ActualInvoiced(), line.NetInvoiced());
        return QStringLiteral("%1 %2 %3 %4")
            .arg(order.Status(), order.IsComplete.Text(), line.QuantityInvoiced.Text(),
                 line.NetInvoiced.Text());
    };
    bill("A1", 20_usd);
    EXPECT_EQ(state(), "3 No 50 $1,000.00");
    // The second half brings the order to 100 units and 2 x 1,000.00, which completes it. The
    // higher unit cost of 55.00 does not affect the invoiced amount.
    bill("A2", 55_usd);
    EXPECT_EQ(state(), "4 Yes 100 $2,000.00");
    // The vendor's price is kept for the whole item, so a percent at 55.00 turns into 55.00 x 100
    // = 5,500.00.
    ASSERT_TRUE(price.Read());
    EXPECT_EQ(price.OrderingUnitCost(), 5500_usd) << "that of the whole, not of one percent";

    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "A1", clsAPInvoice::Processed));
    // Reversing the first invoice leaves the second one's 50 units and 1,000.00 and opens the
    // order again.
    Run([&](APPosting& batch) { return batch.Reverse(invoice); });
    EXPECT_EQ(state(), "3 No 50 $1,000.00");
    ASSERT_TRUE(price.Read());
    EXPECT_EQ(price.OrderingUnitCost(), 5500_usd) << "the latest price stays";
}

TEST_F(InvoicePosting, AnInvoiceThatWasSavedAsProcessedIsPostedUnderItsDescription) {
    clsAPInvoice invoice;
    Enter(invoice);
    invoice.InvType = clsAPInvoice::Processed;
    invoice.Description = "Phase 2";
    invoice.SaveMoved();
    // Hands the invoice straight to the batch, because the fixture's Post looks only for a pending
    // one and this was saved as Processed.
    Run([&](APPosting& batch) { return batch.Post(invoice); });
    EXPECT_EQ(Balances(), u"20100 882.00 20500 18.00 50100 900.00 ");
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "200", "100", "S", "ACE", "123"));
    EXPECT_EQ(detail.Name(), u"Phase 2");
}

TEST_F(InvoicePosting, ANumberUsedAgainAddsToTheOldCostAndTakesBackOnlyItsOwn) {
    clsAPInvoice invoice;
    Enter(invoice);
    ASSERT_TRUE(Post());
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "200", "100", "S", "ACE", "123"));
    detail.Billed = true;
    detail.Save();
    // Deleting the invoice record is not a reversal: the 600.00 and 200.00 stay in the job and no
    // longer belong to an invoice.
    clsAPInvoice().Delete("ACE", "123", clsAPInvoice::Processed); // with the paid items
    Enter(invoice);
    // The new invoice adds its full 600.00 to a cost that is already billed, so it is named with
    // that amount and category 100 reaches 1,200.00.
    User.Expect(QStringLiteral("Job 200, category 100, class S: +$600.00"));
    ASSERT_TRUE(Post());
    EXPECT_EQ(Actual("100"), 1200_usd);
    ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
    User.Expect(QStringLiteral("Job 200, category 100, class S: -$600.00"));
    Run([&](APPosting& batch) {
        const bool done = batch.Reverse(invoice);
        // Only this invoice's own job costs are taken back: 600.00 + 200.00. The third line has no
        // job and does not count.
        EXPECT_EQ(batch.JCPostingTotal, -800_usd);
        return done;
    });
    EXPECT_EQ(Actual("100"), 600_usd);
    EXPECT_EQ(Actual("150"), 200_usd);
}

TEST_F(InvoicePosting, JournalAndInvoiceKeepTheirOwnPartOfACost) {
    // Adds a cost under the invoice's own vendor and number. FromJournal marks the part that came
    // from a journal, which the invoice must leave alone.
    const auto enter = [](const char* category, Money amount, bool isJournal) {
        clsJCDetail detail;
        detail.AddNew();
        detail.Job = "200";
        detail.Category = category;
        detail.Class = "S";
        detail.Vendor = "ACE";
        detail.Invoice = "123";
        detail.Amount = amount;
        if (isJournal) detail.FromJournal = amount;
        ASSERT_TRUE(detail.Post());
    };
    enter("100", 500_usd, false); // by hand, until the invoice comes
    enter("100", 25_usd, true);
    clsAPInvoice invoice, pending;
    Enter(invoice);
    ASSERT_TRUE(Post());
    // The invoice's 600.00 replaces the 500.00 typed by hand but not the journal's 25.00.
    EXPECT_EQ(Actual("100"), 625_usd);
    enter("100", 5_usd, true);
    for (clsAPInvoice* copy : {&invoice, &pending})
        ASSERT_TRUE(copy->Read("=", "ACE", "123", clsAPInvoice::Processed));
    pending.MakePending("1");
    pending.SaveWhole();
    Run([&](APPosting& batch) { return batch.Modify(invoice, pending); });
    // The change alters no amount, so only the journal's further 5.00 is added: 600.00 + 25.00 +
    // 5.00.
    EXPECT_EQ(Actual("100"), 630_usd);
    ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
    Run([&](APPosting& batch) { return batch.Reverse(invoice); });
    // Reversing takes the invoice's 600.00 and leaves the journal's 30.00.
    EXPECT_EQ(Actual("100"), 30_usd);
}

TEST_F(InvoicePosting, CostsOfADeletedCategoryStayAway) {
    clsAPInvoice invoice, pending;
    Enter(invoice);
    ASSERT_TRUE(Post());
    clsJCCategory().Delete("200", "100");
    ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Processed));
    ASSERT_TRUE(pending.Read("=", "ACE", "123", clsAPInvoice::Processed));
    pending.MakePending("1");
    pending.Description = "Plumbing";
    pending.SaveWhole();
    Run([&](APPosting& batch) {
        const bool done = batch.Modify(invoice, pending);
        // The costs are the same before and after, so the total is zero, and the category deleted
        // meanwhile must not come back through the change.
        EXPECT_EQ(batch.JCPostingTotal, 0_usd);
        return done;
    });
    EXPECT_FALSE(clsJCCategory().Read("=", "200", "100"));
    EXPECT_EQ(Actual("150"), 200_usd);
}

namespace {

// What becomes of the costs of invoice 7, told step by step: "bill 100 400; type 100 4000; = 4000 0".
class TypedCosts : public InvoicePosting {
protected:
    TypedCosts() {
        AddCategory("150", "Roofing");
        EXPECT_TRUE(OpenJobArchive(Folder.filePath(QStringLiteral("Jobs.mdb"))));
    }
    // The database has to be closed here, because the temporary folder holding its file is a
    // member and is removed only after this body has run.
    ~TypedCosts() override { JobArchiveDatabase().Close(); }

    void Play(const char* story) {
        // A step is a word, mostly followed by a category and an amount. Missing parts become an
        // empty text and 0, so short steps such as "open" need no special treatment.
        for (const QString& step : QString::fromLatin1(story).split(QStringLiteral("; "))) {
            const QStringList words = step.split(u' ');
            const QString &what = words[0], category = words.value(1);
            const Money amount(words.value(2).toDouble());
            bool isDone = true;
            // Kept apart from the chain that follows, so that "bill" both enters the invoice here
            // and processes it there, while "enter" leaves it pending.
            if (what == u"enter" || what == u"bill") // by category; nothing: it is deleted
                Enter(words.mid(1));
            if (what == u"process" || what == u"bill")
                isDone = APInvoiceRun().Process();
            else if (what == u"remove") // with the paid items
                clsAPInvoice().Delete("ACE", "7", clsAPInvoice::Processed);
            else if (what == u"type") // over the category's cost, or by hand
                Type(category, amount);
            else if (what == u"save") // the job, which "open" has left open
                isDone = Edit.Save();
            else if (what == u"open")
                isDone = Edit.Open(QStringLiteral("200"));
            else if (what == u"journal" || what == u"wages")
                Add(category, amount, what == u"wages");
            else if (what == u"archive" || what == u"return") // the job
                Copy(what == u"archive");
            else if (what == u"=") {
                EXPECT_EQ(Costs(), step.mid(2)) << story;
            }
            EXPECT_TRUE(isDone) << story;
        }
    }

    JobEdit Edit;

private:
    // Copying leaves the job in both databases, so the original is deleted afterwards to make this
    // a move.
    void Copy(bool toArchive) {
        User.Expect("Process complete.");
        CopyArchivedJobs(toArchive ? JobsGo::ToArchive : JobsGo::FromArchive, {"   200"}, {});
        clsJCJob(toArchive ? CompanyDatabase() : JobArchiveDatabase()).Delete("200"); // where it was
    }
    static void Enter(const QStringList& costs) {
        clsAPInvoice invoice;
        // An invoice that was already processed is changed, or removed when no costs are given;
        // otherwise a new one is added. A story can therefore write "bill" each time and get the
        // right operation.
        if (invoice.Read("=", "ACE", "7", clsAPInvoice::Processed)) {
            invoice.MakePending(costs.isEmpty() ? clsAPInvoice::Remove : clsAPInvoice::Change);
        } else {
            invoice.AddNew();
            invoice.Vendor = "ACE";
            invoice.Invoice = "7";
            invoice.Operation = clsAPInvoice::Add;
        }
        if (!costs.isEmpty()) invoice.Lines().clear();
        invoice.Gross = Money();
        // Costs come in pairs of category and amount, so "100 600 150 400" makes two lines and a
        // gross of 1,000.00.
        for (int i = 0; i < costs.size(); i += 2) {
            const short number = invoice.NextLineNumber();
            clsAPLine& line = invoice.Lines.Add();
            line.Line = number;
            line.Account = 50100;
            line.Job = "200";
            line.Category = costs[i];
            line.Class = "M";
            line.Amount = Money(costs[i + 1].toDouble());
            invoice.Gross = invoice.Gross() + line.Amount();
        }
        invoice.SaveWhole();
    }
    // Overwrites the first cost of the category, or creates one under the invoice's vendor and
    // number if there is none. A job that was open before stays unsaved until the story says
    // "save"; otherwise it is saved at once.
    void Type(const QString& category, Money amount) {
        const bool wasOpen = Edit.IsOpen();
        ASSERT_TRUE(Edit.Open(QStringLiteral("200")));
        DetailEdit details(Edit, category);
        clsJCDetail& cost = details.Detail;
        if (!details.FirstDetail()) {
            cost.AddNew();
            cost.Class = "M";
            cost.Vendor = "ACE";
            cost.Invoice = "7";
        }
        cost.Amount = amount;
        EXPECT_TRUE(details.Store(cost.BookMark()));
        details.Save();
        EXPECT_TRUE(wasOpen || Edit.Save());
    }
    // Wages are read-only and belong to PAYROLL. A journal cost carries the invoice's vendor and
    // number instead, and only its FromJournal part tells it apart.
    static void Add(const QString& category, Money amount, bool isWages) {
        clsJCDetail cost;
        cost.AddNew();
        cost.Job = "200";
        cost.Category = category;
        cost.Class = "M";
        cost.Vendor = isWages ? "PAYROL" : "ACE";
        cost.Invoice = "7";
        cost.Amount = amount;
        cost.ReadOnly = isWages;
        if (!isWages) cost.FromJournal = amount;
        EXPECT_TRUE(cost.Post());
    }
    static QString Costs() { // of each category, which is the sum of its details
        QStringList costs;
        // Checks for each category that the stored total equals the sum of its details, which
        // ifnull turns into 0 where there are none. The result lists the totals by category, so
        // "4000 0" means 4,000 in 100 and nothing in 150.
        for (const Values& row : CompanyDatabase().Query(R"(SELECT Actual, (SELECT ifnull(sum(Amount), 0) )"
                                                         R"(FROM "JC Detail" d )"
                                                         R"(WHERE d.Category = c.Category) )"
                                                         R"(FROM "JC Categories" c ORDER BY Category)")) {
            EXPECT_EQ(row[0].ToMoney(), row[1].ToMoney());
            costs << QString::number(row[0].ToMoney().ToDouble());
        }
        return costs.join(u' ');
    }

    QTemporaryDir Folder;
};

} // namespace

TEST_F(TypedCosts, AreCorrectedOnceWithTheirInvoice) {
    // In the first story, 400 is typed over with 4000 and then billed as 4000: the correction of
    // 3600 counts once, not twice, which would give 7600. Where 900 was lowered to 600 by hand,
    // the 300 stays off: billing 1000 gives 700 and 1100 gives 800. With a number used again, the
    // old 50 stays under each new amount: 50 + 30 = 80, 50 + 35 = 85, and 50 once the invoice is
    // gone.
    for (const char* story : {
             "bill 100 400; type 100 4000; bill 100 4000; = 4000 0; bill 100 5000; = 5000 0",
             "bill 100 400; enter 100 4000; type 100 4000; process; = 4000 0",
             "bill 100 400; open; type 100 4000; bill 100 4000; save; = 4000 0; bill; = 0 0",
             "bill 100 400; type 100 0; bill; = 0 0",
             "bill 100 400; type 100 4000; bill; = 0 0",
             "bill 100 400; type 100 0; type 150 400; bill 150 400; = 0 400",
             "bill 100 1000; type 100 600; type 150 400; bill 100 600 150 400; = 600 400",
             // Moved by hand for good; then the retainage is released
             "bill 100 900; type 100 600; bill 100 1000; = 700 0; bill 100 1100; = 800 0",
             // A number used again
             "bill 100 40; type 100 50; remove; bill 100 30; = 80 0; bill 100 35; = 85 0; bill; = 50 0",
             "bill 100 300; remove; bill 100 400; type 100 400; bill 150 400; = 300 400",
             // An archived job
             "bill 100 400; type 100 4000; archive; return; bill 100 4000; = 4000 0",
             "bill 100 400; type 100 4000; archive; bill 100 4000; return; = 4000 0; bill; = 0 0",
             // Payroll and the journal
             "wages 100 900; type 100 600; type 150 300; wages 100 -900; wages 100 900; = 600 300",
             "journal 100 500; type 100 0; bill 100 500; journal 100 -500; = 500 0",
             "bill 100 400; type 100 0; journal 100 50; journal 100 -50; bill 100 450; = 50 0",
         }) {
        Play(story);
        clsJCDetail cost;
        // The next story expects to start from zero, so the costs and the processed invoice are
        // cleared away.
        for (clsJCDetail& each : Each(cost)) each.Delete();
        clsAPInvoice().Delete("ACE", "7", clsAPInvoice::Processed);
    }
}

TEST_F(TypedCosts, AreShownOnceInTheOpenJob) {
    // The typed 4000 is still unsaved in the open job when the invoice brings the same amount into
    // the tables. The open job has to show 4,000.00, not 4,000.00 + 3,600.00.
    Play("bill 100 400; open; type 100 4000; bill 100 4000");
    const DetailEdit reads(Edit, QStringLiteral("100"));
    ASSERT_TRUE(Edit.FirstCategory());
    EXPECT_EQ(Edit.Category.Actual(), 4000_usd);
}

TEST_F(TypedCosts, AreToldOnce) {
    clsJCCategory budget;
    ASSERT_TRUE(budget.Read("=", "200", "100"));
    budget.Budget = 5000_usd;
    budget.Save();
    Play("bill 100 400");
    clsJCDetail cost;
    ASSERT_TRUE(cost.MoveFirst());
    cost.Billed = true;
    cost.Save();
    // The message belongs to the typing, which raises the billed cost from 400.00 to 4,000.00.
    // When the invoice follows with the same 4,000.00 below, no second message is expected.
    User.Expect("Job 200, category 100, class M: +$3,600.00");
    Play("type 100 4000");
    clsAPLine line;
    ASSERT_TRUE(line.Read("=", "ACE", "7", clsAPInvoice::Processed, 1));
    line.Amount = 4000_usd;
    // The job already stands at 4,000.00, so a line of that amount adds nothing and stays within
    // the budget of 5,000.00. At 5,500.00 it goes over by 500.00.
    EXPECT_FALSE(BudgetWarning(line).IsOver());
    line.Amount = 5500_usd;
    EXPECT_EQ(BudgetWarning(line).OverBy, 500_usd);
    Play("bill 100 4000; = 4000 0; type 150 5500");
    // Category 150 already holds 5,500.00 typed under this vendor and invoice, so moving the line
    // there changes nothing.
    line.Category = "150"; // where it stands already
    EXPECT_EQ(BudgetWarning(line).Change, 0_usd);
}
