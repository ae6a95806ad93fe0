/*
 * Enters, changes, deletes and pays invoices, processes what is pending and compares the general
 * ledger, the customer's sales and the stored records with amounts worked out by hand. An invoice
 * gets in either through Entry, which checks it like a user's typing, or directly through a record
 * prepared by Begin. It waits as a pending copy until processing posts it and leaves a processed
 * copy; a later change goes the same way and posts the difference. Posted looks at the latest
 * batch, so it has to follow its Run.
 */
#include "ar/ARProcess.h"
#include "Reports.h"
#include "TwoUsers.h"
#include "ar/ARLibrary.h"
#include "ar/CashAccountChange.h"
#include "ar/CustomerYearEnd.h"
#include "ar/InvoiceEntry.h"
#include "ar/Receivables.h"
#include "cb/clsCBInformation.h"
#include "gl/EntryMonths.h"
#include "shared/report/clsReport.h"
#include "tm/clsTMInvoice.h"

namespace {

class ARProcessTest : public ReceivablesTest {
protected:
    // What the batch has left for each account: cash, receivables, retainage, tax, income.
    static QList<Money> Posted() {
        // The batch is found by its reference in the control record, so after a second Run the
        // first batch's amounts are out of reach here. Credits to tax and income come out
        // positive, as do debits to the other three accounts; thus 200 + 655 + 90 must equal 45 +
        // 900.
        QList<Money> amounts;
        for (int account : {Cash, Receivable, Retainage, SalesTax, Income})
            amounts << CompanyDatabase()
                           .QueryValue(
                               QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ? )"
                                              R"(AND Reference = ?)"),
                               {account, ControlInfo().BatchReference("AR")})
                           .ToMoney();
        EXPECT_EQ(amounts[0] + amounts[1] + amounts[2], amounts[3] + amounts[4]);
        return amounts;
    }
    ARInvoiceBatch Run() {
        ARInvoiceBatch batch;
        EXPECT_TRUE(ProcessPendingInvoices({2010, 3, 15}, batch));
        EXPECT_EQ(batch.Cash + batch.Receivables + batch.Retainage, batch.SalesTax + batch.Income);
        return batch;
    }
    static Money Purchases() {
        clsARCustomer customer;
        EXPECT_TRUE(customer.Read("=", "12"));
        return customer.PurchasesThisYear();
    }
    // 1,000.00 less 100.00, tax 5 %, retainage 10 %, and a check of 200.00.
    void Enter() {
        ASSERT_TRUE(Entry.Open(QStringLiteral("12"), QStringLiteral("1001")));
        Entry.Invoice.DueDate = QDate(2010, 4, 15);
        Entry.Invoice.Amount = 1000_usd;
        Entry.Invoice.Adjustment = Money(-100);
        Entry.Invoice.SalesTaxRate = 5;
        Entry.Invoice.RetainageRate = 10;
        Entry.Invoice.SalesTaxRateEntered = Entry.Invoice.RetainageRateEntered = true;
        // From 900.00 this gives a tax of 45.00 and retainage of 90.00, so the net amount is 900 +
        // 45 - 90 = 855.00. It comes before the payment, because TakePayment refuses more than the
        // net amount.
        Entry.Invoice.FollowRates();
        Pay(200_usd);
    }
    // A second call replaces the payment that waits instead of adding to it: 200.00 and then
    // 855.00 make one receipt of 855.00. This method hides the inherited Pay for a stored invoice,
    // which is therefore called by its qualified name.
    void Pay(Money amount) {
        Entry.OpenPayment();
        Entry.Receipt.Amount = amount;
        Entry.Receipt.Check = "77";
        Entry.Receipt.CheckDate = Entry.Receipt.DepositDate = QDate(2010, 3, 14);
        EXPECT_TRUE(Entry.TakePayment(Wrong));
    }
    bool Reopen() { return Entry.Open(QStringLiteral("12"), QStringLiteral("1001")); }
    static clsARInvoice& Stored(clsARInvoice& invoice, int copy) {
        EXPECT_TRUE(invoice.Read("=", "12", "1001", copy)) << copy;
        return invoice;
    }

    // One entry serves a whole test and holds an invoice from Open on; Reopen replaces its content
    // with what was really stored.
    InvoiceEntry Entry;
    const FieldBase* Wrong = nullptr;
};

} // namespace

