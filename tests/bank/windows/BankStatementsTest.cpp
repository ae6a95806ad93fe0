#include "Reports.h"
#include "Windows.h"
#include "ap/APCheckChanges.h"
#include "ap/APInvoiceRun.h"
#include "ap/Checks.h"
#include "ar/ARReceipts.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"
#include "bank/BankReconciliation.h"
#include "bank/windows/frmBankPosting.h"
#include "bank/windows/frmBankPrep.h"
#include "bank/windows/frmBankReconciliation.h"
#include "gl/CloseMonth.h"
#include "gl/GLArchive.h"
#include "gl/GLJournal.h"
#include "gl/GLProcess.h"
#include "pr/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "shared/clsMultiUser.h"
#include <QLabel>
#include <QListWidget>

namespace {

// A firm whose money passes through one bank account, worked as its bookkeeper does.
class BankStatementsTest : public CheckRunBooks<WindowTest> {
protected:
    enum {
        Cash = 10100,
        PayrollCash = 10200,
        Receivable = 12000,
        Equity = 29000,
        Income = 30100,
        Interest = 30900,
        Fees = 51500
    };

    BankStatementsTest() {
        for (const auto& [account, side] : {std::pair{int(Receivable), "D"},
                                            {Equity, "C"},
                                            {29500, "C"},
                                            {Income, "C"},
                                            {Interest, "C"},
                                            {49000, "D"},
                                            {Fees, "D"}})
            AddAccount(account, side, {});
        for (int number : {int(Cash), int(Equity)}) {
            clsGLAccount account;
            account.Read("=", number, 0);
            account.Balance(0) = 10000_usd;
            account.Save();
        }
        AddPayrollAccount();
        for (const char* employee : {"1", "2"}) AddEmployee(employee, "H", 25_usd);
        ControlInfo().Update([](clsControlInfo& fresh) {
            fresh.ProfitLossDebitAccount = 49000;
            fresh.ProfitLossCreditAccount = 29500;
        });
        clsARCustomer customer;
        customer.AddNew();
        customer.Customer = "12";
        customer.Name = "Miller Homes";
        customer.Save();
        clsARInvoice invoice;
        invoice.AddNew();
        invoice.Customer = "12";
        invoice.Invoice = "1";
        invoice.Processed = clsARInvoice::ProcessedCopy;
        invoice.Amount = 9000_usd;
        invoice.IncomeAccount = Income;
        invoice.ReceivablesAccount = Receivable;
        invoice.CashAccount = Cash;
        invoice.Save();
        clsBankAcct bank;
        bank.AddNew();
        bank.Name = "First Bank";
        bank.Number = "77-1";
        bank.CashAccount = Cash;
        bank.ServiceChargeAccount = Fees;
        bank.InterestAccount = Interest;
        bank.AP = bank.PR = true;
        bank.OpeningBalance = 10000_usd;
        bank.Save();
    }

