#include "Reports.h"
#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/InvoiceEntry.h"
#include "ar/Receivables.h"
#include "gl/InvoiceMonths.h"
#include "jc/clsJCJob.h"
#include "shared/report/clsReport.h"

namespace {

class ReceiptsTest : public ReceivablesTest {
protected:
    // A processed invoice of which nothing is paid.
    static void AddInvoice(const char* number, Money amount, int copy = clsARInvoice::ProcessedCopy) {
        clsARInvoice invoice;
        Begin(invoice, number, copy);
        invoice.SalesTaxAccount = 0; // without tax it needs none
        invoice.Amount = amount;
        ASSERT_TRUE(invoice.Save());
    }
    static void PayInFull(clsARInvoice& invoice, const QDate& date) {
        invoice.Paid = true;
        ASSERT_TRUE(invoice.Save());
        clsARReceipt receipt;
        ASSERT_TRUE(receipt.Read("=", Pay(invoice, invoice.NetAmount())));
        receipt.DepositDate = date;
        ASSERT_TRUE(receipt.Save());
    }
    // A receipt over these amounts, each for one of the open invoices.
    bool Receive(const QList<Money>& payments) {
        QList<AROpenInvoice> invoices = OpenARInvoices(QStringLiteral("12"));
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = "12";
        receipt.Check = "4711";
        for (int i = 0; i < payments.size(); ++i) {
            invoices[i].Payment = payments[i];
            receipt.Amount = receipt.Amount() + payments[i];
        }
        return Batch.Process(receipt, invoices);
    }
    static Money Posted(int account, const char* reference) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(Amount) )"
                                       R"(FROM "GL Postings" WHERE Account = ? AND Reference = ?)"),
                        {account, QString::fromLatin1(reference)})
            .ToMoney();
    }
    static bool IsPaid(const char* number) {
        clsARInvoice invoice;
        EXPECT_TRUE(invoice.Read("=", "12", number, clsARInvoice::ProcessedCopy)) << number;
        return invoice.Paid();
    }
    static int Postings() { return clsGLPosting().RecordCount(); }

    ARReceiptBatch Batch{{2010, 3, 20}};
    ARReceiptVoids Voids;
};

} // namespace

TEST_F(ReceiptsTest, AReceiptPaysInvoicesAndItsVoidTakesAllBack) {
    AddInvoice("1001", 655_usd);
    AddInvoice("1002", 500_usd);
    AddInvoice("1003", Money(-50));
    ASSERT_TRUE(Receive({655_usd, 200_usd, Money(-50)}));
    ASSERT_TRUE(Receive({300_usd})); // the same deposit
    EXPECT_EQ(Posted(Cash, "20100315 01"), 1105_usd);
    EXPECT_EQ(Posted(Receivable, "20100315 01"), Money(-1105));
    EXPECT_TRUE(IsPaid("1001") && IsPaid("1002") && IsPaid("1003"));
    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    EXPECT_EQ(customer.LastActivity(), QDate(2010, 3, 20));
    EXPECT_EQ(customer.PurchasesThisYear(), Money());
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", 2));
    EXPECT_TRUE(receipt.Applied());
    EXPECT_FALSE(receipt.FirstRecord());

    ASSERT_TRUE(Voids.Process({1}));
    EXPECT_EQ(Posted(Cash, "20100315 02"), Money(-805));
    EXPECT_EQ(Posted(Receivable, "20100315 02"), 805_usd);
    EXPECT_FALSE(IsPaid("1001") || IsPaid("1002") || IsPaid("1003"));
    EXPECT_EQ(OpenARInvoices(QStringLiteral("12"))[1].Balance, 200_usd);
    EXPECT_EQ(receipt.List(), QList{2});
}

