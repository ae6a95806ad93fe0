/*
 * Drives bank reconciliation end to end against a real company database: records are written, a
 * BankReconciliation is built from a bank account, Gather collects the open items, marks are set
 * on them, and Save stores the marks, posts the charges and moves the account on to its next
 * period. The fixture supplies one bank account and small helpers that store checks, receipts and
 * archived postings. Order matters in the tests: records must be on file before Gather, marks
 * refer to positions in the gathered lists, and Save compares the records with what was gathered.
 * Expected refusals are announced through User.Expect just before the call that causes them.
 */
#include "bank/BankReconciliation.h"
#include "Reports.h"
#include "TwoUsers.h"
#include "ap/APCheckChanges.h"
#include "ap/APPosting.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPVendor.h"
#include "ar/ARReceipts.h"
#include "ar/Receivables.h"
#include "gl/GLArchive.h"
#include "gl/GLProcess.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include <QThread>
#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Open in March 2010; the statement is that of February.
class BankReconciliationTest : public Receivables<CompanyTest> {
protected:
    enum { Charges = 51500, InterestIncome = 30900 };
    // Shorter names for the list numbers that List, Toggle and SetMark take. Only Checks is tied
    // to the class; the other two count on from it, so the class must keep checks, deposits and
    // journal in this order.
    enum { Checks = BankReconciliation::Checks, Deposits, Journal };
    BankReconciliationTest() {
        AddAccount(Charges, "D", {});
        AddAccount(InterestIncome, "C", {});
        Bank.AddNew();
        Bank.Name = "Main";
        Bank.Number = "77-1";
        Bank.CashAccount = Cash;
        Bank.ServiceChargeAccount = Charges;
        Bank.InterestAccount = InterestIncome;
        // These two marks decide which account receives checks and receipts that name no bank
        // account of their own. With both set, the fixture's account takes such payables and
        // payroll items.
        Bank.AP = Bank.PR = true;
        Bank.StatementStartDate = QDate(2010, 2, 1);
        Bank.StatementEndDate = QDate(2010, 2, 28);
        Bank.OpeningBalance = 5000_usd;
        Bank.ClosingBalance = 4624_usd;
        Bank.ServiceCharge = 12.50_usd;
        Bank.Interest = 3.20_usd;
        // EXPECT and not ASSERT, because GoogleTest's ASSERT macros return from the function
        // without a value, which a constructor does not allow.
        EXPECT_TRUE(Bank.Save());
    }
    // Stores an AP check dated within the February statement. A failed ASSERT leaves only this
    // helper, so the calling test would go on without the check.
    static void Check(int number, Money amount, bool cleared = false, const char* vendor = "ACE") {
        clsAPCheck check;
        check.AddNew();
        check.Check = number;
        check.Vendor = vendor;
        check.CheckDate = QDate(2010, 2, 10);
        check.Amount = amount;
        check.Cleared = cleared;
        ASSERT_TRUE(check.Save());
    }
    // Returns the number that the new receipt was given, which tests need for PayWith and for
    // comparing keys. Having a return value, it can't use ASSERT.
    static int Receipt(Money amount) {
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = "12";
        receipt.DepositDate = QDate(2010, 2, 11);
        receipt.Amount = amount;
        receipt.Applied = true;
        EXPECT_TRUE(receipt.Save());
        return receipt.Receipt();
    }
    // A journal posting to cash that a month's archive holds.
    static void Archive(const QDate& month, Money amount, int cleared = 0) {
        // Must outlive the posting below, whose table lies in this archive's schema instead of the
        // company's own. As locals are destroyed in reverse order, the posting goes first.
        const OpenMonthArchive archive(month);
        clsGLPosting posting;
        posting.Schema(archive.Schema());
        posting.AddNew();
        posting.Account = Cash;
        posting.Source = "GJ";
        posting.PostingDate = month;
        posting.Amount = amount;
        // 0 is an open posting, 1 one that the bank has cleared, and 2 one that is read back as
        // BankMark::Excluded.
        posting.Cleared = short(cleared);
        ASSERT_TRUE(posting.Save());
    }
    // Sums what is posted to one account. Amounts are positive on the account's own side: 12.50
    // for a charge and 3.20 for interest income are both positive, though one is a debit and the
    // other a credit. With no postings the sum is SQL's NULL, which the tests rely on to read as
    // zero.
    static Money Posted(int account) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)"),
                        {account})
            .ToMoney();
    }
    // Writes a list as one string so that its contents, order and marks are compared together. An
    // item is source, key, a blank, name and mark, where the mark is a blank for None, * for
    // Cleared and ? for Excluded: the unmarked check 101 to ACE becomes "AP101 ACE " with a
    // trailing blank. The mark's number is the index into " *?", so a new BankMark needs a
    // character here.
    static QString Shown(const BankReconciliation& statement, int list) {
        QStringList items;
        for (const BankItem& item : statement.List(list))
            items << QStringLiteral("%1%2 %3%4")
                         .arg(item.Source)
                         .arg(item.Key)
                         .arg(item.Name, QStringLiteral(" *?")[int(item.Mark)]);
        return items.join(u'|');
    }
    // Overwrites whatever mark an item has, Excluded too. Toggle would not do, since it moves an
    // item that is already cleared on to Excluded.
    static void Clear(BankReconciliation& statement, int list) {
        for (int item = 0; item < int(statement.List(list).size()); ++item)
            statement.SetMark(list, item, BankMark::Cleared);
    }
    // False also for a check that is not on file, so a test that expects false should have stored
    // the check first.
    static bool IsCleared(int check) {
        clsAPCheck stored;
        return stored.Read("=", check) && stored.Cleared();
    }

    clsBankAcct Bank;
};

} // namespace