    static int Write(const char* vendor, const char* invoice, Money amount, const QDate& date) {
        Bill(vendor, invoice, {{amount}});
        return Pay(vendor, invoice, date);
    }
    static int Pay(const char* vendor, const char* invoice, const QDate& date) {
        APCheckRun run =
            RunOf({{QString::fromLatin1(vendor), QString::fromLatin1(invoice), APCheckRun::Pay}}, date);
        run.FirstCheck = ControlInfo().NextCheckNumber();
        EXPECT_TRUE(run.Process());
        clsAPCheck check;
        check.MoveLast();
        return check.Check();
    }
    static void VoidCheck(int number, const QDate& date) {
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", number));
        APCheckChanges changes;
        changes.Voids = {{number, check.Vendor(), check.CheckDate(), check.Amount()}};
        changes.PostingDate = date;
        changes.CashAccount = Cash;
        changes.PayablesAccount = 20100;
        changes.DiscountsAccount = 70100;
        ASSERT_TRUE(changes.Process());
    }
    // Money for another bank account: an invoice that is charged to it and paid at once.
    static int Transfer(const char* number, int account, Money amount, const QDate& date) {
        clsAPVendor bank;
        EXPECT_TRUE(bank.Read("=", "BOB"));
        APInvoiceRun invoices;
        invoices.Date = date;
        EXPECT_TRUE(invoices.Process([&](const APInvoiceRun::Take& take) {
            clsAPInvoice invoice;
            invoice.Begin(bank, QString::fromLatin1(number));
            invoice.InvoiceDate = date;
            invoice.Gross = amount;
            clsAPLine& line = invoice.Lines.Add();
            line.Line = 1;
            line.Account = account;
            line.Amount = amount;
            take(invoice);
        }));
        return Pay("BOB", number, date);
    }
    static QList<PayrollCheck> PayEverybody(const QDate& date, int account = Cash) {
        for (const char* employee : {"1", "2"}) TypeTimeCard(employee, {{"", 40}});
        clsPRHistory run;
        run.AddNew();
        SetPayrollAccounts(run);
        run.PayrollCashAccount = account;
        run.PostDate = date;
        run.IncludeHourly = true;
        EXPECT_TRUE(clsPRCalculation().CalculatePayroll(run));
        int next = NextPayrollCheck(run);
        PrintPayrollChecks(run, next);
        EXPECT_TRUE(ConfirmPayrollChecks(run, next));
        return ChecksOfPayroll(run);
    }
    static int Receive(Money amount, const QDate& date) {
        ControlInfo().Update([&](clsControlInfo& fresh) { fresh.CompanyDate = date; });
        QList<AROpenInvoice> invoices = OpenARInvoices(QStringLiteral("12"));
        invoices[0].Payment = amount;
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = "12";
        receipt.Amount = amount;
        EXPECT_TRUE(ARReceiptBatch(date).Process(receipt, invoices));
        receipt.MoveLast();
        return receipt.Receipt();
    }
    // The number of the receipt that takes it back
    static int Return(int receipt, const QDate& date) {
        ControlInfo().Update([&](clsControlInfo& fresh) { fresh.CompanyDate = date; });
        EXPECT_TRUE(ARReceiptVoids().Process({receipt}));
        clsARReceipt back;
        back.MoveLast();
        return back.Receipt();
    }
    static void Enter(Money amount, const QDate& date, int other = Income, Money otherAmount = {},
                      const char* description = "Journal entry") {
        GeneralJournal journal;
        for (int account : {int(Cash), other}) {
            journal.Posting.PostingDate = date;
            journal.Posting.Account = account;
            journal.Posting.Amount = account != Cash && otherAmount ? otherAmount : amount;
            journal.Posting.Description = description;
            JournalField wrong;
            ASSERT_TRUE(journal.Save(wrong));
        }
    }
    void CloseMonth() {
        Consenting yes;
        SetUserInterface(&yes);
        const GLWaitingPostings waiting = CountGLPostings();
        EXPECT_TRUE(ProcessGLPostings(waiting.AP, waiting.AR, waiting.PR, waiting.GJ));
        CloseOpenMonth();
        SetUserInterface(&User);
    }