TEST_F(ARProcessTest, AnInvoiceIsPostedAndItsChangePostsTheDifference) {
    Enter();
    EXPECT_EQ(Entry.Invoice.SalesTax(), 45_usd);
    EXPECT_EQ(Entry.Invoice.Retainage(), 90_usd);
    EXPECT_EQ(Entry.Invoice.NetAmount(), 855_usd);
    EXPECT_EQ(Entry.Invoice.Balance(), 655_usd);
    ASSERT_TRUE(Entry.Save(Wrong));
    ARInvoiceBatch batch = Run();
    EXPECT_EQ(Posted(), (QList{200_usd, 655_usd, 90_usd, 45_usd, 900_usd}));
    EXPECT_EQ(batch.Invoices.Net, 855_usd);
    EXPECT_EQ(batch.Invoices.Payments, 200_usd);
    EXPECT_EQ(Purchases(), 855_usd);
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", 1));
    EXPECT_TRUE(receipt.Applied());

    ASSERT_TRUE(Reopen());
    EXPECT_EQ(Entry.State(), InvoiceEntry::Processed);
    // Now 1,100.00 is taxed: tax 55.00, retainage 110.00, net 1,045.00. Less what the first batch
    // posted, that leaves 10.00, 20.00 and 190.00, with 200.00 for income and nothing for cash.
    Entry.Invoice.Amount = 1200_usd;
    Entry.Invoice.FollowRates();
    ASSERT_TRUE(Entry.Save(Wrong));
    ASSERT_TRUE(Reopen()); // saved once more, it stays a change; its payment is in the ledger
    EXPECT_EQ(Entry.State(), InvoiceEntry::PendingChange);
    Entry.OpenPayment();
    EXPECT_FALSE(Entry.MayChangePayment());
    ASSERT_TRUE(Entry.Save(Wrong));
    batch = Run();
    EXPECT_EQ(batch.Number, 2);
    EXPECT_EQ(Posted(), (QList{0_usd, 190_usd, 20_usd, 10_usd, 200_usd}));
    EXPECT_EQ(batch.Changed.Net, 190_usd);
    EXPECT_EQ(Purchases(), 1045_usd);
    clsARInvoice invoice;
    EXPECT_EQ(Stored(invoice, clsARInvoice::ProcessedCopy).Balance(), 845_usd);
    EXPECT_EQ(invoice.RecordCount(), 1);
    ASSERT_TRUE(receipt.Read("=", 1));
    EXPECT_TRUE(receipt.Applied());
}

TEST_F(ARProcessTest, ATypedTaxIsPostedAsTyped) {
    clsARInvoice invoice;
    Begin(invoice);
    invoice.Amount = 100000_usd;
    // At 8.25 % the tax would be 8,250.00. FollowRates must leave the typed amount as it is, or
    // the ledger would differ from the invoice by 4.37.
    invoice.SalesTaxAmount = 8254.37_usd;
    invoice.FollowRates();
    ASSERT_TRUE(invoice.Save());
    Run();
    EXPECT_EQ(Posted(), (QList{0_usd, 108254.37_usd, 0_usd, 8254.37_usd, 100000_usd}));
}

TEST_F(ARProcessTest, ACreditMemoIsTypedPositiveAndPostedNegative) {
    Enter();
    // The amounts are typed positive; their sign turns when the invoice is stored and turns back
    // when it is opened. The second round below would show a sign turned twice or a second
    // receipt.
    Entry.Invoice.InvType = clsARInvoice::CreditMemos;
    Pay(855_usd);
    ASSERT_TRUE(Entry.Save(Wrong));
    for (int i = 0; i < 2; ++i) { // also when it is saved again
        clsARInvoice stored;
        EXPECT_EQ(Stored(stored, clsARInvoice::PendingCopy).NetAmount(), Money(-855));
        EXPECT_EQ(stored.TotalPayments(), Money(-855));
        EXPECT_TRUE(stored.Paid());
        ASSERT_TRUE(Reopen());
        EXPECT_EQ(Entry.Invoice.Amount(), 1000_usd);
        EXPECT_EQ(Entry.Invoice.TotalPayments(), 855_usd);
        ASSERT_TRUE(Entry.Save(Wrong));
    }
    EXPECT_EQ(clsARReceipt().List(), QList{1});
    const ARInvoiceBatch batch = Run();
    EXPECT_EQ(batch.CreditMemos.Items, 1);
    EXPECT_EQ(Posted(), (QList{Money(-855), 0_usd, Money(-90), Money(-45), Money(-900)}));
}

