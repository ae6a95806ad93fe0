#include "Windows.h"
#include "gl/clsGLAccount.h"
#include "pr/clsPRHistory.h"
#include "pr/windows/frmPRAccounts.h"
#include "pr/windows/frmPRStateTax.h"

namespace {

class TaxWindowsTest : public WindowTest {
protected:
    TaxWindowsTest() {
        clsGLAccount account;
        account.AddNew();
        account.Account = 22100;
        account.AccountType = "P";
        account.Name = "State taxes withheld";
        account.Save();
    }
};

TEST_F(TaxWindowsTest, StateTaxIsCheckedAndKept) {
    auto& window = OpenWindow<frmPRStateTax>();
    TypeIn(window, "fldState", "ohi");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldState"), "OH");
    EXPECT_EQ(Shown(window, "chkTax401k"), "Yes");
    for (const char* taxed : {"chkSUT401k", "chkSDI401k"}) EXPECT_EQ(Shown(window, taxed), "No");
    TypeIn(window, "fldTaxID", "52-1");
    TypeIn(window, "fldSUTID", "77");
    User.Expect("You have entered a state tax ID, but no tax account.");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), "fldTaxAccount");
    Type("22100");
    TypeIn(window, "fldSUTAccount", "99");
    User.Expect("Please enter a valid GL account number.");
    Click(window, "btnSave");
    Type("22100");
    User.Expect("You have entered an unemployment tax ID number");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), "fldSUTEmployerRate");
    Type("2.7125");
    User.Expect("Both a rate and cutoff are required to compute state unemployment tax.");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), "fldSUTEmployerCutoff");
    Type("9000");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldSUTEmployerRate"), "2.713%");
    Picture(window, "frmPRStateTax");
    Click(window, "btnSave");

    clsPRStateTax stored;
    ASSERT_TRUE(stored.Read("=", "OH"));
    EXPECT_EQ(stored.TaxAccount(), 22100);
    EXPECT_EQ(stored.SUTEmployerCutoff(), 9000_usd);
    EXPECT_TRUE(stored.SUT401k());
    EXPECT_FALSE(stored.Tax401k());
}

TEST_F(TaxWindowsTest, ARateNeedsItsCutoffAlsoWithoutAnID) {
    auto& window = OpenWindow<frmPRStateTax>();
    ASSERT_TRUE(window.OpenKey({QStringLiteral("CA")}));
    TypeIn(window, "fldSUTEmployerCutoff", "7000"); // its rate comes by mail
    TypeIn(window, "fldSDIEmployeeRate", "1.3");
    User.Expect("If all wages are taxed, enter 9,999,999.");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), "fldSDIEmployeeCutoff");
    Type("9,999,999");
    Click(window, "btnSave");
    clsPRStateTax stored;
    ASSERT_TRUE(stored.Read("=", "CA"));
    EXPECT_EQ(stored.SDIEmployeeCutoff(), 9999999_usd);
}

TEST_F(TaxWindowsTest, AStateThatAColleagueHasJustEnteredIsOpenedAnew) {
    auto& window = OpenWindow<frmPRStateTax>();
    TypeIn(window, "fldState", "OH");
    Press(Qt::Key_Tab);
    TypeIn(window, "fldTaxAccount", "22100");
    clsPRStateTax theirs;
    theirs.AddNew();
    theirs.State = "OH";
    ASSERT_TRUE(theirs.Save());
    User.Expect("Another user has just entered the taxes of OH.\nPress Cancel, and open them again.");
    Click(window, "btnSave");
    User.Expect("Cancel this entry?", AnswerYes);
    Click(window, "btnCancel");
    EXPECT_TRUE(window.OpenKey({QStringLiteral("OH")}));
}

TEST_F(TaxWindowsTest, FederalRatesAreShown) {
    CommandOf("mnuPRFederalTax")();
    Window& window = *OpenWindows().last();
    Picture(window, "frmPRFederalTax");
    EXPECT_EQ(Shown(window, "fldYear"), "2010");
    EXPECT_EQ(Shown(window, "fldFICARate"), "6.20%");
    EXPECT_EQ(Shown(window, "fldFICACutoff"), "$106,800.00");
    EXPECT_EQ(Shown(window, "fldMedicareRate"), "1.45%");
    CommandOf("mnuPRLocalTax")();
    Picture(*OpenWindows().last(), "frmPRLocalTax");
}

TEST_F(TaxWindowsTest, PostingAccountsAreCheckedAndSavedWithTheRun) {
    clsPRHistory run;
    run.ReadUnprocessed();
    run.PayrollVacationPayExpenseAccount = 22200;
    frmPRAccounts window(run);
    window.show();
    window.activateWindow();
    Settle();
    const auto turn = [&window](int page) { window.findChild<QTabWidget*>()->setCurrentIndex(page); };
    Picture(window, "frmPRAccounts");
    for (int account = 0; account < 10; ++account) {
        turn(account < 6 ? 0 : account < 9 ? 1 : 2);
        if (account != 5) TypeIn(window, ("fldAccount" + QByteArray::number(account)).constData(), "22100");
    }
    Picture(window, "frmPRAccounts3");
    turn(3);
    Click(window, "optOverhead0");
    EXPECT_FALSE(Find(window, "fldAccount10").isEnabled());
    Click(window, "optWhere1");
    Picture(window, "frmPRAccounts4");
    User.Expect("You must enter valid GL account numbers for all accounts");
    Click(window, "btnOK");
    EXPECT_EQ(Focus()->objectName(), "fldAccount5");
    Type("22100");
    User.Expect("You chose to send job related overhead expenses to a separate category");
    Click(window, "btnOK");
    EXPECT_EQ(Focus()->objectName(), "fldCategory");
    Type("10");
    TypeIn(window, "fldClass", "l");
    Click(window, "btnOK");

    clsPRHistory stored;
    ASSERT_TRUE(stored.MoveLast());
    EXPECT_EQ(stored.PayrollSickPayExpenseAccount(), 22100);
    EXPECT_EQ(stored.PayrollVacationPayExpenseAccount(), 22200); // is another one in Control Information
    EXPECT_EQ(stored.PayrollOverheadPostingCategory(), "    10");
    EXPECT_EQ(stored.PayrollOverheadPostingClass(), "L");
    EXPECT_EQ(stored.EnteredBy(), "ANN");
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().PayrollUndistributedPayExpenseAccount(), 22100);
    EXPECT_TRUE(ControlInfo().PayrollPostOverheadToJC());
}

} // namespace