TEST_F(ReceiptsTest, WhatHasChangedSinceItWasListedIsNotPaid) {
    AddInvoice("1001", 655_usd);
    clsARReceipt receipt;
    receipt.AddNew();
    receipt.Customer = "12";
    receipt.Amount = 655_usd;
    QList<AROpenInvoice> listed = OpenARInvoices(QStringLiteral("12"));
    listed[0].Payment = 655_usd;

    AddInvoice("1001", 700_usd, clsARInvoice::PendingCopy);
    User.Expect("Invoice 1001 was changed or paid since you opened this list.");
    EXPECT_FALSE(Batch.Process(receipt, listed));
    EXPECT_TRUE(OpenARInvoices(QStringLiteral("12")).isEmpty());
    clsARInvoice().Delete("12", "1001", clsARInvoice::PendingCopy);

    ASSERT_TRUE(Receive({100_usd}));
    User.Expect("Invoice 1001 was changed or paid since you opened this list.");
    EXPECT_FALSE(Batch.Process(receipt, listed));
    EXPECT_EQ(Postings(), 2);
    EXPECT_EQ(receipt.RecordCount(), 1);
    EXPECT_EQ(ControlInfo().ARBatchNumber(), 1);
}

// What a customer may pay that no open invoice takes
TEST_F(ReceiptsTest, ADepositIsAdvisedOnlyWhenNothingElseIsOwed) {
    const auto add = [](const char* number, Money amount, Money retainage, int copy, int operation = 0,
                        Money paid = {}) {
        clsARInvoice invoice;
        Begin(invoice, number, copy);
        invoice.Amount = amount;
        invoice.InvType = amount < Money() ? clsARInvoice::CreditMemos : clsARInvoice::Invoices;
        invoice.RetainageAmount = retainage;
        invoice.Operation = short(operation);
        if (retainage > 150_usd) invoice.Job = "200";
        ASSERT_TRUE(invoice.Save());
        if (paid) Pay(invoice, paid);
    };
    const auto advice = [] { return HowToReceive(QStringLiteral("12")); };
    constexpr int pending = clsARInvoice::PendingCopy, processed = clsARInvoice::ProcessedCopy;
    add("1001", Money(-50), {}, pending);
    add("1002", 500_usd, {}, pending, clsARInvoice::Add, 500_usd);
    EXPECT_TRUE(advice().startsWith(u"Is it a deposit?")) << "nothing is owed for these";
    EXPECT_TRUE(ARInvoicesToProcess(QStringLiteral("12")).contains(u"Credit memo 1001 is waiting"));

    add("1003", 1000_usd, 100_usd, processed);
    add("1004", 2000_usd, 200_usd, processed);
    add("1005", Money(-500), Money(-50), processed);
    EXPECT_TRUE(advice().startsWith(u"Is it retainage (invoices 1003, 1004 hold $250.00) or a deposit?"));
    add("1006", Money(-2500), Money(-250), processed);
    EXPECT_TRUE(advice().startsWith(u"Is it a deposit?")) << "all is taken back";

    add("1007", 10_usd, {}, pending);
    add("1004", 2000_usd, 200_usd, pending, clsARInvoice::Remove);
    clsARInvoice bare;
    ASSERT_TRUE(bare.Read("=", "12", "1003", processed));
    bare.CashAccount = 0;
    ASSERT_TRUE(bare.Save());
    EXPECT_TRUE(advice().contains(
        u"\n\nInvoice 1004 is waiting to be deleted.  To keep it, press \"UN-Delete\" in its window "
        u"first.\nInvoice 1007 is waiting to be processed.\nInvoice 1003 has no account."));
    EXPECT_FALSE(advice().contains(u"deposit"));
}

TEST_F(ReceiptsTest, CashIsPostedInTheMonthOfItsDeposit) {
    AddInvoice("1001", 655_usd);
    const std::pair<QDate, QDate> days[] = {
        {{2010, 4, 1}, {2010, 3, 31}}, {{2010, 3, 31}, {2010, 4, 1}}, {{2010, 2, 28}, {2010, 3, 20}}};
    for (const auto& [today, deposited] : days) {
        ControlInfo().CompanyDate = today;
        ControlInfo().Save();
        Batch = ARReceiptBatch{deposited};
        ASSERT_TRUE(Receive({1_usd}));
        clsGLPosting posting;
        ASSERT_TRUE(posting.MoveLast());
        EXPECT_EQ(posting.PostingDate(), deposited);
    }
}