// An invoice may bill retainage, or tell what was paid before, and a credit memo takes either back.
TEST_F(ARProcessTest, TheSummaryShowsDebitsAndCreditsWhateverTheAccountsAre) {
    // The numbers 1 and 2 are used in both cases, so the unpaid and the paid invoices need
    // different customers.
    AddCustomer("13");
    // In the first case the income side goes to the retainage account, yet it belongs on the
    // income line. In the second, cash and income share an account, where a debit and a credit of
    // 1,000.00 would cancel; the summary has to show both.
    const struct {
        int Income, Cash;
        bool IsPaid;
        QString Summary;
    } cases[] = {
        {Retainage, Cash, false, QStringLiteral("Cash 0.00|Accounts Receivable 1,000.00|Income 1,000.00")},
        {Income, Income, true, QStringLiteral("Cash 1,000.00|Accounts Receivable 0.00|Income 1,000.00")}};
    for (const auto& [income, cash, isPaid, summary] : cases)
        for (const char* number : {"1", "2"}) {
            const bool isCredit = *number == '2';
            clsARInvoice invoice;
            Begin(invoice, number);
            invoice.IncomeAccount = income;
            invoice.CashAccount = cash;
            invoice.Customer = isPaid ? "12" : "13";
            if (isCredit) {
                invoice.InvType = clsARInvoice::CreditMemos;
                // Stored directly, without Entry to turn the sign, so it has to be negative here.
                invoice.Amount = Money(-1000);
            }
            ASSERT_TRUE(invoice.Save());
            if (isPaid) ReceivablesTest::Pay(invoice, invoice.Amount());
            const ReportTray printer;
            PrintInvoiceProcessSummary(Run());
            QStringList shown;
            // What comes before the General Ledger heading is cut off, so that lines with the same
            // beginnings there don't count. simplified() reduces the blanks between columns to
            // one.
            for (const QString& line : printer.Printed.value(0).section("General Ledger", 1).split(u'\n'))
                if (line.startsWith(u"Cash") || line.startsWith(u"Accounts") || line.startsWith(u"Income"))
                    shown << line.simplified();
            QString expected = summary;
            if (isCredit) expected.replace(QStringLiteral("1,000.00"), QStringLiteral("(1,000.00)"));
            EXPECT_EQ(shown.join(u'|'), expected);
        }
}

TEST_F(ARProcessTest, ADeletionTakesEverythingBack) {
    clsARInvoice invoice;
    Begin(invoice);
    ASSERT_TRUE(invoice.Save());
    Run();
    ASSERT_TRUE(Reopen());
    User.Expect(QStringLiteral("Delete this invoice?"), AnswerYes);
    // A processed invoice isn't removed at once. The deletion is stored as pending, and the next
    // Run posts the reverse of the amounts and removes the record.
    ASSERT_TRUE(Entry.Delete());
    ASSERT_TRUE(Reopen());
    EXPECT_EQ(Entry.State(), InvoiceEntry::PendingDeletion);
    // The invoice was reopened just to look at its state. Close lets go of it before processing
    // starts.
    Entry.Close();
    const ARInvoiceBatch batch = Run();
    EXPECT_EQ(batch.Deleted.Net, 1000_usd);
    EXPECT_EQ(Posted(), (QList{0_usd, Money(-1000), 0_usd, 0_usd, Money(-1000)}));
    EXPECT_EQ(Purchases(), 0_usd);
    EXPECT_EQ(invoice.RecordCount(), 0);
}

