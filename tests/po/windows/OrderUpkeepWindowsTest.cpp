#include "Hurried.h"
#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/clsAPVendor.h"
#include "jc/JobCost.h"
#include "po/PurchaseOrderEdit.h"

namespace {

class OrderUpkeepWindowsTest : public JobCostBooks<WindowTest> {
protected:
    OrderUpkeepWindowsTest() {
        for (const char* code : {"ACE", "BOB"}) {
            clsAPVendor vendor;
            vendor.AddNew();
            vendor.Vendor = code;
            vendor.Name = QStringLiteral("%1 Lumber & Sons").arg(QLatin1String(code));
            EXPECT_TRUE(vendor.Save());
        }
        Enter("7");
        Enter("8");
    }
    // 10 x 25.00 with 8 % tax and 2 % freight
    static void Enter(const char* number) {
        PurchaseOrderEdit edit;
        ASSERT_TRUE(edit.Open(QString::fromLatin1(number)));
        edit.Order.Vendor = "ACE";
        edit.Order.Job = "200";
        edit.Order.Category = "100";
        edit.Order.Class = "M";
        edit.Order.GLAccount = 50100;
        edit.Order.OverrunBudget = true;
        edit.Totals.TaxRate = 8;
        edit.Totals.FreightRate = 2;
        edit.Line.AddNew();
        edit.Line.Number = edit.Order.Number();
        edit.Line.LineNo = 1;
        edit.Line.Division = "1";
        edit.Line.ItemCode = "STUD";
        edit.Line.Category = "100";
        edit.Line.UnitCost = 25_usd;
        edit.Line.QuantityOrdered = 10;
        edit.Line.ExtendedCost = 250_usd;
        ASSERT_TRUE(edit.Line.Save());
        ASSERT_EQ(edit.Missing(), PurchaseOrderEdit::Nothing);
        ASSERT_TRUE(edit.Save());
    }
    static void NumberBySystem() {
        clsControlInfo& information = ControlInfo();
        information.POForceAutonumbering = true;
        information.PONumberingBase = "S";
        information.POSystemBasedSequencing = 7;
        ASSERT_TRUE(information.Save());
    }
    static QWidget& Opened(const char* menuItem) {
        CommandOf(QString::fromLatin1(menuItem))();
        Settle();
        return *OpenWindows().last();
    }
    static void Issue(const char* number) {
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", number));
        order.Status = POStatuses::Issued;
        order.IsProcessed = "1";
        order.DateIssued = QDate(2010, 9, 20);
        ASSERT_TRUE(order.Save());
    }
    static QString Order(const char* number) {
        clsPOPending order;
        if (!order.Read("=", number)) return QStringLiteral("gone");
        return QStringList{order.Status(), order.Vendor().trimmed(),
                           order.PORevision().NetAmount().ToText({})}
            .join(u' ');
    }
    ReportTray Tray;
};

} // namespace

TEST_F(OrderUpkeepWindowsTest, RepricingShowsWhatTheRatesComeTo) {
    QWidget& window = Opened("mnuPORepricePendings");
    EXPECT_FALSE(Find(window, "btnReprice").isEnabled());
    EXPECT_EQ(Shown(window, "lblOldNet"), u"$275.00");
    User.Expect("Vendor Not on file.");
    TypeIn(window, "fldVendor", "BOX");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"fldVendor");
    TypeIn(window, "fldVendor", "BOB");
    TypeIn(window, "fldTaxRate", "6.25");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldTaxRate"), u"6.2500%") << "its amount was only passed";
    TypeIn(window, "fldTaxAmount", "12.50");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldTaxRate"), u"5.0000%");
    TypeIn(window, "fldDiscountRate", "2");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "lblNewNet"), u"$267.50") << "freight stays";
    EXPECT_EQ(Shown(window, "fldDiscountAmount"), u"$5.35");
    Picture(window, QStringLiteral("frmPORepricePendings"));
    Find(window, "optAudit").findChildren<QRadioButton*>()[0]->click();
    User.Expect("so all will be repriced.", AnswerYes);
    Click(window, "btnReprice");
    EXPECT_EQ(Order("7") + u'|' + Order("8"), u"0 BOB 267.50|0 BOB 267.50");
    EXPECT_EQ(Tray.Printed.size(), 1);
    EXPECT_EQ(Shown(window, "fldTaxRate"), u"");
    EXPECT_FALSE(Find(window, "btnReprice").isEnabled());
}