TEST_F(ReceiptsTest, AVoidNeverStandsInAMonthBeforeItsReceipt) {
    AddInvoice("1001", 655_usd);
    const auto today = [](const QDate& date) {
        ControlInfo().CompanyDate = date;
        ControlInfo().Save();
    };
    const std::tuple<QDate, QDate, QDate> cases[] = {
        {{2010, 4, 5}, {2010, 3, 31}, {2010, 4, 5}}, // deposited, today, void
        {{2010, 3, 20}, {2010, 3, 15}, {2010, 3, 15}},
        {{2010, 3, 20}, {2010, 4, 1}, {2010, 4, 1}}};
    for (const auto& [deposited, now, voided] : cases) {
        today(deposited);
        Batch = ARReceiptBatch{deposited};
        ASSERT_TRUE(Receive({1_usd}));
        clsARReceipt receipt;
        ASSERT_TRUE(receipt.MoveLast());
        today(now);
        ASSERT_TRUE(Voids.Process({receipt.Receipt()}));
        clsGLPosting posting;
        ASSERT_TRUE(posting.MoveLast());
        EXPECT_EQ(posting.PostingDate(), voided);
        EXPECT_EQ(ControlInfo().SysDate(), now);
    }
    EXPECT_EQ(Voids.Date, QDate(2010, 3, 15)); // the month whose postings can be processed
    clsInvoiceMonth month;
    ASSERT_TRUE(month.MoveFirst() && month.Month() == QDate(2010, 3, 31));
    EXPECT_EQ(month.Settled(), 1_usd); // of the one that April has taken back
}

TEST_F(ReceiptsTest, AVoidNeverStandsInAMonthBeforeTheInvoiceWithWhichItsReceiptWasEntered) {
    clsARInvoice invoice;
    Begin(invoice);
    ASSERT_TRUE(invoice.Save());
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", Pay(invoice, 400_usd)));
    receipt.DepositDate = QDate(2010, 3, 30);
    ASSERT_TRUE(receipt.Save());
    ARInvoiceBatch run;
    ASSERT_TRUE(ProcessPendingInvoices({2010, 4, 4}, run));
    ControlInfo().CompanyDate = QDate(2010, 3, 31);
    ControlInfo().Save();
    ASSERT_TRUE(Voids.Process({receipt.Receipt()}));
    EXPECT_TRUE(CompanyDatabase()
                    .QueryValue(R"(SELECT 1 FROM "GL Postings" WHERE "Posting date" < '2010-04-01')")
                    .IsNull());
}

// Else both banks' books would be off.
TEST_F(ReceiptsTest, ACreditMemoLowersWhatTheInvoicesBesideItBring) {
    constexpr int OtherBank = 10200;
    AddAccount(OtherBank, "D", {});
    for (const auto& [number, amount, account] : {std::tuple("1", 4500_usd, int(OtherBank)),
                                                  {"2", 100_usd, int(Cash)},
                                                  {"3", Money(-900), int(Cash)}}) {
        AddInvoice(number, amount);
        clsARInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", "12", number, clsARInvoice::ProcessedCopy));
        invoice.CashAccount = account;
        ASSERT_TRUE(invoice.Save());
    }
    ASSERT_TRUE(Receive({4500_usd, 100_usd, Money(-900)}));
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.MoveLast());
    EXPECT_EQ(receipt.CashAccounts(), (std::map<int, Money>{{Cash, 100_usd}, {OtherBank, 3600_usd}}));
    EXPECT_EQ(CompanyDatabase()
                  .QueryValue(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)", {OtherBank})
                  .ToMoney(),
              3600_usd);
}

