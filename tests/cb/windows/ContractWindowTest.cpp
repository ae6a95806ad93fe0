#include "ReportWindows.h"
#include "ar/Receivables.h"
#include "cb/PaymentRequests.h"
#include "cb/windows/frmCBInformation.h"

class ContractWindowTest : public Receivables<WindowTest> {
protected:
    static QString Line(QWidget& window, int row) {
        return GridRow(Find<QAbstractItemView>(window, "gridCB"), row);
    }
};

TEST_F(ContractWindowTest, FollowsWhatIsTypedInTheSchedule) {
    frmCBInformation& window = OpenWindow<frmCBInformation>();
    TypeIn(window, "fldCustomer", "12");
    Press(Qt::Key_Tab);
    Type("7");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "txtRetainageInvoice"), "CB00000700");
    TypeIn(window, "fldProject", "12");
    TypeIn(window, "fldFrom", "030110");
    TypeIn(window, "fldTo", "033110");
    TypeIn(window, "fldDue", "043010");
    TypeIn(window, "fldWIPRate", "10");
    TypeIn(window, "fldMaterialsRate", "5");
    Press(Qt::Key_Tab);
    Find(window, "gridCB").setFocus();
    Settle();
    for (const char* cell : {"1", "", "", "Foundation", "10000", "2000", "", "500", "30"}) {
        Type(cell);
        Press(Qt::Key_Tab);
    }
    Press(Qt::Key_Down);
    EXPECT_EQ(Line(window, 0), "    1||N|Foundation|$10,000.00|$2,000.00|$500.00|$500.00|30.00%|$3,000.00|"
                               "$7,000.00|$275.00");
    EXPECT_EQ(Shown(window, "txtBalance"), "$7,275.00");
    Picture(window, "contract");
    Click(window, "btnSave");
    clsCBInformation contract;
    ASSERT_TRUE(contract.Read("=", "12", "7"));
    contract.InitTotals();
    EXPECT_EQ(contract.ActualPayment, 2725_usd);
    EXPECT_EQ(contract.ProjectNo(), "0012");
}

// On the demonstration's way: a second line, typed retainage, too much work, the other windows.
TEST_F(ContractWindowTest, LetsTheRetainageBeTyped) {
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
    edit.Contract.WIPRetainage = 10;
    edit.Line.Customer = "12";
    edit.Line.Contract = "7";
    edit.Line.ItemNo = "1";
    edit.Line.ScheduledValue = 1000_usd;
    edit.Line.WIPThisPeriod = 500_usd;
    edit.Line.Retainage = 50_usd;
    ASSERT_TRUE(edit.Line.Save());
    ASSERT_TRUE(edit.Save());
    frmCBInformation& window = OpenWindow<frmCBInformation>();
    ASSERT_TRUE(window.OpenKey({QStringLiteral("12"), QStringLiteral("7")}));
    auto& grid = Find<EntryGrid>(window, "gridCB");
    Click(window, "gridCB");
    grid.GoTo(*grid.FindColumn(QStringLiteral("Retainage")), 0);
    Settle();
    User.Expect("Do you wish to proceed with this new Method?", AnswerYes);
    Type("7");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldWIPRate"), "0.00%");
    grid.GoTo(*grid.FindColumn(QStringLiteral("WIP this Period")), 0);
    User.Expect("Item 1 is Over Budget. Do you wish to keep input?", AnswerNo);
    Type("1500");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Line(window, 0), "    1||N||$1,000.00|$0.00|$500.00|$0.00|50.00%|$500.00|$500.00|$7.00");
}