    // With the statement in hand
    frmBankReconciliation& Begin(const char* end, const char* closing, const char* charges,
                                 const char* interest, const char* bank = "First Bank") {
        auto& accounts = OpenWindow<frmBankPrep>();
        auto& list = Find<QListWidget>(accounts, "lstAccounts");
        list.setCurrentItem(list.findItems(QString::fromLatin1(bank), Qt::MatchExactly).value(0));
        TypeIn(accounts, "fldEnd", QString::fromLatin1(end));
        TypeIn(accounts, "fldClosing", QString::fromLatin1(closing));
        TypeIn(accounts, "fldCharges", QString::fromLatin1(charges));
        TypeIn(accounts, "fldInterest", QString::fromLatin1(interest));
        Click(accounts, "btnBegin");
        return OpenWindow<frmBankReconciliation>(nullptr);
    }
    static void Mark(frmBankReconciliation& window, const char* list, const QString& number) {
        auto& items = Find<QAbstractItemView>(window, list);
        window.Body().Tabs()->setCurrentWidget(items.parentWidget());
        int found = 0;
        for (int row = 0; row < items.model()->rowCount(); ++row) {
            if (const QString text = GridRow(items, row);
                !text.startsWith(number + u'|') && !text.endsWith(u' ' + number))
                continue;
            ++found;
            items.scrollTo(items.model()->index(row, 3));
            QTest::mouseClick(items.viewport(), Qt::LeftButton, {},
                              items.visualRect(items.model()->index(row, 3)).center());
            Settle();
        }
        EXPECT_EQ(found, 1) << list << ' ' << qPrintable(number);
    }
    void Add(frmBankReconciliation& window, const char* reference, const char* amount) {
        WhenOpens<frmBankPosting>([=](frmBankPosting& posting) {
            TypeIn(posting, "fldAccount", "20100");
            TypeIn(posting, "fldReference", QString::fromLatin1(reference));
            TypeIn(posting, "fldAmount", QString::fromLatin1(amount));
            Click(posting, "btnOK");
        });
        window.Body().Tabs()->setCurrentIndex(BankReconciliation::Journal);
        Click(window, "btnAdd");
        Mark(window, "lstGeneralJournal", QString::fromLatin1(reference));
    }
    // What the books have in the bank, less what it has not seen yet, is its balance.
    static void Agree(const char* outstanding, const char* bank = "First Bank") {
        clsBankAcct account;
        ASSERT_TRUE(account.Read("=", bank));
        account.StatementEndDate = account.StatementStartDate().addMonths(1).addDays(-1);
        account.ServiceCharge = account.Interest = Money();
        BankReconciliation next(account);
        next.Account.StatementEndDate = account.StatementEndDate();
        next.Account.ServiceCharge = next.Account.Interest = Money();
        ASSERT_TRUE(next.Gather(false));
        const auto books = next.FromBooks();
        EXPECT_EQ(books.Cleared - books.JournalEntries, account.OpeningBalance());
        QStringList items;
        for (int list = 0; list < BankReconciliation::ListCount; ++list)
            for (const BankItem& item : next.List(list))
                if (item.Mark == BankMark::None) items << item.Amount.ToText();
        EXPECT_EQ(items.join(u' '), QString::fromLatin1(outstanding));
    }
};

} // namespace

