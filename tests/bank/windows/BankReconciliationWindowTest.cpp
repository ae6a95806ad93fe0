#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/clsAPCheck.h"
#include "bank/windows/frmBankPosting.h"
#include "bank/windows/frmBankPrep.h"
#include "bank/windows/frmBankReconciliation.h"
#include "gl/GLBooks.h"
#include <QLabel>

namespace {

class BankWindowsTest : public GLBooks<WindowTest> {
protected:
    BankWindowsTest() {
        AddAccount(10100, "D", 700_usd);
        AddAccount(30900, "C", {});
        AddAccount(51500, "D", {});
        ControlInfo().APCashAccount = 10100;
        ControlInfo().Save();
        for (int number : {101, 102, 103}) {
            clsAPCheck check;
            check.AddNew();
            check.Check = number;
            check.Vendor = "ACE";
            check.CheckDate = QDate(2010, 8, 10);
            check.Amount = 100_usd;
            EXPECT_TRUE(check.Save());
        }
    }
    static QAbstractItemView& List(QWidget& window, const char* name) {
        return Find<QAbstractItemView>(window, name);
    }
    static void ClickCell(QAbstractItemView& list, int row, int column, Qt::KeyboardModifiers keys = {}) {
        QTest::mouseClick(list.viewport(), Qt::LeftButton, keys,
                          list.visualRect(list.model()->index(row, column)).center());
        Settle();
    }
};

} // namespace

TEST_F(BankWindowsTest, ABookkeeperReconcilesAStatement) {
    auto& accounts = OpenWindow<frmBankPrep>();
    Picture(accounts, "bank-prep");
    EXPECT_EQ(Shown(accounts, "fldCashName"), u"");
    Click(accounts, "fldInterest");
    Press(Qt::Key_Tab);
    User.Expect("Please enter a statement period end date.");
    Press(Qt::Key_Return); // on "Begin Reconciliation", not on "Add"
    TypeIn(accounts, "fldEnd", "08/31/2010");
    TypeIn(accounts, "fldStart", "09/01/2010");
    User.Expect("The ending statement date is before");
    Click(accounts, "btnBegin");
    TypeIn(accounts, "fldStart", "08/01/2010");
    User.Expect("Please enter a service charge account number.");
    Click(accounts, "btnBegin");
    TypeIn(accounts, "fldChargeAccount", "99999");
    TypeIn(accounts, "fldInterestAccount", "30900");
    TypeIn(accounts, "fldName", "First Bank");
    TypeIn(accounts, "fldOpening", "900");
    TypeIn(accounts, "fldClosing", "795");
    TypeIn(accounts, "fldCharges", "5");
    User.Expect("That account is not a valid posting account.");
    Click(accounts, "btnBegin");
    TypeIn(accounts, "fldChargeAccount", "51500");
    WhenOpens<Window>([](Window& warning) { // 700.00 and three checks are 1,000.00
        Picture(warning, "bank-balance");
        EXPECT_EQ(Shown(warning, "txtDifference"), u"-$100.00");
        Click(warning, "btnExit");
    });
    Click(accounts, "btnBegin");
    EXPECT_EQ(OpenWindows().size(), 1);
    EXPECT_EQ(clsBankAcct().RecordCount(), 1); // renamed in place
    TypeIn(accounts, "fldOpening", "1000");
    Click(accounts, "btnBegin");

    ASSERT_EQ(OpenWindows().size(), 2);
    auto& window = OpenWindow<frmBankReconciliation>(nullptr);
    QAbstractItemView& checks = List(window, "lstChecks");
    ASSERT_EQ(checks.model()->rowCount(), 3);
    EXPECT_EQ(Shown(window, "txtProof"), u"$200.00");
    ClickCell(checks, 1, 3);
    EXPECT_EQ(Shown(window, "txtProof"), u"$100.00");
    EXPECT_EQ(Shown(window, "btnClear"), u"&Clear All");
    Picture(window, "bank-reconciliation");
    Click(window, "optView2"); // not cleared
    ASSERT_EQ(checks.model()->rowCount(), 2);
    ClickCell(checks, 1, 5);
    EXPECT_EQ(Shown(window, "btnClear"), u"&Clear Selected");
    Click(window, "btnClear");
    EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
    Click(window, "btnUnclear");
    Click(window, "optView0");
    EXPECT_EQ(Shown(window, "btnClear"), u"&Clear All"); // nothing is selected any more
    EXPECT_EQ(GridRow(checks, 2), u"103|08/10/2010|$100.00||AP|ACE");
    Find(window, "chkPrevious").setFocus();
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Find(window, "btnOK").hasFocus()) << "\"Clear All\" would lose the marks";

    window.Body().Tabs()->setCurrentIndex(BankReconciliation::Journal);
    WhenOpens<frmBankPosting>([this](frmBankPosting& posting) {
        EXPECT_EQ(Shown(posting, "fldDate"), u"09/15/2010");
        TypeIn(posting, "fldAccount", "30900");
        TypeIn(posting, "fldDate", "08/31/2010");
        TypeIn(posting, "fldDescription", "Returned item");
        User.Expect("Please enter an amount.", AnswerOK);
        TypeIn(posting, "fldDate", "09/02/2010");
        Click(posting, "btnOK");
        TypeIn(posting, "fldAmount", "-100");
        TypeIn(posting, "fldDate", "08/31/2010");
        User.Expect("on or after the first day of September, 2010.");
        Click(posting, "btnOK");
        TypeIn(posting, "fldDate", "09/02/2010");
        Picture(posting, "bank-posting");
        Click(posting, "btnOK");
    });
    Click(window, "btnAdd");
    QAbstractItemView& journal = List(window, "lstGeneralJournal");
    ASSERT_EQ(journal.model()->rowCount(), 2);
    User.Expect("You are out of balance by $100.00.", AnswerNo);
    Click(window, "btnOK");
    ClickCell(journal, 1, 3);
    Picture(window, "bank-journal");
    User.Expect("Do you want to cancel?", AnswerNo);
    Click(window, "btnCancel");
    ReportTray tray;
    Click(window, "btnOK");
    EXPECT_EQ(tray.Printed.size(), 1);
    ASSERT_EQ(OpenWindows().size(), 1);
    EXPECT_EQ(Shown(accounts, "fldStart"), u"09/01/2010"); // the next statement
    EXPECT_EQ(Shown(accounts, "fldOpening"), u"$795.00");
}