TEST_F(BankReconciliationTest, TheItemsAreThoseOfTheAccount) {
    // Only 101 is to be listed at first: 102 has no amount, and 103 and -1 are already cleared.
    // The payroll check below shares the number 101, so number alone does not identify a check.
    Check(101, 400_usd);
    Check(102, 0_usd);
    Check(103, 30_usd, true);
    Check(-1, 70_usd, true); // of older books
    clsPRTimeCardHeader card;
    card.Employee = "7";
    card.Process = 5;
    card.Check = 101;
    card.RegularPay[ThisCard] = 90_usd;
    ASSERT_TRUE(card.Save());
    const int here = Receipt(10_usd), elsewhere = Receipt(20_usd);
    clsARInvoice invoice;
    // Splits the receipt of 20 over invoices of two cash accounts, 10 each, while the receipt of
    // 10 goes wholly to this bank's account. That is why the second deposit is listed with 10 and
    // not 20.
    for (int cash : {int(Cash), 10200}) {
        Begin(invoice, cash == Cash ? "1" : "2", clsARInvoice::ProcessedCopy);
        invoice.CashAccount = cash;
        ASSERT_TRUE(invoice.Save());
        PayWith(elsewhere, invoice, 10_usd);
        if (cash == Cash) PayWith(here, invoice, 10_usd);
    }
    // From the month six months before the statement's end to the open one
    for (int month = 7; month <= 9; ++month) Archive(QDate(2009, month, 1), Money::FromCents(month));
    // With its mark of 2 this posting is missing from Gather(false) and appears as Excluded in
    // Gather(true).
    Archive(QDate(2010, 3, 1), 1_usd, 2);
    Post("GJ", Cash, 5_usd);
    Post("AP", Cash, 6_usd);

    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    EXPECT_EQ(Shown(statement, Checks), u"AP101 ACE |PR101 7 "); // by code who is no longer on file
    ASSERT_EQ(statement.List(Deposits).size(), 2u);
    EXPECT_EQ(statement.List(Deposits)[0].Key, here);
    EXPECT_EQ(statement.List(Deposits)[1].Key, elsewhere);
    EXPECT_EQ(statement.List(Deposits)[1].Amount, 10_usd); // its part
    // August and September are listed, but not July, which lies before the six months. Of the two
    // postings to cash in the company's books, the one from AP stays out. The two charges come
    // from the bank account itself and start out cleared.
    EXPECT_EQ(Shown(statement, Journal), u"1  |1  |20100915 011  |Reconcile-1 Bank acct 77-1 service "
                                         "charge*|Reconcile-2 Bank acct 77-1 interest*");
    // Marks belong to their item: two archives have a posting 1
    statement.Toggle(Journal, 1);
    // 3.20 of interest plus September's 9 cents. Had the mark gone to August's posting, which is
    // also number 1, the sum would be 3.28.
    EXPECT_EQ(statement.Totals().Debits, 3.29_usd);
    // A journal item goes from None to Cleared with the first toggle and to Excluded with the
    // second.
    statement.Toggle(Journal, 1);
    EXPECT_EQ(statement.List(Journal)[1].Mark, BankMark::Excluded);
    // Gather(true) adds the items that are already cleared or excluded, in order of check number
    // across both sources. The second round shows that gathering again neither doubles items nor
    // loses marks not yet saved.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(statement.Gather(true));
        EXPECT_EQ(Shown(statement, Checks), u"AP-1 ACE*|AP101 ACE |PR101 7 |AP103 ACE*");
    }
    EXPECT_EQ(Shown(statement, Journal).left(24), u"1  |1  |1 ?|1 ?|20100915"); // July too
    EXPECT_TRUE(statement.List(Journal)[0].IsOlder && !statement.List(Journal)[1].IsOlder);
    // September's posting is now Excluded and no longer counts, which leaves the interest.
    EXPECT_EQ(statement.Totals().Debits, 3.20_usd);
    // The archives searched reach back to the statement's own start when that is earlier than six
    // months before its end, so July is listed without asking for older items.
    Bank.StatementStartDate = QDate(2009, 7, 15); // one statement over eight months
    ASSERT_TRUE(Bank.Save());
    BankReconciliation longer(Bank);
    ASSERT_TRUE(longer.Gather(false));
    EXPECT_EQ(Shown(longer, Journal).left(15), u"1  |1  |1  |201");

    clsBankAcct other; // whose check 101 then is
    other.AddNew();
    other.Name = "Payables";
    other.CashAccount = Cash;
    other.AP = true;
    ASSERT_TRUE(other.Save());
    // Both accounts now share one cash account, but only the other has the AP mark. It takes the
    // AP checks and the deposits too, and only the payroll check remains here.
    Bank.AP = false;
    ASSERT_TRUE(Bank.Save());
    BankReconciliation payroll(Bank);
    ASSERT_TRUE(payroll.Gather(false));
    EXPECT_EQ(Shown(payroll, Checks), u"PR101 7 ");
    EXPECT_TRUE(payroll.List(Deposits).empty());
}