TEST_F(BankStatementsTest, ThreeMonthsOfStatementsAgreeWithTheBooks) {
    ControlInfo().Update([](clsControlInfo& fresh) { // payroll has numbers of its own, but no cash account
        fresh.SeparatePRCheckNumbers = true;
        fresh.PayrollCheckNumber = 5001;
        fresh.PayrollCashAccount = Cash;
    });
    ReportTray printer;
    const QDate september(2010, 9, 10), october(2010, 10, 10), november(2010, 11, 10);
    const int lumber = Write("ACE", "A1", 400_usd, september), lost = Write("BOB", "B1", 250_usd, september);
    const QList<PayrollCheck> pay = PayEverybody(september);
    const int returned = Receive(600_usd, september), late = Receive(300_usd, {2010, 9, 30});
    Enter(75_usd, september);
    CloseMonth(); // before the statement arrives
    {
        auto& window = Begin("09/30/2010", "9466.12", "12.50", "3.20");
        Mark(window, "lstChecks", QString::number(lumber));
        Mark(window, "lstChecks", QString::number(pay[0].Number));
        Mark(window, "lstDeposits", QString::number(returned));
        Mark(window, "lstGeneralJournal", QString());
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        Picture(window, "september");
        Click(window, "btnOK");
        EXPECT_TRUE(printer.Printed.last().contains(QRegularExpression("Difference +0.00")))
            << qPrintable(printer.Printed.last());
    }
    Agree("$250.00 $799.58 $300.00");

    // The lost check is voided, the customer's check comes back, and a check was entered with its figures
    // transposed: 450 in place of 540.
    VoidCheck(lost, october);
    const int back = Return(returned, october);
    const int transposed = Write("BOB", "B2", 450_usd, october);
    const QList<PayrollCheck> second = PayEverybody(october);
    {
        auto& window = Begin("10/31/2010", "7815.04", "12.50", "1");
        Mark(window, "lstChecks", QString::number(pay[1].Number));
        Mark(window, "lstChecks", QString::number(transposed));
        Mark(window, "lstDeposits", QString::number(late));
        Mark(window, "lstDeposits", QString::number(back));
        Add(window, "540 not 450", "-90");
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        Picture(window, "october");
        Click(window, "btnOK");
        EXPECT_TRUE(printer.Printed.last().contains(QRegularExpression("Difference +0.00")))
            << qPrintable(printer.Printed.last());
    }
    Agree("$799.58 $799.58");
    CloseMonth();

    ASSERT_TRUE(VoidPayrollChecks({second[1]}, november));
    Agree("$799.58 $0.00");
    {
        auto& window = Begin("11/30/2010", "6992.69", "12.50", "0");
        Mark(window, "lstChecks", QString::number(second[0].Number));
        Add(window, "Check forms", "-10");
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.27");
        // The closing balance was typed wrong: corrected, the marks stay.
        auto& accounts = OpenWindow<frmBankPrep>();
        TypeIn(accounts, "fldClosing", "6992.96");
        Click(accounts, "btnBegin");
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        EXPECT_EQ(Shown(window, "txtCredits"), u"$822.08");
        CloseMonth(); // by another user
        User.Expect("That month has been closed.", AnswerYes);
        Click(window, "btnOK");
    }
    Agree("$0.00");
}

// Payroll has a bank account of its own, which is funded from the other one.
TEST_F(BankStatementsTest, TwoBanksAgreeWithTheirStatements) {
    AddAccount(PayrollCash, "D", {});
    ControlInfo().Update([](clsControlInfo& fresh) {
        fresh.SeparatePRCheckNumbers = true;
        fresh.PayrollCheckNumber = 5001;
        fresh.PayrollCashAccount = PayrollCash;
    });
    clsBankAcct bank;
    ASSERT_TRUE(bank.Read("=", "First Bank"));
    bank.PR = false;
    ASSERT_TRUE(bank.Save());
    bank.AddNew();
    bank.Name = "Payroll Bank";
    bank.CashAccount = PayrollCash;
    bank.ServiceChargeAccount = Fees;
    bank.InterestAccount = Interest;
    bank.PR = true;
    ASSERT_TRUE(bank.Save());

    ReportTray printer;
    const int lumber = Write("ACE", "A1", 400_usd, {2010, 9, 10}),
              lost = Write("ACE", "A2", 250_usd, {2010, 9, 12});
    const int first = Transfer("FUND1", PayrollCash, 2000_usd, {2010, 9, 10}),
              late = Transfer("FUND2", PayrollCash, 1000_usd, {2010, 9, 29});
    const QList<PayrollCheck> pay = PayEverybody({2010, 9, 15}, PayrollCash);
    const int bounced = Receive(1330_usd, {2010, 9, 25}), cleared = Receive(500_usd, {2010, 9, 20});
    CloseMonth();
    const int back = Return(bounced, {2010, 10, 4}); // September is not reconciled yet
    {
        auto& window = Begin("09/30/2010", "9417.50", "12.50", "0");
        for (int check : {lumber, first}) Mark(window, "lstChecks", QString::number(check));
        for (int deposit : {bounced, cleared}) Mark(window, "lstDeposits", QString::number(deposit));
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        Picture(window, "two-banks");
        Click(window, "btnOK");
    }
    Agree("$250.00 $1,000.00 -$1,330.00");
    {
        auto& window = Begin("09/30/2010", "1200.42", "0", "0", "Payroll Bank");
        Mark(window, "lstChecks", QString::number(pay[0].Number));
        Mark(window, "lstGeneralJournal", QStringLiteral("FUND1"));
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        Picture(window, "two-banks-payroll");
        Click(window, "btnOK");
    }
    Agree("$799.58 $1,000.00", "Payroll Bank");

    // What was outstanding is voided, and the bank takes back what it had cleared.
    VoidCheck(lost, {2010, 10, 8});
    ASSERT_TRUE(VoidPayrollChecks({pay[1]}, {2010, 10, 8}));
    const int backToo = Return(cleared, {2010, 10, 20});
    Enter(Money(-500), {2010, 10, 21}, PayrollCash, 500_usd);
    {
        auto& window = Begin("10/31/2010", "6087.50", "12.50", "0");
        Mark(window, "lstChecks", QString::number(late));
        for (int deposit : {back, backToo}) Mark(window, "lstDeposits", QString::number(deposit));
        Mark(window, "lstGeneralJournal", QStringLiteral("entry"));
        EXPECT_EQ(Shown(window, "txtProof"), u"-$12.50");
        Mark(window, "lstGeneralJournal", QStringLiteral("charge")); // not this month
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        Click(window, "btnOK");
    }
    Agree("");
    {
        auto& window = Begin("10/31/2010", "2700.42", "0", "0", "Payroll Bank");
        Mark(window, "lstGeneralJournal", QStringLiteral("FUND2"));
        Mark(window, "lstGeneralJournal", QStringLiteral("entry"));
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        Click(window, "btnOK");
    }
    Agree("$0.00", "Payroll Bank");
}