TEST_F(ARProcessTest, NoMonthBeforeItsInvoiceGetsACorrection) {
    const QDate former(2010, 3, 31), present(2010, 4, 30);
    Money removed; // taken for paid
    // Compares two views at a month's end: the ledger's total up to that day, and what the report
    // finds open among the invoices. The former month is checked again after later steps, since
    // its figures must hold once the books have moved on.
    const auto check = [&](const QDate& monthEnd, Money expected) {
        for (int account : {Income, Receivable})
            EXPECT_EQ(CompanyDatabase()
                          .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" )"
                                                     R"(WHERE Account = ? AND "Posting date" <= ?)"),
                                      {account, monthEnd})
                          .ToMoney(),
                      expected);
        clsReport report;
        clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
        FillARReportDetail(report.WorkTable<clsARDetail>(), open, {}, monthEnd);
        Money total;
        for (const clsOpenInvoice& invoice : Each(open)) total += invoice.Invoiced() - invoice.Settled();
        // An invoice deleted without posting is missing from the report while the ledger still
        // carries it, hence the deduction.
        EXPECT_EQ(total, expected - removed);
    };
    // The steps build on each other: the ledger and the invoice stay as the step before left them.
    for (const MonthStep& step : MonthSteps) {
        SCOPED_TRACE(&step - MonthSteps);
        const QDate day = step.Day(former, {2010, 4, 4});
        clsARInvoice invoice;
        // Deletes the processed record itself, with no batch, so nothing is posted and the checks
        // wait for a later step.
        if (step.What == MonthStep::Remove) {
            ASSERT_TRUE(Stored(invoice, clsARInvoice::ProcessedCopy).Delete());
            removed = invoice.Amount();
            continue;
        }
        if (step.What == MonthStep::Enter)
            Begin(invoice);
        else
            Stored(invoice, clsARInvoice::ProcessedCopy)
                .MakePending(step.What == MonthStep::Delete ? clsARInvoice::Remove : clsARInvoice::Change);
        if (step.Amount) invoice.Amount = Money(step.Amount);
        if (step.What == MonthStep::Reassign) invoice.Job = "7";
        if (step.What == MonthStep::Enter || step.What == MonthStep::Redate) invoice.InvoiceDate = day;
        invoice.SaveWhole();
        if (step.IsMoved) User.Expect(step.Told("March 2010", "Invoice 1001 of 12: April 2010"));
        ARInvoiceBatch batch;
        ASSERT_TRUE(ProcessPendingInvoices(day, batch));
        check(former, Money(step.Former));
        // The amounts are running totals: by the end of April, what March holds plus the part
        // booked in April.
        check(present, Money(step.Former + step.Present));
    }
}

// Else nobody would ever bill it again.
TEST_F(ARProcessTest, WhoDeletesWhatAnotherModuleHasBilledIsToldHowToBillItAgain) {
    clsTMInvoice bill;
    bill.AddNew();
    bill.Customer = "12";
    bill.Invoice = "7";
    ASSERT_TRUE(bill.Save());
    clsCBInformation contract;
    contract.AddNew();
    contract.Customer = contract.Contract = "12";
    ASSERT_TRUE(contract.Save());
    // The one bill on file is number 7, so TM7 leads to it, while TM8 finds none and gets the
    // other advice. The two CB numbers differ in their last two digits and get different advice as
    // well.
    for (const auto& [number, source, advice] :
         {std::tuple("TM7", "TM", "open invoice 7 in Time & Materials Billing"),
          {"TM8", "TM", "set \"Billed?\" to No"}, // it has been removed there
          {"CB00001203", "CB", "void the payment request"},
          {"CB00001200", "CB", "next payment request"}})
        for (int copy : {clsARInvoice::PendingCopy, clsARInvoice::ProcessedCopy}) {
            clsARInvoice invoice;
            Begin(invoice, number, copy);
            invoice.Source = source;
            ASSERT_TRUE(invoice.Save() && Entry.Open(QStringLiteral("12"), invoice.Invoice()));
            User.Expect(QString::fromLatin1(advice), AnswerYes);
            EXPECT_TRUE(Entry.Delete());
        }
}

TEST_F(ARProcessTest, WhatCannotBePostedWaitsAndTheRestGoesOn) {
    clsARInvoice invoice;
    // Three of the four pending invoices can't be posted: number 1 exists as processed, 2 changes
    // an invoice that isn't there, and 3 names an unknown account. These three get their messages
    // and stay pending, while number 4 posts its 1,000.00.
    Begin(invoice, "1", clsARInvoice::ProcessedCopy);
    ASSERT_TRUE(invoice.Save());
    Begin(invoice, "1"); // from a billing module, under a number that is taken
    ASSERT_TRUE(invoice.Save());
    Begin(invoice, "2");
    invoice.Operation = clsARInvoice::Change;
    ASSERT_TRUE(invoice.Save());
    Begin(invoice, "3");
    invoice.IncomeAccount = 99999; // not in the chart
    ASSERT_TRUE(invoice.Save());
    Begin(invoice, "4");
    ASSERT_TRUE(invoice.Save());
    User.Expect(QStringLiteral("already been processed"));
    User.Expect(QStringLiteral("no longer there"));
    User.Expect(QStringLiteral("Invoice 3 does not have all account numbers"));
    EXPECT_EQ(Run().Invoices.Items, 1);
    EXPECT_EQ(Posted(), (QList{0_usd, 1000_usd, 0_usd, 0_usd, 1000_usd}));
    EXPECT_EQ(invoice.TransactionList().size(), 3);
}