TEST_F(BankWindowsTest, TheNextStatementCanBeginWhateverFailsAfterOneIsSaved) {
    BusyColleague bob;
    auto& accounts = OpenWindow<frmBankPrep>();
    for (const auto& [field, text] : {std::pair{"fldChargeAccount", "51500"},
                                      {"fldInterestAccount", "30900"},
                                      {"fldEnd", "08/31/2010"},
                                      {"fldOpening", "1000"},
                                      {"fldClosing", "700"}})
        TypeIn(accounts, field, QString::fromLatin1(text));
    Click(accounts, "btnBegin");
    auto& window = OpenWindow<frmBankReconciliation>(nullptr);
    Click(window, "btnClear");
    bob.StandsStillAfter(R"(SELECT count(*) FROM "Bank account" WHERE "Opening balance" = 7000000)");
    User.Expect(InUse + QStringLiteral("\n\n") + WorkIsSaved, AnswerCancel);
    Click(window, "btnOK");
    EXPECT_EQ(OpenWindows().size(), 1);
    User.Expect(InUse, AnswerCancel);
    EXPECT_FALSE(SayErrors([&] { accounts.Load(); }));
    bob.Ends();
    User.Expect("Another user has reconciled or changed this bank account.");
    Click(accounts, "btnBegin");
    EXPECT_EQ(Shown(accounts, "fldOpening"), u"$700.00");
}

TEST_F(BankWindowsTest, AnEntryThatWasTakenOffTheListComesBack) {
    Post("GJ", 10100, 70_usd, {2010, 8, 31}, "Deposit in transit");
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Postings" SET Cleared = 2)"));
    auto& accounts = OpenWindow<frmBankPrep>();
    for (const auto& [field, text] : {std::pair{"fldChargeAccount", "51500"},
                                      {"fldInterestAccount", "30900"},
                                      {"fldEnd", "09/30/2010"},
                                      {"fldOpening", "1000"},
                                      {"fldClosing", "1070"}})
        TypeIn(accounts, field, QString::fromLatin1(text));
    WhenOpens<Window>([](Window& warning) {
        Picture(warning, "bank-balance-excluded");
        QStringList texts;
        for (const QLabel* label : warning.findChildren<QLabel*>()) texts << label->text();
        EXPECT_TRUE(texts.join(u'|').contains(QStringLiteral("Journal entries of $70.00 are marked ⊗")));
        Click(warning, "btnProceed");
    });
    Click(accounts, "btnBegin");
    auto& window = OpenWindow<frmBankReconciliation>(nullptr);
    User.Expect("Do you want to view all previously cleared items?", AnswerYes);
    Click(window, "chkPrevious");
    window.Body().Tabs()->setCurrentIndex(BankReconciliation::Journal);
    for (const char* proof : {"-$70.00", "$0.00"}) {
        ClickCell(List(window, "lstGeneralJournal"), 0, 3);
        EXPECT_EQ(Shown(window, "txtProof"), QString::fromLatin1(proof));
    }
}

