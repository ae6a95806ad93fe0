#include "po/windows/frmPOProcess.h"

#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/clsAPVendor.h"
#include "po/clsPOPending.h"

namespace {

class IssueWindowTest : public WindowTest {
protected:
    static void AddOrder(const char* number, const char* type) {
        clsPOPending order;
        order.AddNew();
        order.Number = number;
        order.POType = type;
        order.Status = POStatuses::Pending;
        order.IsProcessed = "0";
        order.Vendor = "ACE";
        order.Job = "200";
        order.FormName = "Pozf525.rpt";
        ASSERT_TRUE(order.Save());
        clsPOPendingLine line;
        line.AddNew();
        line.Number = number;
        line.LineNo = 1;
        line.Category = "100";
        line.QuantityOrdered = 1;
        line.NetAmount = line.AdjustedNet = 250_usd;
        ASSERT_TRUE(line.Save());
    }
    static QString Status(const char* number) {
        clsPOPending order;
        order.Read("=", number);
        return order.Status();
    }
    ReportTray Tray;
};

} // namespace

TEST_F(IssueWindowTest, IssuesWhatIsChosenAndPrintsItAgain) {
    AddOrder("7", "S");
    AddOrder("8", "C");
    AddOrder("9", "V");
    ColleagueMovesProcessingDate({2010, 9, 20});
    auto& window = OpenWindow<frmPOProcess>();
    Picture(window, QStringLiteral("frmPOProcess"));
    EXPECT_EQ(Shown(window, "DateCombo1"), u"09/20/2010");
    EXPECT_FALSE(Find(window, "btnReprint").isEnabled());
    const auto choose = [&](const char* group, int index) {
        const auto options = Find(window, group).findChildren<QRadioButton*>();
        ASSERT_GT(options.size(), index);
        options[index]->click();
        Settle();
    };
    choose("optAction", 1);
    choose("optTypes", 2);
    Click(window, "btnProcess");
    EXPECT_EQ(Status("7") + Status("8") + Status("9"), u"200");
    ASSERT_EQ(Tray.Printed.size(), 1) << "the audit report";
    EXPECT_EQ(Told, u"1 purchase order issued: $250.00");

    choose("optAction", 2);
    EXPECT_EQ(window.windowTitle(), u"Purchase Order: Reprint Issued");
    EXPECT_FALSE(Find(window, "btnProcess").isEnabled());
    const CodeList issued = ListOf(Codes::PurchaseOrders, {.WhatPO = 2});
    ASSERT_EQ(issued.size(), 1);
    EXPECT_EQ(issued[0].Code.trimmed(), u"7");
    User.Expect(QStringLiteral("Form F525"), AnswerOK);
    Click(window, "btnReprint");
    EXPECT_EQ(Tray.Printed.size(), 2);
    EXPECT_TRUE(Find(window, "btnProcess").isEnabled());
}