TEST_F(ARProcessTest, AConvertedInvoiceIsTakenBackFromTheAccountsOfItsChange) {
    clsARInvoice invoice;
    Begin(invoice, "1001", clsARInvoice::ProcessedCopy);
    // The processed copy has no accounts of its own for these two. Its 1,000.00 is taken back from
    // the accounts of the change, so 1,100 - 1,000 = 100.00 is left on both; taken back from
    // account 0, it would leave the full 1,100.00 there.
    invoice.IncomeAccount = invoice.ReceivablesAccount = 0;
    ASSERT_TRUE(invoice.Save());
    Begin(invoice);
    invoice.Amount = 1100_usd;
    invoice.Operation = clsARInvoice::Change;
    ASSERT_TRUE(invoice.Save());
    Run();
    EXPECT_EQ(Posted(), (QList{0_usd, 100_usd, 0_usd, 0_usd, 100_usd}));
}

TEST_F(ARProcessTest, AnErrorOrAClosedMonthChangesNothing) {
    clsARInvoice invoice;
    Begin(invoice);
    ASSERT_TRUE(invoice.Save());
    ARInvoiceBatch batch;
    User.Expect(QStringLiteral("The currently open month"));
    EXPECT_FALSE(ProcessPendingInvoices({2010, 2, 28}, batch));
    // The trigger makes the update of the customer fail in the midst of processing. Whatever was
    // written by then has to be rolled back: no postings, the invoice still pending, and the
    // system date still the 15th, not the 20th.
    CompanyDatabase().Execute(
        QStringLiteral(R"(CREATE TRIGGER Forbidden BEFORE UPDATE ON "AR Customers" BEGIN )"
                       R"(SELECT RAISE(ABORT, 'Disk fault'); END)"));
    User.Expect(QStringLiteral("Disk fault"));
    EXPECT_FALSE(ProcessPendingInvoices({2010, 3, 20}, batch));
    EXPECT_EQ(clsGLPosting().RecordCount(), 0);
    EXPECT_EQ(invoice.TransactionList().size(), 1);
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2010, 3, 15));
}

TEST_F(ARProcessTest, ADeletedEntryTakesItsReceiptAlong) {
    Enter();
    ASSERT_TRUE(Entry.Save(Wrong));
    ASSERT_TRUE(Reopen());
    // The invoice isn't processed yet, so it is called a transaction and goes at once, with no
    // batch. Its receipt and payment must go too, or money would stay on file for an invoice that
    // is gone.
    User.Expect(QStringLiteral("Delete this transaction?"), AnswerYes);
    ASSERT_TRUE(Entry.Delete());
    EXPECT_EQ(clsARReceipt().RecordCount() + clsARInvoice().RecordCount() + clsARPayment().RecordCount(), 0);
}

TEST_F(ARProcessTest, MoneyReceivedWhileTheInvoiceIsOpenIsNotLost) {
    clsARInvoice invoice;
    Begin(invoice, "1001", clsARInvoice::ProcessedCopy);
    invoice.DueDate = QDate(2010, 4, 1);
    ASSERT_TRUE(invoice.Save());
    ASSERT_TRUE(Reopen());
    // This is stored while the entry holds the older state. The first Save notices, writes nothing
    // and takes the 300.00 into Entry.Invoice; the second then succeeds with it.
    ReceivablesTest::Pay(invoice, 300_usd);
    User.Expect(QStringLiteral("Nothing was saved"));
    EXPECT_FALSE(Entry.Save(Wrong));
    EXPECT_EQ(Entry.Invoice.TotalPayments(), 300_usd);
    EXPECT_TRUE(Entry.Save(Wrong));
}

