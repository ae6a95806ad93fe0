#include "Reports.h"
#include "Windows.h"
#include "ap/Checks.h"
#include "ap/windows/frmAPCheckRegister.h"
#include "ap/windows/frmAPEditChecks.h"
#include "ap/windows/frmAPVoidCheck.h"

namespace {

class CheckWindows : public CheckRunBooks<WindowTest> {
protected:
    // 1001 ACE 980.00, 1002 BOB 1,250.50 for two invoices, 1003 voided, 1004 not processed
    CheckWindows() {
        for (const auto& [code, name] :
             {std::pair{"ACE", "Ace Lumber & Supply Company"}, {"BOB", "Bob's Plumbing"}}) {
            clsAPVendor vendor;
            vendor.Read("=", code);
            vendor.Name = name;
            vendor.Save();
        }
        Bill("ACE", "4711", {{600_usd, "200"}, {400_usd}}, 20_usd);
        Bill("BOB", "17", {{1000_usd}});
        Bill("BOB", "18", {{250.50_usd}});
        constexpr auto pay = APCheckRun::Pay;
        EXPECT_TRUE(RunOf({{"ACE", "4711", pay}, {"BOB", "17", pay}, {"BOB", "18", pay}}).Process());
        AddCheck(1003, "", 0_usd);
        AddCheck(1004, "BOB", 0_usd);
    }
    static QString Row(QWidget& window, int row) { return GridRow(Find<QTableView>(window, "Grid1"), row); }
};

} // namespace

TEST_F(CheckWindows, ACheckThatHasSettledACreditMemoIsProcessed) {
    Bill("BOB", "19", {{40_usd}});
    Bill("BOB", "20", {{-40_usd}});
    AddPayment("BOB", "19", 1005, 40_usd);
    AddPayment("BOB", "20", 1005, -40_usd);
    AddCheck(1005, "BOB", 0_usd);
    EXPECT_EQ(Row(OpenWindow<frmAPEditChecks>(), 4), u"1005|BOB|Bob's Plumbing|09/15/2010|$0.00|No");
}

TEST_F(CheckWindows, ChecksAreCorrectedAndVoidedAtOnce) {
    ReportTray tray;
    auto& window = OpenWindow<frmAPEditChecks>();
    const QPointer<QWidget> open(&window);
    Settle();
    auto& grid = Find<EntryGrid>(window, "Grid1");
    EXPECT_EQ(Row(window, 0), u"1001|ACE|Ace Lumber & Supply Company|09/15/2010|$980.00|No");
    EXPECT_EQ(Row(window, 2), u"1003||** VOID ** VOID ** VOID **|09/15/2010|$0.00|No");
    EXPECT_EQ(Row(window, 3), u"1004|BOB|Bob's Plumbing|09/15/2010|Unprocessed|No");
    EXPECT_EQ(grid.CurrentRow(), 3);
    Picture(window, QStringLiteral("frmAPEditChecks"));
    grid.GoTo(*grid.FindColumn(QStringLiteral("Printed?")), 3);
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Find(window, "btnOK").hasFocus()) << "not the button that voids";
    grid.GoTo(*grid.FindColumn(QStringLiteral("Printed?")), 0);
    Press(Qt::Key_Up);
    EXPECT_TRUE(Find(window, "btnCancel").hasFocus()) << "nor on the way back";

    grid.GoTo(*grid.FindColumn(QStringLiteral("Printed?")), 2);
    Press(Qt::Key_F2); // as a double click
    EXPECT_TRUE(Row(window, 2).endsWith(u"|Yes"));
    grid.GoTo(*grid.FindColumn(QStringLiteral("Check")), 1);
    Type(QStringLiteral("0"));
    User.Expect("Every check must have a check number.");
    Press(Qt::Key_Tab);
    Type(QStringLiteral("1001"));
    User.Expect("That check number is assigned to another check.");
    Press(Qt::Key_Tab);
    Type(QStringLiteral("1500"));
    Press(Qt::Key_Tab); // on to the date
    Type(QStringLiteral("92010"));
    Press(Qt::Key_Tab);
    Type(QStringLiteral("y"));
    Press(Qt::Key_Tab);
    EXPECT_EQ(Row(window, 1), u"1500|BOB|Bob's Plumbing|09/20/2010|$1,250.50|Yes");

    grid.GoTo(*grid.FindColumn(QStringLiteral("Check")), 0);
    User.Expect("You are voiding this check:\n\nCheck 1001, Ace Lumber & Supply Company, $980.00");
    Click(window, "btnVoid");
    EXPECT_EQ(grid.RowCount(), 3);
    WhenOpens<frmAPVoidCheck>([](frmAPVoidCheck& dialog) { Click(dialog, "btnCancel"); });
    User.Expect("Checks will NOT be voided.");
    Click(window, "btnOK");
    EXPECT_EQ(Row(window, 0), u"1001|ACE|Ace Lumber & Supply Company|09/15/2010|$980.00|No");
    EXPECT_TRUE(clsAPCheck().CheckExists(1002)) << "nothing is changed yet";

    grid.GoTo(*grid.FindColumn(QStringLiteral("Check")), 0);
    User.Expect("You are voiding this check:\n\nCheck 1001, Ace Lumber & Supply Company, $980.00");
    Click(window, "btnVoid");
    WhenOpens<frmAPVoidCheck>([this](frmAPVoidCheck& dialog) {
        TypeIn(dialog, "dcDate", QStringLiteral("100110"));
        Press(Qt::Key_Tab);
        Picture(dialog, QStringLiteral("frmAPVoidCheck"));
        TypeIn(dialog, "dcDate", QStringLiteral("083110"));
        User.Expect("You may not post to an earlier month.");
        Click(dialog, "btnOK");
        TypeIn(dialog, "dcDate", QStringLiteral("092110"));
        TypeIn(dialog, "fldDiscounts", QStringLiteral("10100"));
        for (const int answer : {AnswerCancel, AnswerYes}) {
            User.Expect("Discounts are usually posted to a credit account.  10100 () is a debit account.",
                        answer);
            Click(dialog, "btnOK");
        }
        TypeIn(dialog, "fldDiscounts", QStringLiteral("70100"));
        User.Expect("Process General Ledger postings?", AnswerYes);
        Click(dialog, "btnOK");
    });
    Click(window, "btnOK");
    EXPECT_FALSE(open);
    ASSERT_EQ(tray.Printed.size(), 3); // the checks at each OK, then the postings
    EXPECT_TRUE(tray.Printed[1].contains(u"4711") && tray.Printed[1].contains(u"980.00"))
        << tray.Printed[1].toStdString();
    EXPECT_EQ(Told, u"1 check voided: $980.00");
    EXPECT_EQ(Balance(10100), -1250.50_usd);
    EXPECT_FALSE(Stored("ACE", "4711").Paid());
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 1500));
    EXPECT_TRUE(check.Printed());
}