TEST_F(OrderUpkeepWindowsTest, OrdersAreNotRepricedAgainWhateverFailsAfterThat) {
    const QPointer<QWidget> window = &Opened("mnuPORepricePendings");
    TypeIn(*window, "fldTaxRate", "5");
    BusyColleague bob;
    bob.StandsStillAfter(R"(SELECT max("Tax Rate") = 5 FROM "PO Revisions")");
    User.Expect("so all will be repriced.", AnswerYes);
    User.Expect(InUse + QStringLiteral("\n\n") + WorkIsSaved, AnswerCancel);
    Click(*window, "btnReprice");
    EXPECT_FALSE(window);
}

TEST_F(OrderUpkeepWindowsTest, ACopyIsNumberedByTheUser) {
    QWidget& window = Opened("mnuPOCloning");
    User.Expect("PO not on file.");
    TypeIn(window, "fldOriginal", "77");
    Press(Qt::Key_Tab);
    TypeIn(window, "fldOriginal", "7");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Shown(window, "txtOriginal").contains(QStringLiteral("ACE, 200")));
    User.Expect("Missing new PO's number.");
    Click(window, "btnCopy");
    User.Expect("PO already on file.");
    TypeIn(window, "fldNumber", "8");
    Press(Qt::Key_Tab);
    TypeIn(window, "fldNumber", "9");
    Press(Qt::Key_Tab);
    Picture(window, QStringLiteral("frmPOCloning-typed"));
    Click(window, "btnCopy");
    EXPECT_EQ(Order("9"), u"0 ACE 275.00");
    EXPECT_TRUE(Tray.Printed.isEmpty());
}

TEST_F(OrderUpkeepWindowsTest, CopiesAreNumberedByTheSystem) {
    NumberBySystem();
    QWidget& window = Opened("mnuPOCloning");
    EXPECT_FALSE(Find(window, "btnCopy").isEnabled());
    TypeIn(window, "fldVendor", "BOB");
    TypeIn(window, "fldSalesTax", "0");
    Press(Qt::Key_Tab);
    Picture(window, QStringLiteral("frmPOCloning"));
    User.Expect("so all will be copied.", AnswerNo);
    Click(window, "btnCopy");
    EXPECT_FALSE(clsPOPending().Read("=", "9"));
    User.Expect("so all will be copied.", AnswerYes);
    Click(window, "btnCopy");
    EXPECT_EQ(Order("9") + u'|' + Order("10"), u"0 BOB 255.00|0 BOB 255.00");
    EXPECT_EQ(Tray.Printed.size(), 1);
}

TEST_F(OrderUpkeepWindowsTest, OrdersAreClosedRemovedAndTheirLogRebuilt) {
    Issue("7");
    QWidget& cancel = Opened("mnuPOCancelQties");
    Picture(cancel, QStringLiteral("frmPOCancelOpenQ"));
    const auto hurry = [](QWidget& window, const char* button) {
        const Hurried enter;
        Click(window, button);
        ASSERT_EQ(enter.Asked.size(), 1);
        EXPECT_TRUE(enter.Asked[0].endsWith(u"\n\nThis affects 1 purchase order."))
            << qPrintable(enter.Asked[0]);
    };
    hurry(cancel, "btnProcess");
    EXPECT_EQ(Order("7"), u"2 ACE 275.00");
    User.Expect("Do you wish to continue?", AnswerYes);
    Click(cancel, "btnProcess");
    EXPECT_EQ(Order("7"), u"4 ACE 0.00");
    Click(cancel, "btnExit");

    QWidget& remove = Opened("mnuPORemove");
    Picture(remove, QStringLiteral("frmPORemove"));
    TypeIn(remove, "fldEnding", "1/1/2000");
    Press(Qt::Key_Tab);
    User.Expect("Invalid Issued Date Range.");
    Click(remove, "btnRemove");
    TypeIn(remove, "fldEnding", "12/31/2010");
    Press(Qt::Key_Tab);
    hurry(remove, "btnRemove");
    EXPECT_EQ(Order("7"), u"4 ACE 0.00");
    User.Expect("remove All Issued POs", AnswerYes);
    Click(remove, "btnRemove");
    EXPECT_EQ(Order("7") + u'|' + Order("8"), u"gone|0 ACE 275.00");
    Click(remove, "btnExit");

    QWidget& rebuild = Opened("mnuPORebuildLog");
    Picture(rebuild, QStringLiteral("frmPORebuildLog"));
    const QPointer<QWidget> open(&rebuild);
    Click(rebuild, "btnRebuild");
    EXPECT_TRUE(!open || !open->isVisible());
}