TEST_F(ARProcessTest, APaidInvoiceThatIsLoweredLeadsToACreditMemo) {
    // Keeps the message text instead of matching it against an expectation, so that the test can
    // also check what isn't said.
    struct : Consenting {
        int Message(const QString& text, int, const QString&) override {
            Said = text;
            return AnswerOK;
        }
        QString Said;
    } listener;
    // Paid in full at 1,000.00 or 1,080.00 and then lowered to 900.00, the invoice would have
    // received more than it bills. The second round alone has a tax to mention.
    for (const double tax : {0., 80.}) {
        clsARInvoice invoice;
        Begin(invoice, tax ? "1002" : "1001", clsARInvoice::ProcessedCopy);
        invoice.SalesTaxAmount = Money(tax);
        invoice.DueDate = QDate(2010, 4, 1);
        ASSERT_TRUE(invoice.Save());
        ReceivablesTest::Pay(invoice, invoice.NetAmount());
        ASSERT_TRUE(Entry.Open(invoice.Customer(), invoice.Invoice()));
        Entry.Invoice.Amount = 900_usd;
        Entry.Invoice.SalesTaxAmount = Money();
        SetUserInterface(&listener);
        EXPECT_FALSE(Entry.Save(Wrong));
        // User must be back before the next round, and before listener goes out of scope.
        SetUserInterface(&User);
        EXPECT_EQ(listener.Said.contains(u"sales tax"), tax != 0) << listener.Said.toStdString();
        EXPECT_TRUE(listener.Said.contains(u"enter a credit memo for the difference"));
    }
}

TEST_F(ARProcessTest, AMistypedCashAccountIsTakenBackAlsoWhereInvoicesKeepTheirs) {
    clsARInvoice invoice;
    Begin(invoice, "1001", clsARInvoice::ProcessedCopy);
    ASSERT_TRUE(invoice.Save());
    ReceivablesTest::Pay(invoice, 400_usd);
    const int former = invoice.CashAccount();
    // With 400.00 of its 1,000.00 paid, the invoice is still open and has a payment. Cancel must
    // make the transaction that also changes the control record report failure.
    User.Expect("1 open invoice with payments keeps", AnswerCancel);
    EXPECT_FALSE(RunInTransaction(CompanyDatabase(), QStringLiteral("Control Information"), [former] {
        ControlInfo().Update([](clsControlInfo& company) { company.ARCashAccount = 10300; });
        FollowCashAccount(former);
    }));
}

TEST_F(ARProcessTest, APaymentOfNothingTakesOffTheOneThatWaits) {
    Enter();
    // Zero takes off a payment that waits; where none waits, it is refused as a missing amount.
    const auto takeOff = [this] {
        Entry.OpenPayment();
        Entry.Receipt.Amount = Money();
        return Entry.TakePayment(Wrong);
    };
    EXPECT_TRUE(takeOff()); // before it was ever saved
    User.Expect(QStringLiteral("Please enter payment amount."));
    EXPECT_FALSE(takeOff());
    Pay(200_usd);
    ASSERT_TRUE(Entry.Save(Wrong));
    ASSERT_TRUE(Reopen());
    // This takes the payment off in memory. The stored receipt goes with Save, so an invoice left
    // unsaved keeps it.
    EXPECT_TRUE(takeOff());
    EXPECT_EQ(Entry.Invoice.Balance(), 855_usd);
    EXPECT_EQ(clsARReceipt().RecordCount(), 1) << "until the invoice is saved";
    ASSERT_TRUE(Entry.Save(Wrong));
    EXPECT_EQ(clsARReceipt().RecordCount() + clsARPayment().RecordCount(), 0);

    ASSERT_TRUE(Reopen());
    Pay(300_usd);
    ASSERT_TRUE(Entry.Save(Wrong));
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.MoveFirst());
    receipt.Cleared = true;
    ASSERT_TRUE(receipt.Save());
    ASSERT_TRUE(Reopen());
    User.Expect(QStringLiteral("The bank has cleared receipt"));
    EXPECT_FALSE(takeOff());
    EXPECT_EQ(Entry.Invoice.Balance(), 555_usd);
}

TEST_F(ARProcessTest, ACustomerDeletedWhileTheInvoiceIsEnteredGetsNone) {
    Enter();
    // Save has to look for the customer again, or an invoice would be stored for one who is gone.
    ASSERT_TRUE(clsARCustomer().Delete("12"));
    User.Expect(QStringLiteral("another user has deleted customer 12"));
    EXPECT_FALSE(Entry.Save(Wrong));
    EXPECT_EQ(clsARInvoice().RecordCount(), 0);
}