TEST_F(CheckWindows, ACorrectedDateLeavesAMarkThatOthersHaveSetMeanwhile) {
    auto& window = OpenWindow<frmAPEditChecks>();
    Settle();
    auto& grid = Find<EntryGrid>(window, "Grid1");
    grid.GoTo(*grid.FindColumn(QStringLiteral("Date")), 1);
    Type(QStringLiteral("92010"));
    Press(Qt::Key_Tab);
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 1002));
    check.Printed = true;
    ASSERT_TRUE(check.Save());
    Click(window, "btnOK");
    ASSERT_TRUE(check.Read("=", 1002));
    EXPECT_EQ(check.CheckDate(), QDate(2010, 9, 20));
    EXPECT_TRUE(check.Printed());
}

TEST_F(CheckWindows, WhatTheBankHasClearedIsNotPrintedAgain) {
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AP Checks" SET Printed = 1, Cleared = 1)"));
    auto& window = OpenWindow<frmAPEditChecks>();
    Settle();
    auto& grid = Find<EntryGrid>(window, "Grid1");
    grid.GoTo(*grid.FindColumn(QStringLiteral("Printed?")), 0);
    User.Expect("You can't print check 1001 again.\nThe bank has cleared it.");
    Press(Qt::Key_F2);
    EXPECT_TRUE(Row(window, 0).endsWith(u"|Yes"));
}

TEST_F(CheckWindows, AVoidedCheckLeavesTheListWhereItWas) {
    for (int check = 1005; check <= 1100; ++check) AddCheck(check, "ACE", 10_usd);
    auto& window = OpenWindow<frmAPEditChecks>();
    Settle();
    auto& grid = Find<EntryGrid>(window, "Grid1");
    grid.verticalScrollBar()->setValue(40);
    const auto clickAt = [&grid](int place) {
        const int row = grid.rowAt(place);
        const QPoint cell = grid.visualRect(grid.model()->index(row, 0)).center();
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, cell);
        Settle();
        return GridRow(grid, row).section(u'|', 0, 0);
    };
    const int place = grid.viewport()->height() / 2;
    const int number = clickAt(place).toInt();
    User.Expect("You are voiding this check:");
    Click(window, "btnVoid");
    EXPECT_EQ(clickAt(place).toInt(), number + 1);
}

TEST_F(CheckWindows, TheRegisterListsChecksAndTheirInvoices) {
    AddCheck(-1, "BOB", -20_usd); // a credit memo that was settled in older books
    ReportTray tray;
    auto& window = OpenWindow<frmAPCheckRegister>();
    EXPECT_EQ(Shown(window, "dcAP0"), u"-1");
    EXPECT_EQ(Shown(window, "dcAP1"), u"1004");
    EXPECT_EQ(Shown(window, "dcDate0"), u"09/15/2010");
    Picture(window, QStringLiteral("frmAPCheckRegister"));
    Click(window, "btnPreview");
    TypeIn(window, "dcAP0", QStringLiteral("1002"));
    TypeIn(window, "dcAP1", QStringLiteral("1001"));
    Click(window, "chkDetail");
    Click(window, "chkCleared");
    User.Expect("The starting check number is greater than the ending check number.  Flip them?", AnswerYes);
    Click(window, "btnPreview");
    ASSERT_EQ(tray.Shown.size(), 2);
    EXPECT_TRUE(tray.Shown[0].contains(u"VOID") && tray.Shown[0].contains(u"2,210.50"));
    EXPECT_EQ(tray.Shown[0].count(u"1004"), 1) << "not processed";
    EXPECT_TRUE(tray.Shown[1].contains(u"4711") && tray.Shown[1].contains(u"2,230.50"));
}