TEST_F(ReceiptsTest, ADepositThatTheBankTakesBackLaterStaysBesideItsOpposite) {
    AddInvoice("1001", 655_usd);
    const std::tuple<QDate, bool, bool> cases[] = {// voided on, cleared before, stays
                                                   {{2010, 3, 25}, false, false},
                                                   {{2010, 3, 25}, true, true},
                                                   {{2010, 4, 2}, false, true}};
    clsARReceipt receipt;
    int onFile = 0;
    for (const auto& [date, cleared, stays] : cases) {
        ASSERT_TRUE(Receive({655_usd}));
        ASSERT_TRUE(receipt.MoveLast());
        receipt.Cleared = cleared;
        ASSERT_TRUE(receipt.Save());
        ControlInfo().CompanyDate = date;
        ControlInfo().Save();
        ASSERT_TRUE(Voids.Process({receipt.Receipt()}));
        EXPECT_FALSE(IsPaid("1001"));
        EXPECT_EQ(receipt.RecordCount(), onFile += stays ? 2 : 0);
        if (!stays) continue;
        ASSERT_TRUE(receipt.MoveLast());
        EXPECT_EQ(receipt.DepositDate(), date);
        EXPECT_EQ(receipt.Amount(), Money(-655));
        User.Expect("has been voided already.");
        EXPECT_TRUE(Voids.Process({receipt.Receipt()}));
    }
    // The invoice can go once the bank's statements have shown all of them.
    InvoiceEntry entry;
    ASSERT_TRUE(entry.Open(QStringLiteral("12"), QStringLiteral("1001")));
    User.Expect("The bank has not cleared the voided receipt");
    EXPECT_FALSE(entry.Delete());
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AR Receipts" SET Cleared = 1)"));
    User.Expect("Delete this invoice?", AnswerYes);
    ASSERT_TRUE(entry.Delete());
    ARInvoiceBatch batch;
    ASSERT_TRUE(ProcessPendingInvoices({2010, 4, 2}, batch));
    EXPECT_EQ(clsARInvoice().RecordCount() + clsARPayment().RecordCount(), 0);
    EXPECT_TRUE(receipt.MoveLast() && receipt.Applied());
}

// By a credit memo, as "An invoice is in the wrong month" in the help says
TEST_F(ReceiptsTest, APaidInvoiceMovesToItsMonthWithoutAVoid) {
    const QDate march(2010, 3, 31), april(2010, 4, 30);
    const auto process = [](const char* number, const QDate& date, int sign = 1) {
        clsARInvoice invoice;
        Begin(invoice, number);
        invoice.InvType = sign < 0 ? clsARInvoice::CreditMemos : clsARInvoice::Invoices;
        invoice.Amount = Money(sign * 1000);
        invoice.SalesTaxAmount = Money(sign * 60);
        invoice.RetainageAmount = Money(sign * 100);
        ASSERT_TRUE(invoice.Save());
        ARInvoiceBatch run;
        ASSERT_TRUE(ProcessPendingInvoices(date, run));
    };
    for (const auto& [paid, memo, again, wrong, right] :
         {std::tuple("1", "1C", "1A", march, april), {"2", "2C", "2A", april, march}}) {
        process(paid, wrong);
        Batch = ARReceiptBatch(wrong);
        ASSERT_TRUE(Receive({960_usd}));
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AR Receipts" SET Cleared = 1)"));
        process(memo, wrong, -1);
        process(again, right);
        Batch = ARReceiptBatch(april);
        ASSERT_TRUE(Receive({960_usd, Money(-960)}));
    }
    // The journal of a month's end, and cash, receivables, retainage, tax and income by then
    const auto until = [](const QDate& end) {
        clsReport report;
        clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
        FillARReportDetail(report.WorkTable<clsARDetail>(), open, {}, end);
        QStringList texts;
        for (const clsOpenInvoice& invoice : Each(open))
            texts << invoice.Invoice().trimmed() + u':' + (invoice.Invoiced() - invoice.Settled()).ToText();
        for (int account : {Cash, Receivable, Retainage, SalesTax, Income})
            texts << CompanyDatabase()
                         .QueryValue(R"(SELECT sum(Amount) )"
                                     R"(FROM "GL Postings" WHERE Account = ? AND "Posting date" <= ?)",
                                     {account, end})
                         .ToMoney()
                         .ToText();
        return texts.join(u' ');
    };
    EXPECT_EQ(until(march), u"1C:-$960.00 2A:$960.00 $960.00 $0.00 $100.00 $60.00 $1,000.00");
    EXPECT_EQ(until(april), u"$1,920.00 $0.00 $200.00 $120.00 $2,000.00");
}