TEST_F(BankReconciliationTest, ChecksAndReceiptsAreListedWithTheirBank) {
    int process = 5;
    // Stores a payroll run and one check belonging to it, joined by the process number, which is
    // raised for each call so that no two runs share one. A run counts as confirmed once it has a
    // starting check.
    const auto pay = [&](int number, int account, bool isConfirmed, bool isPosted) {
        clsPRHistory run;
        run.AddNew();
        run.Process = ++process;
        run.StartingCheck = isConfirmed ? number : 0;
        run.PayrollCashAccount = account;
        ASSERT_TRUE(run.Save());
        clsPRTimeCardHeader card;
        card.Employee = "7";
        card.Process = process;
        card.Check = number;
        card.Posted = isPosted;
        card.RegularPay[ThisCard] = 90_usd;
        ASSERT_TRUE(card.Save());
    };
    // Checks with this bank's account, another bank's, none at all (0) and one that belongs to no
    // bank in the cases below (10300).
    for (const auto& [number, account] : {std::pair{101, int(Cash)}, {102, 10200}, {103, 0}, {104, 10300}}) {
        Check(number, 400_usd);
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", number));
        check.CashAccount = account;
        ASSERT_TRUE(check.Save());
    }
    pay(201, Cash, true, true);
    pay(202, 10200, true, true);
    pay(203, Cash, true, false); // recorded in payroll only
    pay(204, Cash, false, false);

    clsARInvoice invoice;
    for (int account : {int(Cash), 10200}) { // receipts 1 and 2; the third one pays nothing yet
        Begin(invoice, account == Cash ? "1" : "2", clsARInvoice::ProcessedCopy);
        invoice.CashAccount = account;
        ASSERT_TRUE(invoice.Save());
        PayWith(Receipt(10_usd), invoice, 10_usd);
    }
    ASSERT_EQ(Receipt(10_usd), 3);
    // Without ProcessedCopy the invoice is still unprocessed; its cash account decides all the
    // same where receipt 4 is listed.
    Begin(invoice, "3"); // which will bring the fourth one to its account
    invoice.CashAccount = 10200;
    ASSERT_TRUE(invoice.Save());
    ASSERT_EQ(Pay(invoice, 10_usd), 4);

    // Cash account and marks of three bank accounts, and what each lists
    struct Case {
        struct {
            int Cash;
            bool AP, PR;
            const char* Items;
        } Banks[3];
    };
    // Items that name a listed bank's account go there. Checks 103 and 104 name none, so they go
    // to the banks marked AP, or to all three banks if no bank is marked. Receipt 3, which pays
    // nothing, also follows the AP mark but is listed nowhere without one. Check 203 appears in no
    // case, being confirmed but not posted, while the unconfirmed 204 is listed.
    const Case cases[] = {
        {{{Cash, true, true, "101 103 104 201 204 1 3"},
          {10200, true, true, "102 103 104 202 2 3 4"},
          {1, false, false, ""}}},
        {{{Cash, true, false, "101 103 104 1 3"},
          {Cash, false, true, "201 204"},
          {10200, false, false, "102 202 2 4"}}},
        {{{Cash, false, false, "101 103 104 201 204 1"},
          {10200, false, false, "102 103 104 202 2 4"},
          {1, false, false, "103 104"}}},
    };
    // The fixture's account carries both marks and would take a share of the items, so it must go
    // before the cases set up their own banks.
    Bank.Delete();
    for (const Case& each : cases) {
        clsBankAcct accounts[3];
        for (int i = 0; i < 3; ++i) {
            accounts[i].AddNew();
            accounts[i].Name = QString::number(i);
            accounts[i].CashAccount = each.Banks[i].Cash;
            accounts[i].AP = each.Banks[i].AP;
            accounts[i].PR = each.Banks[i].PR;
            accounts[i].StatementEndDate = QDate(2010, 2, 28);
            ASSERT_TRUE(accounts[i].Save());
        }
        for (int i = 0; i < 3; ++i) {
            BankReconciliation statement(accounts[i]);
            ASSERT_TRUE(statement.Gather(false));
            QStringList listed;
            for (int list : {Checks, Deposits})
                for (const BankItem& item : statement.List(list)) listed << QString::number(item.Key);
            // The keys are check numbers followed by receipt numbers. On failure the index of the
            // case and that of the bank are shown.
            EXPECT_EQ(listed.join(u' '), QLatin1String(each.Banks[i].Items)) << &each - cases << i;
        }
        for (clsBankAcct& account : accounts) account.Delete();
    }
}

