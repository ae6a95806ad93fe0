#include "Windows.h"
#include "ar/windows/frmARBillingCatalog.h"

namespace {

class BillingCatalogTest : public WindowTest {
protected:
    static void AddDivision(const char* code) {
        clsPOCatalogDivisions division;
        division.AddNew();
        division.Division = code;
        division.Name = "Lumber";
        ASSERT_TRUE(division.Save());
    }
    static void TypeItem(QWidget& window, const char* code) {
        Click(window, "gridItems");
        Type(QLatin1String(code));
        Press(Qt::Key_Tab);
        Type("Carpenter");
        Press(Qt::Key_Tab);
        Type("hour");
        Press(Qt::Key_Tab);
        Type("48");
        Press(Qt::Key_Tab);
    }
};

} // namespace

TEST_F(BillingCatalogTest, ChangesOfSeveralDivisionsAreSavedOrCancelledTogether) {
    AddDivision("5");
    clsPOMasterCatalog item;
    auto& window = OpenWindow<frmARBillingCatalog>();
    TypeItem(window, "CARP");
    Press(Qt::Key_Tab);
    Type("999");
    User.Expect("Category 999 not on file.");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Escape);
    Picture(window, "arbillingcatalog");
    TypeIn(window, "fldDivision", "7");
    User.Expect("Division not on file.");
    Press(Qt::Key_Tab);
    Type("5"); // in place of the refused one
    Press(Qt::Key_Tab);
    TypeItem(window, "STUD");
    EXPECT_EQ(item.RecordCount(), 0);
    Click(window, "btnSave");
    ASSERT_TRUE(item.Read("=", BillingDivision, "CARP"));
    EXPECT_EQ(item.UnitPrice(), Money(48));
    EXPECT_EQ(item.PricingUnit(), u"HOUR");
    EXPECT_TRUE(item.Read("=", "5", "STUD"));
    Click(window, "gridItems");
    Press(Qt::Key_End, Qt::ControlModifier);
    Press(Qt::Key_Down);
    EXPECT_TRUE(Find(window, "btnExit").hasFocus()) << "not \"Delete\", which takes all items";

    Click(window, "gridItems");
    Press(Qt::Key_Tab);
    Type("H");
    Click(window, "btnCancel");
    ASSERT_TRUE(item.Read("=", BillingDivision, "CARP"));
    EXPECT_EQ(item.Name(), u"Carpenter");
    Click(window, "gridItems");
    User.Expect("Delete this row?", AnswerYes);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    User.Expect("Do you wish to save changes?", AnswerCancel);
    Click(window, "btnExit");
    Click(window, "btnCancel");
    item.AddNew(); // by a colleague
    item.Division = BillingDivision;
    item.ItemCode = "HELP";
    ASSERT_TRUE(item.Save());
    User.Expect("Delete all items in this Division?", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_EQ(item.RecordCount(), 1);
}