TEST_F(ReceiptsTest, AReceiptIsVoidedWholeOrNotAtAll) {
    AddInvoice("1001", 100_usd);
    AddInvoice("1002", 200_usd);
    ASSERT_TRUE(Receive({100_usd, 200_usd}));
    AddInvoice("1002", 250_usd, clsARInvoice::PendingCopy);
    User.Expect("Invoice 1002 is waiting to be processed.");
    EXPECT_TRUE(Voids.Process({1}));
    clsARInvoice().Delete("12", "1002", clsARInvoice::PendingCopy);
    ASSERT_TRUE(clsARCustomer().Delete("12"));
    User.Expect("Customer 12 is no longer on file, so receipt 1 will not be voided.");
    EXPECT_TRUE(Voids.Process({1}));
    AddCustomer("12");
    clsGLAccount().Delete(int(Cash), 0);
    User.Expect("Invoice 1001 does not have all account numbers entered.");
    EXPECT_TRUE(Voids.Process({1}));
    EXPECT_TRUE(IsPaid("1001") && IsPaid("1002"));
    EXPECT_EQ(Postings(), 4);
    EXPECT_EQ(clsARPayment().RecordCount(), 2);
    EXPECT_EQ(ControlInfo().ARBatchNumber(), 1);
}

TEST_F(ReceiptsTest, AnInvoiceWithPaymentsThatAddUpToNothingIsNotDeleted) {
    AddInvoice("1001", 655_usd);
    ASSERT_TRUE(Receive({100_usd}));
    ASSERT_TRUE(Receive({Money(-100)}));
    InvoiceEntry entry;
    ASSERT_TRUE(entry.Open(QStringLiteral("12"), QStringLiteral("1001")));
    User.Expect("You must void all payments for this invoice before you delete the invoice.");
    EXPECT_FALSE(entry.Delete());
}

TEST_F(ReceiptsTest, OldReceiptsGoUnlessTheirInvoicesAreStillAtWork) {
    clsARInvoice invoice;
    const auto receipt = [](const QDate& deposited) {
        clsARReceipt made;
        made.AddNew();
        made.Customer = "12";
        made.PmtType = clsARReceipt::Cash;
        made.DepositDate = deposited;
        EXPECT_TRUE(made.Save());
        return made.Receipt();
    };
    const auto pay = [&](const char* number, bool paid, const QList<int>& receipts) {
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.Paid = paid;
        ASSERT_TRUE(invoice.Save());
        for (int by : receipts) PayWith(by, invoice, 10_usd);
    };
    const QDate cutoff(2009, 9, 15), later = cutoff.addDays(1);
    const int gone = receipt(cutoff), goneToo = receipt(cutoff), partly = receipt(cutoff),
              linked = receipt(cutoff), beforeLate = receipt(cutoff), late = receipt(later),
              changed = receipt(cutoff);
    clsJCJob job;
    job.AddNew();
    job.Job = "201";
    ASSERT_TRUE(job.Save());
    pay("1", true, {gone, goneToo});
    invoice.Job = job.Job;
    invoice.Adjustment = 100_usd;
    ASSERT_TRUE(invoice.Save());
    pay("2", true, {gone});
    pay("3", false, {partly});
    pay("4", true, {partly, linked}); // the first one stays
    pay("5", true, {linked});
    pay("6", true, {beforeLate, late});
    pay("7", true, {changed});
    Begin(invoice, "7");
    ASSERT_TRUE(invoice.Save());

    const int ahead = receipt(cutoff); // for an invoice of the next sales year
    pay("8", true, {ahead});
    invoice.InvoiceDate = QDate(2011, 1, 3);
    ASSERT_TRUE(invoice.Save());
    EXPECT_FALSE(RemovePaidInvoice(invoice)); // with its T&M invoice

    EXPECT_EQ(RemovePaidReceipts(cutoff), 2);
    ASSERT_TRUE(job.Read("=", "201"));
    EXPECT_EQ(job.RemovedInvoices(), 1100_usd) << "what was billed must not shrink";
    EXPECT_EQ(clsARReceipt().List(), (QList{partly, linked, beforeLate, late, changed, ahead}));
    EXPECT_EQ(invoice.RecordCount(), 7);
    EXPECT_EQ(clsARPayment().RecordCount(), 8);
    EXPECT_EQ(RemovePaidReceipts(later), 2);
    EXPECT_TRUE(ReceiptsExistUntil(cutoff));
    EXPECT_FALSE(ReceiptsExistUntil(cutoff.addDays(-1)));
}