// A check was forgotten, and September finished all the same.
TEST_F(BankStatementsTest, ADifferenceOfAnEarlierStatementIsSettledAsTheWindowAdvises) {
    ReportTray printer;
    const int lumber = Write("ACE", "A1", 400_usd, {2010, 9, 10});
    {
        auto& window = Begin("09/30/2010", "9278.50", "0", "0");
        Mark(window, "lstChecks", QString::number(lumber));
        User.Expect("You are out of balance by $321.50.", AnswerYes);
        Click(window, "btnOK");
    }
    const int forgotten = Write("ACE", "A2", 321.50_usd, {2010, 9, 30});
    auto& accounts = OpenWindow<frmBankPrep>();
    TypeIn(accounts, "fldEnd", "10/31/2010");
    TypeIn(accounts, "fldClosing", "9278.50");
    WhenOpens<Window>([](Window& warning) {
        QString advice;
        for (const QLabel* label : warning.findChildren<QLabel*>()) advice += label->text();
        EXPECT_TRUE(advice.contains(u"left out of balance.  Exit, enter $9,600.00 as the opening balance"));
        Click(warning, "btnExit");
    });
    Click(accounts, "btnBegin");
    TypeIn(accounts, "fldOpening", "9600");
    Click(accounts, "btnBegin");
    auto& window = OpenWindow<frmBankReconciliation>(nullptr);
    Mark(window, "lstChecks", QString::number(forgotten));
    EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
    Click(window, "btnOK");
    Agree("");
}