TEST_F(BankReconciliationTest, AMissingMonthThatWasProcessedIsNamedOnce) {
    Check(101, 400_usd);
    // With this off, the earliest month that may take postings is one that has been processed, so
    // its archive is expected to exist.
    ControlInfo().MayChangeGLOpenMonth = false;
    ASSERT_TRUE(ControlInfo().Save());
    BankReconciliation statement(Bank);
    User.Expect(QStringLiteral("The archive of ") + MonthText(ControlInfo().EarliestGLPostingDate()) +
                QStringLiteral(" is missing"));
    // A missing archive is reported but does not stop the gathering: both calls succeed, the check
    // is listed, and the message is expected for the first call only.
    ASSERT_TRUE(statement.Gather(false) && statement.Gather(true));
    EXPECT_EQ(statement.List(Checks).size(), 1);
}

TEST_F(BankReconciliationTest, AStatementOfAClosedMonthIsStoredPostedAndRolledForward) {
    ControlInfo().CompanyDate = QDate(2010, 4, 12); // the office is at work in April, with March still open
    ControlInfo().Save();
    Check(101, 400_usd);
    Check(102, 250_usd);
    Check(103, 99_usd);
    Receipt(283.30_usd);
    Archive(QDate(2010, 2, 1), 7_usd);
    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    // The charges are marked cleared by Gather itself, which does not count as a change by the
    // user.
    EXPECT_FALSE(statement.HasChanges());
    statement.Toggle(Checks, 0);
    statement.Toggle(Checks, 1);
    Clear(statement, Deposits);
    // 5000 opening, less checks of 400 and 250 and the charge of 12.50, plus the deposit of 283.30
    // and interest of 3.20, makes 4624. Proof is the difference from the closing balance.
    EXPECT_EQ(statement.Cleared(), 4624_usd);
    EXPECT_TRUE(statement.Proof().IsZero());
    statement.Toggle(Journal, 0);
    statement.Toggle(Journal, 0); // does not pass through the bank
    // A new entry starts without a mark, so it is posted but changes neither the cleared balance
    // nor the proof. It is dated in March because February is closed.
    statement.AddEntry(QDate(2010, 3, 2), Income, -40_usd, "Returned item", "12");
    ASSERT_TRUE(statement.Save());
    {
        ReportTray tray;
        statement.Print();
        ASSERT_EQ(tray.Printed.size(), 1);
        // Checks of 650.00; deposit and interest together 286.50; checks and charge together
        // 662.50; then the cleared balance.
        for (const char* text : {"(650.00)", "286.50", "662.50", "4,624.00", "77-1 service charge"})
            EXPECT_TRUE(tray.Printed[0].contains(QLatin1String(text))) << text << qPrintable(tray.Printed[0]);
    }
    EXPECT_TRUE(IsCleared(101) && IsCleared(102) && !IsCleared(103));
    // -12.50 charge, +3.20 interest and -40 for the returned item. The uncleared entry is posted
    // as well.
    EXPECT_EQ(Posted(Cash), -49.30_usd);
    EXPECT_EQ(Posted(Charges), 12.50_usd);
    EXPECT_EQ(Posted(InterestIncome), 3.20_usd);
    EXPECT_EQ(Posted(Income), -40_usd);
    // The closed month takes no postings; the balances get them all
    ASSERT_TRUE(ProcessGLPostings(0, 0, 0, CountGLPostings().GJ));
    EXPECT_EQ(Balance(Charges), 12.50_usd);
    EXPECT_TRUE(OutOfBalance().IsZero());

    clsBankAcct next;
    ASSERT_TRUE(next.Read("=", "Main"));
    // Save has moved the account on: the new period starts the day after the old end, the cleared
    // balance is the new opening, and end date and closing balance wait for the next statement.
    EXPECT_EQ(next.StatementStartDate(), QDate(2010, 3, 1));
    EXPECT_FALSE(next.StatementEndDate().isValid());
    EXPECT_EQ(next.OpeningBalance(), 4624_usd);
    EXPECT_TRUE(next.ClosingBalance().IsZero());
    next.StatementEndDate = QDate(2010, 3, 31);
    // The charges are not emptied by Save. Left in place, they would appear as two more journal
    // items in March.
    next.ServiceCharge = next.Interest = Money();
    ASSERT_TRUE(next.Save());
    BankReconciliation march(next);
    ASSERT_TRUE(march.Gather(false));
    EXPECT_EQ(Shown(march, Checks), u"AP103 ACE ");
    EXPECT_TRUE(march.List(Deposits).empty());
    ASSERT_EQ(march.List(Journal).size(), 1u); // the entry that the bank had not shown
    EXPECT_EQ(march.List(Journal)[0].Amount, -40_usd);
}

