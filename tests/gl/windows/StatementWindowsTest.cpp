/*
 * Checks the windows of the financial statements: how the income statement's period buttons and
 * month list follow each other, and which accounts and months the reports cover. The fixture
 * stores a fiscal year that ends in June, March as the open month and four accounts before a
 * window opens. Months are counted back from the open one, so row 0 is March and row 8 is July.
 * Previews are collected in Tray.Shown and printouts in Tray.Printed.
 */
#include "Reports.h"
#include "Windows.h"
#include "gl/clsGLAccount.h"
#include "gl/windows/frmGLBalanceSheet.h"
#include "gl/windows/frmGLIncomeStatement.h"

namespace {

class StatementWindowsTest : public WindowTest {
protected:
    StatementWindowsTest() {
        ControlInfo().MonthFiscalYearEnds = 6;
        ControlInfo().CurrentlyOpenMonth = 3;
        ControlInfo().Save();
        clsGLAccount account;
        for (const auto& [number, side] : {std::pair{10100, "D"}, {20100, "C"}, {30100, "C"}, {40100, "D"}}) {
            account.AddNew();
            account.Account = number;
            account.Name = QStringLiteral("Account %1").arg(number);
            account.AccountType = "P";
            account.NormalBalance = side;
            // Gives balances of 101.00, 201.00, 301.00 and 401.00. The books balance: 101 + 401 =
            // 502.00 on the debit side and 201 + 301 = 502.00 on the credit side.
            account.Balance(0) = Money(double(number) / 100);
            account.Balance(8) = 1_usd;
            account.Save();
        }
    }
    // Writes the selection as newest-oldest, so "0-2" is the open month and the two before it.
    static QString Months(const MonthList& months) {
        return QStringLiteral("%1-%2").arg(months.Newest()).arg(months.Oldest());
    }
    ReportTray Tray;
};

} // namespace

TEST_F(StatementWindowsTest, PeriodAndMonthsKeepEachOtherInStep) {
    auto& window = OpenWindow<frmGLIncomeStatement>();
    auto& months = Find<MonthList>(window, "lstMonths");
    Picture(window, QStringLiteral("frmGLIncomeStatement"));
    EXPECT_EQ(Months(months), u"0-0");
    Click(window, "rbnPeriod2"); // the ninth month of the year that began in July
    EXPECT_EQ(Months(months), u"0-8");
    Click(window, "rbnPeriod1");
    EXPECT_EQ(Months(months), u"0-2");
    const auto click = [&](int month, Qt::KeyboardModifiers modifiers) {
        // A real click goes to the viewport, where item views take their mouse events, and so
        // passes through the list's own handling of Shift. The centre of the item's rectangle is
        // already in viewport coordinates.
        QTest::mouseClick(months.viewport(), Qt::LeftButton, modifiers,
                          months.visualItemRect(months.item(month)).center());
    };
    click(1, {});
    EXPECT_EQ(Shown(window, "rbnPeriod3"), u"Yes");
    click(0, {});
    EXPECT_EQ(Shown(window, "rbnPeriod0"), u"Yes");
    // Extends the selection from row 0, clicked just before, to row 8. That is the whole year to
    // date, so the matching period button comes on by itself.
    click(8, Qt::ShiftModifier);
    EXPECT_EQ(Shown(window, "rbnPeriod2"), u"Yes");

    Click(window, "chkShowBudgets"); // a page of its own
    for (const char* unused : {"rbnType0", "chkSuppressZeros", "btnAccounts"})
        EXPECT_FALSE(Find(window, unused).isEnabled()) << unused;
    Click(window, "chkShowBudgets");
    Click(window, "rbnType0");
    Click(window, "btnPreview");
    ASSERT_EQ(Tray.Shown.size(), 1);
    EXPECT_TRUE(Tray.Shown[0].contains(u"July, 2009 through March, 2010")) << qPrintable(Tray.Shown[0]);
    EXPECT_TRUE(
        Tray.Shown[0].contains(QRegularExpression(QStringLiteral("Net income \\(loss\\) +\\(100.00\\)"))));
    Click(window, "chkShowBudgets");
    Click(window, "btnPrint");
    ASSERT_EQ(Tray.Printed.size(), 1);
    EXPECT_TRUE(Tray.Printed[0].contains(u"Comparative Income Statement"));
    months.clearSelection();
    User.Expect(QStringLiteral("Please select a month for the report."));
    Click(window, "btnPreview");

    clsControlInfo().Update(
        [](clsControlInfo& theirs) { theirs.CurrentlyOpenMonth = 4; }); // a colleague's close
    OpenWindow<frmGLBalanceSheet>();
    Click(window, "rbnPeriod2");
    Click(window, "btnPreview");
    // This is still the income statement window, with budgets ticked, and that report writes its
    // dates without commas. The year to date now reaches April, although the window was opened
    // while March was the open month.
    EXPECT_TRUE(Tray.Shown.last().contains(u"July 2009 through April 2010")) << qPrintable(Tray.Shown.last());
}

TEST_F(StatementWindowsTest, TheOtherReportsPrintFromTheirWindows) {
    auto& window = OpenWindow<frmGLBalanceSheet>();
    Picture(window, QStringLiteral("frmGLBalanceSheet"));
    Find<RangeButton>(window, "btnAccounts").SetList(QStringLiteral("10000-10999"));
    Click(window, "btnPreview");
    ASSERT_EQ(Tray.Shown.size(), 1);
    EXPECT_TRUE(Tray.Shown[0].contains(u"10100") && !Tray.Shown[0].contains(u"20100"))
        << qPrintable(Tray.Shown[0]);
    for (const char* command : {"mnuGLChartOfAccounts", "mnuGLTrialBalance"}) {
        CommandOf(QString::fromLatin1(command))();
        Window* report = OpenWindows().last();
        Picture(*report, QString::fromLatin1(command));
        Click(*report, "btnPreview");
        EXPECT_TRUE(Tray.Shown.last().contains(u"10100")) << command;
        Find<RangeButton>(*report, "btnAccounts").SetList(QStringLiteral("10000-10999"));
        Click(*report, "btnPreview");
        // The first letter is left out so that both "Accounts" and "accounts" match.
        EXPECT_TRUE(Tray.Shown.last().contains(u"ccounts 10000-10999")) << command;
    }
}
