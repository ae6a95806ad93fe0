#include "Windows.h"
#include "gl/clsGLAccount.h"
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
    EXPECT_EQ(Shown(window, "chkSUT401k"), "Yes");
    TypeIn(window, "fldTaxID", "52-1");
    TypeIn(window, "fldSUTID", "77");
    Click(window, "chkSUT401k");
    User.Expect("You have entered a state tax ID, but no tax account.");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), "fldTaxAccount");
    Type("22100");
    TypeIn(window, "fldSUTAccount", "99");
    User.Expect("Please enter a valid GL account number.");
    Click(window, "btnSave");
    Type("22100");
    User.Expect("You have entered an unemployement tax ID number");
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

TEST_F(TaxWindowsTest, FederalRatesAreShown) {
    CommandOf("mnuPRFederalTax")();
    Window& window = *OpenWindows().last();
    Picture(window, "frmPRFederalTax");
    EXPECT_EQ(Shown(window, "fldFICARate"), "6.20%");
    EXPECT_EQ(Shown(window, "fldFICACutoff"), "$106,800.00");
    EXPECT_EQ(Shown(window, "fldMedicareRate"), "1.45%");
    CommandOf("mnuPRLocalTax")();
    Picture(*OpenWindows().last(), "frmPRLocalTax");
}

} // namespace