TEST_F(BankReconciliationTest, AReportThatIsNotPrintedIsShownOnce) {
    // A printer that never prints. Without a printer it shows the report itself, as Print does
    // here, so the caller must not show it again; with one it only returns false, and the caller
    // has to show the report. Either way one preview is due.
    struct Refusing : ReportTray {
        explicit Refusing(bool hasPrinter) : Has(hasPrinter) {}
        bool HasPrinter() const override { return Has; }
        bool Print(const std::shared_ptr<const ReportPages>& report, bool) override {
            if (!Has) Preview(report);
            return false;
        }
        const bool Has;
    };
    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    for (bool hasPrinter : {true, false}) {
        Refusing printer(hasPrinter);
        statement.Print();
        EXPECT_EQ(printer.Shown.size(), 1) << hasPrinter;
    }
}

TEST_F(BankReconciliationTest, AStatementIsPrintedWhileColleaguesWork) {
    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    BusyColleague bob;
    // The first script keeps a read transaction open, the second holds SQLite's write lock.
    // Printing has to get through in both situations without an error.
    for (const char* work : {R"(BEGIN; SELECT * FROM "Control Information")", "BEGIN IMMEDIATE"}) {
        const ReportTray printer;
        bob.Books.ExecuteScript(QString::fromLatin1(work));
        EXPECT_TRUE(SayErrors([&] { statement.Print(); }));
        EXPECT_EQ(printer.Printed.size(), 1) << work;
        bob.Ends();
    }
}

TEST_F(BankReconciliationTest, OnlyChargesThatTheBankTookArePosted) {
    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    // A charge starts out cleared, so a single toggle excludes it. The interest gets no mark at
    // all, and neither state may lead to a posting.
    statement.Toggle(Journal, 0); // the charge doesn't pass through the bank
    statement.SetMark(Journal, 1, BankMark::None);
    Bank.ClosingBalance = 5000_usd;
    ASSERT_TRUE(Bank.Save());
    statement.Correct(Bank); // which brings no mark back
    // With nothing cleared, the opening 5000 equals the corrected closing balance.
    EXPECT_TRUE(statement.Proof().IsZero());
    statement.AddEntry(QDate(2010, 3, 2), Income, 40_usd, "Not on the statement", "12");
    ASSERT_TRUE(statement.Save());
    // Only the added entry reaches cash. It is posted without a mark, whereas a charge or interest
    // needs the Cleared mark to be posted.
    EXPECT_EQ(Posted(Charges) + Posted(InterestIncome), 0_usd);
    EXPECT_EQ(Posted(Cash), 40_usd);
}

TEST_F(BankReconciliationTest, InvoicesChargedToCashAreListedFromTheFirstStatementThatKnowsThem) {
    const auto post = [&](const QDate& date, const QString& description) {
        Post("AP", Cash, 100_usd, date, description);
    };
    // Five of these seven texts name an invoice, in today's wording or an older one, and are
    // listed. The check and the consolidated posting are not.
    post({2010, 1, 31}, InvoicePostingText("ACE", "1"));
    post({2010, 2, 1}, InvoicePostingText("ACE", "2"));
    post({2010, 2, 2}, QuickInvoicePostingText("ACE", "3"));
    post({2010, 2, 2}, "Process Vendor ACE, Invoice 4"); // as the books have them, whatever is written today
    post({2010, 2, 2}, "Vendor ACE New Invoice 5, Quick Checks");
    post({2010, 2, 3}, "Vendor ACE, Check 1001, Quick Checks");
    post({2010, 2, 4}, "AP Process consolidated posting");
    // Without a date all five invoices are listed. From February 1 the one of January 31 drops
    // out, while that of February 1 itself stays.
    for (const auto& [from, listed] : {std::pair{QDate(), 5}, {QDate(2010, 2, 1), 4}}) {
        Bank.InvoicesFrom = from;
        ASSERT_TRUE(Bank.Save());
        BankReconciliation statement(Bank);
        ASSERT_TRUE(statement.Gather(false));
        EXPECT_EQ(int(statement.List(Journal).size()), listed + 2); // and the charges
    }
}

TEST_F(BankReconciliationTest, AReceiptIntoTwoAccountsIsClearedInEach) {
    const int number = Receipt(30_usd);
    clsARInvoice invoice;
    for (int cash : {int(Cash), 10200}) {
        Begin(invoice, cash == Cash ? "1" : "2", clsARInvoice::ProcessedCopy);
        invoice.CashAccount = cash;
        ASSERT_TRUE(invoice.Save());
        PayWith(number, invoice, cash == Cash ? 10_usd : 20_usd);
    }
    // Three digits: the receipt as a whole, its part in Cash and its part in 10200. The receipt is
    // read anew each time to see what Save has stored.
    const auto cleared = [&] {
        clsARReceipt receipt;
        EXPECT_TRUE(receipt.Read("=", number));
        return QStringLiteral("%1%2%3")
            .arg(receipt.Cleared())
            .arg(receipt.IsCleared(Cash))
            .arg(receipt.IsCleared(10200));
    };
    // "010" after the first bank: its part is cleared but the receipt is not. Once the second bank
    // has cleared the other 20, the whole receipt is: "111".
    for (const auto& [cash, after] : {std::pair{int(Cash), "010"}, {10200, "111"}}) {
        // The previous round's Save moved the stored account on and emptied its end date, so it is
        // read again and given the February date back. Without charges, the deposit is the only
        // thing to clear.
        ASSERT_TRUE(Bank.Read("=", "Main"));
        Bank.CashAccount = cash;
        Bank.StatementEndDate = QDate(2010, 2, 28);
        Bank.ServiceCharge = Bank.Interest = Money();
        ASSERT_TRUE(Bank.Save());
        BankReconciliation statement(Bank);
        ASSERT_TRUE(statement.Gather(false));
        ASSERT_EQ(statement.List(Deposits).size(), 1u);
        Clear(statement, Deposits);
        ASSERT_TRUE(statement.Save());
        EXPECT_EQ(cleared(), QLatin1String(after));
    }
}