TEST_F(ReceiptsTest, OnceTheBankIsReconciledWhatItHasNotClearedStays) {
    clsARReceipt receipt;
    QList<int> receipts;
    for (const char* number : {"1", "2"}) {
        receipt.AddNew();
        receipt.Customer = "12";
        receipt.DepositDate = QDate(2009, 9, 1);
        receipt.Cleared = receipts.isEmpty();
        ASSERT_TRUE(receipt.Save());
        receipts << receipt.Receipt();
        clsARInvoice invoice;
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.Paid = true;
        ASSERT_TRUE(invoice.Save());
        PayWith(receipt.Receipt(), invoice, 10_usd);
    }
    EXPECT_EQ(RemovePaidReceipts(QDate(2009, 9, 15)), 1);
    EXPECT_EQ(receipt.List(), QList{receipts[1]});
}

TEST_F(ReceiptsTest, InvoicesWithRetainageStayUntilTheUserLetsThemGo) {
    clsARInvoice invoice;
    for (const char* number : {"1", "2"}) {
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.RetainageRate = *number == '1' ? 10 : 0;
        PayInFull(invoice, {2009, 9, 1});
    }
    const QString question = QStringLiteral("Your customers may still owe it: $100.00");
    User.Expect(question, AnswerNo);
    EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), 1);
    ASSERT_TRUE(invoice.Read("=", "12", "1", clsARInvoice::ProcessedCopy));
    EXPECT_FALSE(RemovePaidInvoice(invoice));
    User.Expect(question, AnswerYes);
    EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), 1);
    EXPECT_EQ(invoice.RecordCount(), 0);

    // What has billed a part of it stays too, or that part would seem to be held back again.
    for (const char* number : {"3", "4"}) {
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.RetainageRate = *number == '3' ? 10 : 0;
        if (*number == '4') {
            invoice.IncomeAccount = Retainage;
            invoice.Amount = 40_usd;
        }
        PayInFull(invoice, {2009, 9, 1});
    }
    User.Expect("Your customers may still owe it: $60.00", AnswerNo);
    EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), 0);
    invoice.Job = "201"; // which has billed another job's, whose invoices are gone
    ASSERT_TRUE(invoice.Save());
    User.Expect(question, AnswerNo);
    EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), 0);

    // Nobody owes what was billed later. Once all was, there is nothing to ask: the bill stays, and so does the invoice.
    for (const auto& [number, billed] : {std::pair{"5", 70_usd}, {"6", 30_usd}}) {
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.IncomeAccount = Retainage;
        invoice.Amount = billed;
        PayInFull(invoice, {2009, 10, 1});
        if (*number == '5') User.Expect("Your customers may still owe it: $30.00", AnswerNo);
        EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), 0);
    }
    // Retainage that is owed doesn't go with what another customer has paid in another way.
    Begin(invoice, "7", clsARInvoice::ProcessedCopy);
    invoice.Customer = "13";
    invoice.RetainageRate = 10;
    PayInFull(invoice, {2009, 9, 1});
    User.Expect(question, AnswerYes);
    EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), 1);
    EXPECT_FALSE(invoice.Read("=", "13", "7", clsARInvoice::ProcessedCopy));
}