// A draw that was typed without its minus sign, and then entered again
TEST_F(BankStatementsTest, AnEntryThatWasAddedAndNotMarkedIsPostedOnlyOnRequest) {
    ReportTray printer;
    const auto add = [this](frmBankReconciliation& window, const char* name, const char* amount) {
        WhenOpens<frmBankPosting>([=](frmBankPosting& posting) {
            TypeIn(posting, "fldAccount", "20100");
            TypeIn(posting, "fldDescription", QString::fromLatin1(name));
            TypeIn(posting, "fldAmount", QString::fromLatin1(amount));
            Click(posting, "btnOK");
        });
        Click(window, "btnAdd");
        auto& journal = Find<QAbstractItemView>(window, "lstGeneralJournal");
        EXPECT_EQ(journal.currentIndex().row(), journal.model()->rowCount() - 1);
        EXPECT_TRUE(GridRow(journal, journal.currentIndex().row()).endsWith(QLatin1String(name)));
    };
    struct Case {
        const char *End, *Closing;
        int Answer;
        Money Posted; // to cash by then
    };
    for (const Case& each :
         {Case{"09/30/2010", "7990", AnswerNo, -2010_usd}, {"10/31/2010", "5980", AnswerYes, -2020_usd}}) {
        auto& window = Begin(each.End, each.Closing, "10", "0");
        window.Body().Tabs()->setCurrentIndex(BankReconciliation::Journal);
        Click(window, "optView1"); // cleared
        add(window, "Slip", "2000");
        add(window, "Draw", "-2000");
        Press(Qt::Key_Space);
        EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
        Picture(window, "bank-added");
        User.Expect(
            QStringLiteral("marked them as cleared:\n\n%1  $2,000.00  Slip\n\n").arg(QLatin1String(each.End)),
            each.Answer);
        Click(window, "btnOK");
        EXPECT_EQ(Posted(Cash), each.Posted);
    }
}

// What was taken over from older books: entries of both signs, of which the bank has seen some, one long ago.
TEST_F(BankStatementsTest, TheFirstStatementComesOutAsTheWindowAdvises) {
    const QDate september(2010, 9, 10);
    const int lumber = Write("ACE", "A1", 400_usd, september), deposit = Receive(600_usd, september);
    for (const auto& [amount, name] :
         {std::pair{75_usd, "Entry 1"}, {-30_usd, "Entry 2"}, {20_usd, "Entry 3"}, {-35_usd, "Entry 4"}})
        Enter(amount, september, Income, {}, name);
    CloseMonth();
    {
        const OpenMonthArchive archive({2010, 1, 1});
        clsGLPosting old;
        old.Schema(archive.Schema());
        old.AddNew();
        old.Account = Cash;
        old.Source = "GJ";
        old.PostingDate = QDate(2010, 1, 5);
        old.Amount = -40_usd; // in the balance since
        old.Description = "Entry 5";
        ASSERT_TRUE(old.Save());
    }
    Write("ACE", "A2", 250_usd, {2010, 10, 30});
    Receive(300_usd, {2010, 10, 30});
    auto& accounts = OpenWindow<frmBankPrep>();
    for (const auto& [field, text] :
         {std::pair{"fldEnd", "10/31/2010"}, {"fldOpening", "10245"}, {"fldClosing", "10245"}})
        TypeIn(accounts, field, QString::fromLatin1(text));
    QString advice;
    WhenOpens<Window>([&](Window& warning) {
        Picture(warning, "opening-balance");
        for (const QLabel* label : warning.findChildren<QLabel*>()) advice += label->text();
        Click(warning, "btnExit");
    });
    Click(accounts, "btnBegin");
    const QRegularExpressionMatch opening =
        QRegularExpression(QStringLiteral("enter \\$([0-9,.]+) as the opening balance")).match(advice);
    TypeIn(accounts, "fldOpening", opening.captured(1));
    Click(accounts, "btnBegin");
    auto& window = OpenWindow<frmBankReconciliation>(nullptr);
    User.Expect("Do you want to view all previously cleared items?", AnswerYes);
    Click(window, "chkPrevious");
    Mark(window, "lstChecks", QString::number(lumber));
    Mark(window, "lstDeposits", QString::number(deposit));
    for (const char* entry : {"1", "2", "5"}) Mark(window, "lstGeneralJournal", QString::fromLatin1(entry));
    EXPECT_EQ(Shown(window, "txtProof"), u"$0.00") << qPrintable(advice);
}