TEST_F(BankWindowsTest, ANewBankAccountIsStoredWhenItsReconciliationBegins) {
    auto& accounts = OpenWindow<frmBankPrep>();
    User.Expect("You must keep at least one bank account");
    Click(accounts, "btnDelete");
    Click(accounts, "btnAdd");
    QAbstractItemView& list = List(accounts, "lstAccounts");
    EXPECT_EQ(Shown(accounts, "fldName"), u"New account 2");
    TypeIn(accounts, "fldName", "Checking account");
    for (const auto& [field, text] : {std::pair{"fldCash", "10100"},
                                      {"fldChargeAccount", "51500"},
                                      {"fldInterestAccount", "30900"},
                                      {"fldEnd", "09/30/2010"},
                                      {"fldOpening", "1000"}})
        TypeIn(accounts, field, QString::fromLatin1(text));
    User.Expect("Another bank account has that name.");
    Click(accounts, "btnBegin");
    TypeIn(accounts, "fldName", "Savings");
    ClickCell(list, 0, 0);
    ClickCell(list, 1, 0); // keeps what was typed
    Click(accounts, "btnBegin");
    ASSERT_EQ(OpenWindows().size(), 2);
    EXPECT_EQ(clsBankAcct().RecordCount(), 2);
    Click(OpenWindow<frmBankReconciliation>(nullptr), "btnCancel");
    User.Expect("Do you want to delete \"Savings\"?", AnswerYes);
    Click(accounts, "btnDelete");
    EXPECT_EQ(clsBankAcct().RecordCount(), 1);
    EXPECT_EQ(Shown(accounts, "fldName"), u"Checking account");
}

TEST_F(BankWindowsTest, WhatIsTypedStaysWithItsAccountAndPayrollNeedsOneOfItsOwn) {
    MakeBankAccounts(); // for all checks
    ControlInfo().PayrollCashAccount = 10200;
    ControlInfo().Save();
    auto& accounts = OpenWindow<frmBankPrep>();
    EXPECT_TRUE(Find<QAbstractButton>(accounts, "optAP").isChecked());
    const auto lacksPayroll = [&] {
        return Shown(accounts, "txtChecks").startsWith(u"Payroll checks are listed here too.");
    };
    EXPECT_TRUE(lacksPayroll());
    Picture(accounts, "bank-prep-separate");
    for (const auto& [field, text] : {std::pair{"fldChargeAccount", "51500"},
                                      {"fldInterestAccount", "30900"},
                                      {"fldEnd", "08/31/2010"},
                                      {"fldOpening", "1000"}})
        TypeIn(accounts, field, QString::fromLatin1(text));
    Click(accounts, "btnAdd");
    QAbstractItemView& list = List(accounts, "lstAccounts");
    ClickCell(list, 1, 0);
    EXPECT_TRUE(lacksPayroll());
    Click(accounts, "optPR");
    EXPECT_FALSE(lacksPayroll());
    ClickCell(list, 0, 0);
    EXPECT_FALSE(lacksPayroll());
    EXPECT_EQ(Shown(accounts, "fldOpening"), u"$1,000.00");
    Click(accounts, "btnBegin"); // nobody else has changed it
    ASSERT_EQ(OpenWindows().size(), 2);
    clsBankAcct stored;
    ASSERT_TRUE(stored.Read("=", "Checking account"));
    EXPECT_TRUE(stored.AP() && !stored.PR());

    while (stored.MoveFirst()) ASSERT_TRUE(stored.Delete());
    MakeBankAccounts();
    EXPECT_EQ(stored.RecordCount(), 2);
}

TEST_F(BankWindowsTest, AnAccountThatWasForAllChecksIsPayrollsWhenItHasItsCash) {
    ControlInfo().PayrollCashAccount = 10200;
    ControlInfo().Save();
    MakeBankAccounts();
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "Bank account" SET AP = 1, PR = 1)"));
    auto& accounts = OpenWindow<frmBankPrep>();
    EXPECT_TRUE(Find<QAbstractButton>(accounts, "optAP").isChecked());
    ClickCell(List(accounts, "lstAccounts"), 1, 0);
    EXPECT_TRUE(Find<QAbstractButton>(accounts, "optPR").isChecked());
}

TEST_F(BankWindowsTest, OneCashAccountForAllChecksIsOneBankAccount) {
    ControlInfo().SeparatePRCheckNumbers = true;
    ControlInfo().PayrollCashAccount = 10100;
    ControlInfo().Save();
    clsBankAcct other; // as set up before
    other.AddNew();
    other.Name = "Payroll";
    other.CashAccount = 10100;
    other.EndingCheck = 9999;
    other.ServiceChargeAccount = 51500;
    other.InterestAccount = 30900;
    other.PR = true;
    ASSERT_TRUE(other.Save());
    MakeBankAccounts();
    ASSERT_EQ(other.RecordCount(), 2);
    auto& accounts = OpenWindow<frmBankPrep>();
    EXPECT_TRUE(Shown(accounts, "txtChecks").startsWith(u"\"Payroll\" has the same cash account."));
    Picture(accounts, "bank-prep-shared");
    EXPECT_TRUE(clsBankAcct().Delete("Checking account")); // by a colleague
    User.Expect("Do you want to delete \"Checking account\"?", AnswerYes);
    Click(accounts, "btnDelete");
    EXPECT_EQ(Shown(accounts, "txtChecks"), u"Both Accounts Payable and Payroll checks");
    EXPECT_FALSE(Find(accounts, "optPR").isVisible());
    Picture(accounts, "bank-prep-all");
    TypeIn(accounts, "fldEnd", "09/30/2010");
    TypeIn(accounts, "fldOpening", "1000");
    Click(accounts, "btnBegin");
    ASSERT_TRUE(other.Read("=", "Payroll"));
    EXPECT_TRUE(other.AP() && other.PR());
}