TEST_F(ARProcessTest, AnEntryIsCheckedAndItsLinesAndAccountsAreKept) {
    Enter();
    Entry.Receipt.Amount = Money(855.01);
    User.Expect(QStringLiteral("cannot exceed invoice net amount ($855.00)"));
    EXPECT_FALSE(Entry.TakePayment(Wrong));
    Entry.Invoice.DueDate = QDate();
    User.Expect(QStringLiteral("valid due date"));
    EXPECT_FALSE(Entry.Save(Wrong));
    EXPECT_EQ(Wrong, &Entry.Invoice.DueDate);
    Entry.Invoice.DueDate = QDate(2010, 4, 15);
    Entry.Invoice.CashAccount = 5;
    User.Expect(QStringLiteral("5 is not a valid GL Posting account"));
    EXPECT_FALSE(Entry.Save(Wrong));
    EXPECT_EQ(Wrong, &Entry.Invoice.CashAccount);
    Entry.Invoice.CashAccount = Cash;
    clsARLine& line = Entry.Invoice.Lines.Add();
    line.Quantity = 3;
    // The price is rounded to 33.34 before it is multiplied, so three make 100.02 and not 100.01.
    line.Per = 33.335_usd;
    ASSERT_TRUE(Entry.Save(Wrong));

    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    EXPECT_EQ(customer.LastInvoiceNumber(), QStringLiteral("1001"));
    EXPECT_EQ(ControlInfo().ARLastInvoiceNumber(), QStringLiteral("1001"));
    EXPECT_TRUE(customer.UnappliedReceipts());
    ASSERT_TRUE(Reopen());
    EXPECT_EQ(Entry.Invoice.LinesTotal(), 100.02_usd);
    Entry.Invoice.Source = "TM";
    User.Expect(QStringLiteral("Time & Materials Billing, where its bill has been removed"));
    EXPECT_FALSE(Entry.Save(Wrong));
}

TEST_F(ARProcessTest, WhatTheBankHasClearedKeepsAmountAndAccount) {
    Enter();
    ASSERT_TRUE(Entry.Save(Wrong));
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", 1));
    receipt.Cleared = true;
    ASSERT_TRUE(receipt.Save());
    // Reopening first drops the change refused before, so that one change at a time is tried.
    const auto refuse = [&](const std::function<void()>& change) {
        ASSERT_TRUE(Reopen());
        change();
        User.Expect("The bank has cleared receipt 1");
        EXPECT_FALSE(Entry.Save(Wrong));
    };
    // TakePayment accepts the new amount, and Save is what refuses it. A credit memo would turn
    // the receipt's sign, and another cash account would move money the bank has cleared.
    refuse([&] { Pay(100_usd); });
    refuse([&] { Entry.Invoice.InvType = clsARInvoice::CreditMemos; });
    refuse([&] { Entry.Invoice.CashAccount = Income; });
    ASSERT_TRUE(Reopen());
    User.Expect("Delete this transaction?", AnswerYes);
    User.Expect("The bank has cleared receipt 1");
    EXPECT_FALSE(Entry.Delete());
    ASSERT_TRUE(Reopen());
    Entry.Invoice.Summary = "Cabinets";
    ASSERT_TRUE(Entry.Save(Wrong));
    Run();
    refuse([&] { Entry.Invoice.CashAccount = Income; });
}

TEST_F(ARProcessTest, AProposedNumberIsTakenAnewWhenTheInvoiceIsSaved) {
    ControlInfo().ARAutonumber = 1;
    ControlInfo().ARLastInvoiceNumber = "2028";
    ControlInfo().Save();
    AddCustomer("14");
    InvoiceEntry other;
    // Both entries are offered 2029. The one saved first keeps it, and the other gets 2030
    // although its customer is another, so the numbers run across customers.
    for (InvoiceEntry* entry : {&Entry, &other}) {
        ASSERT_TRUE(entry->Open(entry == &Entry ? QStringLiteral("12") : QStringLiteral("14"),
                                QStringLiteral("2029"), true));
        entry->Invoice.Amount = 100_usd;
        entry->Invoice.DueDate = QDate(2010, 4, 15);
    }
    EXPECT_TRUE(Entry.Save(Wrong));
    User.Expect("The invoice was saved as number 2030, since", AnswerOK, [] { ExpectFree("J84K2N48", "1"); });
    EXPECT_TRUE(other.Save(Wrong));
    EXPECT_TRUE(clsARInvoice().Read("=", "14", "2030", clsARInvoice::PendingCopy));
    EXPECT_EQ(ControlInfo().ARLastInvoiceNumber(), QStringLiteral("2030"));

    // A colleague bills the same customer.
    const QString customer = QStringLiteral("12"), number = QStringLiteral("2031");
    const auto openForBob = [&](const QString& invoice) {
        return MultiUser().LockMe(QStringLiteral("M02S1F01"), FormatKey(customer, 6),
                                  NormalizeInvoiceCode(invoice), {}, QStringLiteral("BOB"));
    };
    ASSERT_TRUE(openForBob(number));
    // The true marks a proposed number, so Open succeeds although BOB holds 2031. Without it, the
    // Open at the end of the test is refused.
    ASSERT_TRUE(Entry.Open(customer, number, true));
    EXPECT_TRUE(openForBob(QStringLiteral("2032"))) << "which he may have saved, and corrects, or has typed";
    EXPECT_FALSE(MultiUser().LockMe(QStringLiteral("M02S2F01"), {}, {}, nullptr, QStringLiteral("BOB")))
        << "nobody processes invoices meanwhile";
    Entry.Invoice.Amount = 100_usd;
    Entry.Invoice.DueDate = QDate(2010, 4, 15);
    clsARInvoice theirs;
    Begin(theirs, "2031");
    theirs.SaveWhole();
    // By now 2031 is stored and BOB holds 2032, so 2033 is the next one free. His 1,000.00 and the
    // 100.00 entered here must both be found.
    User.Expect("The invoice was saved as number 2033, since");
    EXPECT_TRUE(Entry.Save(Wrong));
    ASSERT_TRUE(theirs.Read("=", "12", "2031", clsARInvoice::PendingCopy));
    EXPECT_EQ(theirs.Amount(), 1000_usd);
    ASSERT_TRUE(theirs.Read("=", "12", "2033", clsARInvoice::PendingCopy));
    EXPECT_EQ(theirs.Amount(), 100_usd);
    User.Expect("You could not edit Customer 12 Invoice 2031.");
    EXPECT_FALSE(Entry.Open(customer, number)) << "which he may have open";
}