TEST_F(ReceiptsTest, ASettledCreditMemoHasNothingForTheBankToClear) {
    clsARReceipt cleared;
    cleared.AddNew();
    cleared.Customer = "12";
    cleared.DepositDate = QDate(2010, 3, 1);
    cleared.Cleared = true;
    ASSERT_TRUE(cleared.Save());
    for (const int account : {int(Cash), int(Income)}) {
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = "12";
        receipt.DepositDate = QDate(2009, 9, 1);
        ASSERT_TRUE(receipt.Save());
        for (const Money amount : {100_usd, Money(-100)}) {
            clsARInvoice invoice;
            Begin(invoice, amount < Money() ? "CM" : "1", clsARInvoice::ProcessedCopy);
            invoice.Amount = amount;
            if (amount < Money()) invoice.CashAccount = account;
            invoice.Paid = true;
            ASSERT_TRUE(invoice.Save());
            PayWith(receipt.Receipt(), invoice, amount);
        }
        EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), account == Cash ? 1 : 0);
    }
}

TEST_F(ReceiptsTest, RetainageThatACreditMemoHasTakenBackNeedsNoQuestion) {
    for (const Money amount : {1000_usd, Money(-1000)}) {
        clsARInvoice invoice;
        Begin(invoice, amount < Money() ? "CM" : "1", clsARInvoice::ProcessedCopy);
        invoice.Amount = amount;
        if (amount > Money()) invoice.Job = "200"; // a bad debt names none
        invoice.RetainageAmount = amount.Times(0.1);
        invoice.RetainageRateEntered = false;
        PayInFull(invoice, {2009, 9, 1});
    }
    EXPECT_EQ(RemovePaidReceipts({2009, 9, 15}), 2);
    EXPECT_EQ(clsARInvoice().RecordCount(), 0);
}

// Two windows of users who work with processing dates of their own
TEST_F(ReceiptsTest, EachWindowListsWhatItHasReceived) {
    ReportTray tray;
    for (const char* number : {"1001", "1002", "1003", "1004"}) AddInvoice(number, 100_usd);
    ARReceiptBatch colleague(QDate(2010, 3, 8));
    ASSERT_TRUE(Receive({11_usd}));
    const auto theirs = [&](Money amount) {
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = "12";
        receipt.Amount = amount;
        QList<AROpenInvoice> invoices = OpenARInvoices(QStringLiteral("12"));
        invoices[1].Payment = amount;
        return colleague.Process(receipt, invoices);
    };
    ControlInfo().TypeSysDate(QDate(2010, 3, 8));
    AddInvoice("1002", 100_usd, clsARInvoice::PendingCopy);
    QList<AROpenInvoice> before = OpenARInvoices(QStringLiteral("12"));
    clsARInvoice().Delete("12", "1002", clsARInvoice::PendingCopy);
    ASSERT_TRUE(theirs(22_usd));
    EXPECT_EQ(ControlInfo().ARBatchNumber(), 1) << "as the other one's";
    ASSERT_TRUE(Receive({12_usd}));
    clsARReceipt outdated;
    outdated.AddNew();
    outdated.Customer = "12";
    before[0].Payment = 50_usd;
    User.Expect("Invoice 1001 was changed or paid since you opened this list.");
    EXPECT_FALSE(Batch.Process(outdated, before));
    ASSERT_TRUE(theirs(23_usd));
    for (ARReceiptBatch* batch : {&Batch, &colleague}) {
        User.Expect("Process General Ledger postings?", AnswerNo);
        batch->End();
        EXPECT_EQ(tray.Printed.last().count(QRegularExpression(QStringLiteral("Receipt \\d+ "))), 2)
            << qPrintable(tray.Printed.last());
        EXPECT_TRUE(tray.Printed.last().contains(batch == &Batch ? u" 23.00" : u" 45.00"));
    }
}