TEST_F(BankReconciliationTest, NothingIsSavedWhenAnythingOfItCannotBe) {
    Check(101, 400_usd);
    Check(102, 250_usd);
    Post("GJ", Cash, 5_usd, QDate(2010, 3, 3));
    // Gathers and marks everything, lets something go wrong, then expects Save to refuse for the
    // given reason. An unchanged check and an unchanged number of postings show that no part of
    // the statement was stored. The closing Gather shows that the statement can still be used.
    const auto refused = [&](const char* reason, const std::function<void(BankReconciliation&)>& meanwhile) {
        BankReconciliation statement(Bank);
        ASSERT_TRUE(statement.Gather(false));
        for (int list : {Checks, Deposits, Journal}) Clear(statement, list);
        const int postings = clsGLPosting().RecordCount();
        meanwhile(statement);
        User.Expect(QString::fromLatin1(reason));
        EXPECT_FALSE(statement.Save());
        EXPECT_FALSE(IsCleared(101));
        EXPECT_EQ(clsGLPosting().RecordCount(), postings);
        EXPECT_TRUE(statement.Gather(false));
    };
    refused("99999 is not a valid account", [](BankReconciliation& statement) {
        statement.AddEntry(QDate(2010, 3, 2), 99999, 1_usd, "Fee", "");
    });
    refused("That month has been closed.", [](BankReconciliation& statement) {
        statement.AddEntry(QDate(2010, 2, 27), Income, 1_usd, "Fee", "");
    });
    // The check changes between Gather and Save, so the mark would apply to an amount the user
    // never saw. It stays at zero from here on and is no longer listed.
    refused("Check 102", [](BankReconciliation&) {
        clsAPCheck check;
        check.Read("=", 102);
        check.Amount = Money();
        check.Save();
    });
    // The opening balance is changed and put back, but the interest ends at 3 instead of 3.20.
    // That remains on file, which is why the account is read again afterwards.
    refused("Another user has", [&](BankReconciliation&) {
        clsBankAcct other;
        other.Read("=", "Main");
        other.OpeningBalance = 1_usd;
        other.Save();
        other.OpeningBalance = 5000_usd;
        other.Interest = 3_usd;
        other.Save();
    });
    ASSERT_TRUE(Bank.Read("=", "Main"));

    // A posting is processed meanwhile: gathered again, its mark is gone, and the others stay.
    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    Clear(statement, Checks);
    statement.Toggle(Journal, 0);
    ASSERT_TRUE(ProcessGLPostings(0, 0, 0, 1));
    User.Expect("has been changed or cleared");
    EXPECT_FALSE(statement.Save());
    ASSERT_TRUE(statement.Gather(false));
    EXPECT_EQ(statement.List(Journal)[0].Mark, BankMark::None);
    // Check 101 and the charge, 400 + 12.50. Check 102 has had no amount since the earlier
    // refusal.
    EXPECT_EQ(statement.Totals().Credits, 412.50_usd);
    // The interest only; the journal posting of 5 lost its mark.
    EXPECT_EQ(statement.Totals().Debits, 3_usd);
    // Save does not insist on a zero proof: 5000 - 412.50 + 3 is 4590.50 here, against a closing
    // balance of 4624.
    EXPECT_TRUE(statement.Save());
    User.Expect("Another user has");
    // The first Save moved the account on, so it no longer matches what this statement started
    // from. The refusal keeps the charge from being posted twice.
    EXPECT_FALSE(statement.Save()); // as a second user would
    EXPECT_EQ(Posted(Charges), 12.50_usd);
}

TEST_F(BankReconciliationTest, AStatementThatAColleagueFinishesAsItBeginsIsNotSaved) {
    clsBankAcct theirs;
    ASSERT_TRUE(theirs.Read("=", "Main"));
    theirs.StatementStartDate = QDate(2010, 3, 1);
    theirs.StatementEndDate = QDate();
    ASSERT_TRUE(theirs.Save());
    BankReconciliation statement(Bank);
    // Gathering from an outdated account still works. Only Save compares it with the one on file.
    ASSERT_TRUE(statement.Gather(false));
    User.Expect("Another user has reconciled or changed the bank account \"Main\".");
    EXPECT_FALSE(statement.Save());
}

