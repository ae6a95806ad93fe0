/*
 * Drives the craft grid and the dialog for a missing craft by keys and clicks, then reads the
 * stored crafts back. The fixture stores complete crafts to begin with. What the user is to be
 * told is announced with User.Expect before the step that raises it, so those two must keep their
 * order.
 */
#include "Windows.h"
#include "pr/clsPRTimeCardHeader.h"
#include "pr/windows/frmPRCraft.h"

namespace {

class CraftTest : public WindowTest {
protected:
    void Add(const char* code, const char* description) {
        clsPRCraft craft;
        craft.AddNew();
        craft.Craft = code;
        craft.Description = description;
        craft.Unit = "hour";
        craft.RegularRate = 24_usd;
        craft.OvertimeRate = 36_usd;
        craft.PremiumRate = 48_usd;
        EXPECT_TRUE(craft.Save());
    }
};

} // namespace

TEST_F(CraftTest, CraftsAreEnteredWholeAndKeptWhileTimeCardsNameThem) {
    Add("CARP", "Carpenter");
    Add("ROOF", "Roofer");
    clsPRTimeCardHeader card;
    card.AddNew();
    card.Employee = "12";
    card.Process = clsPRTimeCardHeader::Waiting;
    card.Detail.Add().Craft = "CARP";
    ASSERT_TRUE(card.Save());

    auto& window = OpenWindow<frmPRCraft>();
    auto& grid = Find<EntryGrid>(window, "gridCrafts");
    Click(window, "gridCrafts");
    // Only CARP is on the time card, so the first delete is refused. The second takes ROOF and
    // leaves one row.
    User.Expect("This craft has been used on time cards.");
    Press(Qt::Key_Delete, Qt::ControlModifier);
    Press(Qt::Key_Down);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(grid.RowCount(), 1);

    Type("7");
    Press(Qt::Key_Tab);
    Type("Mason");
    Press(Qt::Key_Tab);
    Type("hour");
    Press(Qt::Key_Tab);
    Type("25.5");
    Press(Qt::Key_Tab);
    // The last two rates are still empty, so Up is refused and 38.25 goes into the field where the
    // focus stayed.
    User.Expect("You must fill all fields before leaving the line.");
    Press(Qt::Key_Up);
    Type("38.25");
    Press(Qt::Key_Tab);
    Type("51");
    Picture(window, QStringLiteral("crafts"));
    Click(window, "btnOK");

    clsPRCraft craft;
    EXPECT_FALSE(craft.Read("=", "ROOF"));
    ASSERT_TRUE(craft.Read("=", "7"));
    // A number is stored right-aligned in four places, yet Read finds it by the bare "7".
    EXPECT_EQ(craft.Craft(), "   7");
    EXPECT_EQ(craft.PremiumRate(), 51_usd);
}

TEST_F(CraftTest, AMissingCraftIsAddedOnTheSpot) {
    WhenOpens<frmAddCraft>([this](frmAddCraft& add) {
        User.Expect("You must enter all fields for the craft.");
        TypeIn(add, "fldDescription", "Painter");
        Click(add, "btnOK");
        // The focus goes to the first empty field, so "hour" needs no click.
        EXPECT_EQ(Focus()->objectName(), u"fldUnit");
        Type("hour");
        TypeIn(add, "fldRegular", "22");
        TypeIn(add, "fldOvertime", "33");
        TypeIn(add, "fldPremium", "44");
        Picture(add, QStringLiteral("addcraft"));
        Click(add, "btnOK");
    });
    frmAddCraft("PNT").Run();
    clsPRCraft craft;
    ASSERT_TRUE(craft.Read("=", "PNT"));
    EXPECT_EQ(craft.OvertimeRate(), 33_usd);
}