TEST_F(ReceiptsTest, ASecondPaymentDoesNotReplaceTheFirstUnasked) {
    const FieldBase* wrong = nullptr;
    InvoiceEntry entry;
    ASSERT_TRUE(entry.Open(QStringLiteral("12"), QStringLiteral("1001")));
    entry.Invoice.Amount = 1000_usd;
    entry.Invoice.DueDate = QDate(2010, 4, 10);
    const auto pay = [&](int type, const char* number, Money amount) {
        entry.OpenPayment();
        entry.Receipt.PmtType = quint8(type);
        entry.Receipt.Check = number;
        entry.Receipt.Amount = amount;
        entry.Receipt.CheckDate = entry.Receipt.DepositDate = QDate(2010, 3, 15);
        return entry.TakePayment(wrong);
    };
    ASSERT_TRUE(pay(clsARReceipt::Checks, "5001", 100_usd));
    ASSERT_TRUE(entry.Save(wrong));
    ASSERT_TRUE(entry.Open(QStringLiteral("12"), QStringLiteral("1001")));
    EXPECT_TRUE(pay(clsARReceipt::Checks, "5001", 110_usd)) << "a corrected amount";
    User.Expect("This replaces check 5001 of $110.00.", AnswerNo);
    EXPECT_FALSE(pay(clsARReceipt::Checks, "5002", 200_usd));
    User.Expect("This replaces check 5001 of $110.00.", AnswerNo);
    EXPECT_FALSE(pay(clsARReceipt::Cash, "", 200_usd));
    EXPECT_EQ(entry.Invoice.TotalPayments(), 110_usd);
    User.Expect("This replaces check 5001 of $110.00.", AnswerYes);
    EXPECT_TRUE(pay(clsARReceipt::Checks, "5002", 110_usd));
    EXPECT_TRUE(pay(clsARReceipt::Checks, "5002", 120_usd)) << "asked once";
}

TEST_F(ReceiptsTest, RetainageBeyondTheBalanceIsThatOfCustomersAndJobs) {
    AddCustomer("14");
    const struct {
        const char *Customer, *Number, *Job;
        Money Retained, Billed;
    } invoices[] = {
        {"12", "1", "A", 1000_usd, {}},    {"12", "2", "B", 500_usd, {}},
        {"12", "3", "C", 100_usd, {}},     {"12", "4", "C", {}, 300_usd}, // more than it held back
        {"12", "CM", "", Money(-600), {}},                                // a bad debt
        {"14", "5", "A", 70_usd, {}},      {"14", "6", "", 7_usd, {}}};
    for (const auto& [customer, number, job, retained, billed] : invoices) {
        clsARInvoice invoice;
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.Customer = customer;
        invoice.Job = job;
        invoice.RetainageAmount = retained;
        if (billed) invoice.Amount = billed;
        if (billed) invoice.IncomeAccount = Retainage;
        invoice.Paid = true;
        ASSERT_TRUE(invoice.Save());
    }
    const struct {
        const char *Customers, *Jobs;
        Money Held;
    } cases[] = {{"", "", 977_usd},    {"12", "", 900_usd},  {"14", "", 77_usd},  {"", "A", 970_usd},
                 {"12", "B", 500_usd}, {"12", "C", Money()}, {"14", "B", Money()}};
    for (const auto& [customers, jobs, held] : cases)
        EXPECT_EQ(RetainageBeyondBalance(QString::fromLatin1(customers), QString::fromLatin1(jobs)), held)
            << customers << "/" << jobs;
}