TEST_F(ARProcessTest, AProposedNumberStaysWhileAColleagueTypesThoseOfAnotherSeries) {
    ControlInfo().ARAutonumber = 1;
    ControlInfo().ARLastInvoiceNumber = "2028";
    ControlInfo().Save();
    InvoiceEntry theirs;
    for (const auto& [proposed, typed, last] :
         {std::tuple("2029", "875", "2029"), {"2030", "5001", "5001"}}) { // an old invoice, and a new series
        for (InvoiceEntry* entry : {&Entry, &theirs}) {
            ASSERT_TRUE(entry->Open(QStringLiteral("12"),
                                    QString::fromLatin1(entry == &Entry ? proposed : typed),
                                    entry == &Entry));
            entry->Invoice.Amount = 100_usd;
            entry->Invoice.DueDate = QDate(2010, 4, 15);
        }
        // The colleague saves first. His 875 must not pull the last number back, and his 5001
        // moves it ahead, where the later save of 2030 leaves it.
        ASSERT_TRUE(theirs.Save(Wrong) && Entry.Save(Wrong));
        EXPECT_TRUE(clsARInvoice().Read("=", "12", proposed, clsARInvoice::PendingCopy));
        EXPECT_EQ(ControlInfo().ARLastInvoiceNumber(), QLatin1String(last));
    }
}

TEST_F(ARProcessTest, SalesCountForTheYearOfTheInvoice) {
    // Dated 2009, 2010 and 2008, the three invoices of 1,000.00 count for last year, for this year
    // and for neither.
    clsARInvoice invoice;
    Begin(invoice);
    invoice.InvoiceDate = QDate(2009, 12, 28);
    ASSERT_TRUE(invoice.Save());
    Begin(invoice, "1002");
    ASSERT_TRUE(invoice.Save());
    Begin(invoice, "1003");
    invoice.InvoiceDate = QDate(2008, 12, 28);
    ASSERT_TRUE(invoice.Save());
    Run();
    clsARCustomer customer;
    const auto sales = [&] {
        EXPECT_TRUE(customer.Read("=", "12"));
        return QList{customer.PurchasesLastYear(), customer.PurchasesThisYear()};
    };
    EXPECT_EQ(sales(), (QList{1000_usd, 1000_usd}));
    customer.CountSales(); // as for a customer who is added again
    ASSERT_TRUE(customer.Save());
    EXPECT_EQ(sales(), (QList{1000_usd, 1000_usd}));
    // The year's end moves even a negative total to last year, in place of the 1,000.00 there, and
    // starts the new year with zero.
    customer.PurchasesThisYear = Money(-50);
    ASSERT_TRUE(customer.Save());
    EXPECT_TRUE(ProcessCustomerYearEnd(CustomerYearEnd::RollOver));
    EXPECT_EQ(sales(), (QList{Money(-50), 0_usd}));
}