TEST_F(BankReconciliationTest, MarksInMoreArchivesThanCanBeAttachedSurviveAFailure) {
    ControlInfo().CurrentlyOpenYear = 2011; // the archives go on to March
    ControlInfo().Save();
    // Thirteen months, August 2009 to August 2010, where SQLite attaches ten databases by default.
    // Their marks can't all be written through one set of attached files.
    for (QDate month(2009, 8, 1); month < QDate(2010, 9, 1); month = month.addMonths(1))
        Archive(month, 1_usd);
    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    Clear(statement, Journal);
    Check(101, 5_usd);
    // Makes the update of the bank account fail, so that Save breaks off at a point where archives
    // are involved too.
    CompanyDatabase().Execute(QStringLiteral(R"(CREATE TRIGGER Forbidden BEFORE UPDATE ON "Bank account" )"
                                             R"(BEGIN SELECT RAISE(ABORT, 'Disk fault'); END)"));
    User.Expect("Disk fault");
    EXPECT_FALSE(statement.Save());
    ASSERT_TRUE(statement.Gather(false));
    // Thirteen postings of 1 plus interest of 3.20: no mark was lost by the failure.
    EXPECT_EQ(statement.Totals().Debits, 16.20_usd);
    // What has been stored already can still be changed.
    statement.SetMark(Journal, 1, BankMark::None);
    statement.SetMark(Journal, 2, BankMark::Excluded);
    CompanyDatabase().Execute(QStringLiteral("DROP TRIGGER Forbidden"));
    ASSERT_TRUE(statement.Save());
    ASSERT_TRUE(Bank.Read("=", "Main"));
    Bank.StatementEndDate = QDate(2010, 3, 31);
    ASSERT_TRUE(Bank.Save());
    BankReconciliation next(Bank);
    ASSERT_TRUE(next.Gather(false));
    // September's posting and the two charges, which the account still carries.
    ASSERT_EQ(next.List(Journal).size(), 3u); // with the new statement's charges
    EXPECT_EQ(next.List(Journal)[0].Month, QDate(2009, 9, 1));
}

TEST_F(BankReconciliationTest, ADamagedArchiveIsNamed) {
    Archive(QDate(2010, 2, 1), 7_usd);
    QFile file(GLArchiveFileName(QDate(2010, 2, 1), true));
    // Finds the page where the table of postings begins, so that the damage hits its contents
    // while the file's header and schema stay readable.
    const qint64 page = Database(file.fileName())
                            .QueryValue(QStringLiteral("SELECT rootpage FROM sqlite_schema WHERE name = 'GL "
                                                       "Postings'"))
                            .ToInt();
    // SQLite counts pages from 1, so page 5 would begin at byte 16384. The offset holds for pages
    // of 4096 bytes.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek((page - 1) * 4096));
    file.write(QByteArray(4096, 'x'));
    file.close();
    User.Expect("Feb10-1.mdb");
    // Unlike a missing archive, an unreadable one makes Gather fail, since its open postings would
    // be left out unnoticed.
    EXPECT_FALSE(BankReconciliation(Bank).Gather(false));
}

TEST_F(BankReconciliationTest, TheBooksExplainTheOpeningBalanceWhateverHasBeenProcessed) {
    clsGLAccount cash;
    ASSERT_TRUE(cash.Read("=", int(Cash), 0));
    cash.Balance(0) = 5000_usd;
    ASSERT_TRUE(cash.Save());
    // A receipt that was posted into the next month, a check whose posting waits, and a journal entry
    Receipt(60_usd);
    Post("AR", Cash, 60_usd, QDate(2010, 4, 1));
    Check(101, 400_usd);
    Post("AP", Cash, -400_usd, QDate(2010, 3, 2));
    Post("GJ", Cash, -50_usd, QDate(2010, 3, 2));
    BankReconciliation statement(Bank);
    ASSERT_TRUE(statement.Gather(false));
    // The books come to 5000 + 60 - 400 - 50 = 4610. Taking off the outstanding deposit of 60 and
    // adding back the check of 400 gives 4950, or 5000 if the journal entry of -50 is outstanding
    // as well. Both are accepted, but 4940 is neither.
    EXPECT_TRUE(statement.FromBooks().Explains(5000_usd));
    EXPECT_TRUE(statement.FromBooks().Explains(4950_usd));
    EXPECT_FALSE(statement.FromBooks().Explains(4940_usd));
    // Paid with the credit card, which is no bank account; or from this one under its former number
    Check(102, 300_usd);
    clsAPCheck card;
    ASSERT_TRUE(card.Read("=", 102));
    card.CashAccount = 20500;
    ASSERT_TRUE(card.Save() && statement.Gather(false));
    EXPECT_EQ(statement.List(Checks).size(), 2u);
    EXPECT_EQ(statement.FromBooks().Opening(), 5000_usd);
    // The check may or may not have been taken from this cash account, so 5300 is accepted
    // although Opening still gives 5000.
    EXPECT_TRUE(statement.FromBooks().Explains(5300_usd));
    Check(103, 70_usd);
    ASSERT_TRUE(card.Read("=", 103));
    card.CashAccount = 10150;
    ASSERT_TRUE(card.Save() && statement.Gather(false));
    // 5000 + 70: this check is added back without the 300 of the other one.
    EXPECT_TRUE(statement.FromBooks().Explains(5070_usd));
    // Outstanding for more than six months
    Archive(QDate(2009, 7, 1), -10_usd);
    // Already cleared, so its 99 must not enter the sum. July's -10 is still open and is added
    // back, giving 5010.
    Archive(QDate(2009, 6, 1), 99_usd, 1);
    BankReconciliation::BookBalance books = statement.FromBooks();
    // Adds the months before those that Gather(false) reads to this copy of the figures. The
    // statement's own figures stay as they were, as the last comparison shows.
    EXPECT_TRUE(statement.AddArchives(books));
    EXPECT_TRUE(books.Explains(5010_usd));
    EXPECT_EQ(books.JournalEntries, -10_usd + statement.FromBooks().JournalEntries);
}

TEST_F(BankReconciliationTest, AClearedCheckIsNotVoidedAndAClearedReceiptStaysOnFile) {
    Check(101, 400_usd, true);
    User.Expect("The bank has cleared it");
    EXPECT_FALSE(MayVoidCheck(101));
    Check(102, 400_usd);
    clsAPVendor vendor;
    vendor.AddNew();
    vendor.Vendor = "ACE";
    ASSERT_TRUE(vendor.Save());
    EXPECT_TRUE(MayVoidCheck(102));

    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", Receipt(10_usd)));
    receipt.Cleared = true;
    ASSERT_TRUE(receipt.Save());
    User.Expect("paid no invoice");
    EXPECT_TRUE(ARReceiptVoids().Process({receipt.Receipt()})); // a check that came back
    // The cleared receipt is kept and a second record is added for the void.
    EXPECT_EQ(receipt.RecordCount(), 2);
}

TEST_F(BankReconciliationTest, AProcessKilledAtAnyMomentHasStoredAllOrNothing) {
    Check(101, 400_usd);
    Archive(QDate(2010, 2, 1), 7_usd);
    const QString path = Folder.filePath(QStringLiteral("TW001.MDB"));
    const QString archive = GLArchiveFileName(QDate(2010, 2, 1), true),
                  fresh = archive + QStringLiteral(".new");
    // Keeps an unmarked copy of the archive, from which each round starts again.
    ASSERT_TRUE(QFile::copy(archive, fresh));
    for (int round = 0; round < 12; ++round) {
        // VACUUM INTO needs a target that does not exist yet. The journals must go too, because
        // SQLite would roll one left by a killed process back into the new copy.
        for (const QString& old : {path, path + "-journal", archive, archive + "-journal"})
            QFile::remove(old);
        ASSERT_TRUE(QFile::copy(fresh, archive));
        CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {path});
        int started[2];
        ASSERT_EQ(pipe(started), 0);
        const pid_t child = fork();
        if (child == 0) {
            // A SQLite connection must not be used across a fork, so the child opens its own, on
            // the round's copy.
            CompanyDatabase().Close();
            CompanyDatabase().Open(path);
            BankReconciliation statement(Bank);
            statement.Gather(false);
            for (int list : {Checks, Journal}) Clear(statement, list);
            // The byte tells the parent that gathering is done, so the delay before the kill is
            // measured from the start of Save.
            if (write(started[1], "1", 1) == 1) statement.Save();
            // Ends the child without destructors or exit handlers, which belong to the parent's
            // test run.
            _exit(0);
        }
        char first;
        ASSERT_EQ(read(started[0], &first, 1), 1);
        // From 0 to 99 milliseconds in steps of 9, so that the kill falls before, during or after
        // the writing.
        QThread::usleep(ulong(round * 9000));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        close(started[0]);
        close(started[1]);
        Database company(path), month(archive); // the company first: it knows whether both were committed
        const auto count = [](Database& database, const char* sql) {
            return database.QueryValue(QString::fromLatin1(sql)).ToInt();
        };
        // 0 or 1, as there is one check. The three counts below must agree with it, or only part
        // of the statement was stored.
        const qint64 cleared = count(company, R"(SELECT count(*) FROM "AP Checks" WHERE Cleared = 1)");
        // Charge and interest are each posted to their own account and to cash, which makes four
        // postings.
        EXPECT_EQ(count(company, R"(SELECT count(*) FROM "GL Postings")"), 4 * cleared);
        // Amounts are stored in ten-thousandths, so this is 4624, the closing balance that becomes
        // the next opening.
        EXPECT_EQ(count(company, R"(SELECT "Opening balance" = 46240000 FROM "Bank account")"), cleared);
        EXPECT_EQ(count(month, R"(SELECT sum(Cleared) FROM "GL Postings")"), cleared);
    }
}
