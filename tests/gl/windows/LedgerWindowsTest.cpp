/*
 * Drives the preview, account detail, detail batch and merge windows of the ledger through their
 * controls and checks the text of the reports they show. The fixture sets up three accounts and
 * can process September and October 2010, which leaves an archive of each month in the test
 * folder. A message or question is announced with User.Expect before the click that raises it.
 * Reports land in Tray, where HasLine searches the newest one, and windows stay open, so later
 * steps build on what earlier clicks left.
 */
#include "Reports.h"
#include "Windows.h"
#include "gl/GLBooks.h"
#include "gl/GLProcess.h"
#include "gl/windows/MonthList.h"
#include "gl/windows/frmGLMerge.h"
#include "shared/window/ReportWindow.h"

namespace {

class LedgerWindowsTest : public GLBooks<WindowTest> {
protected:
    LedgerWindowsTest() {
        AddAccount(10100, "D", 500_usd);
        AddAccount(40100, "D", 0_usd);
        AddAccount(20100, "C", 0_usd);
        for (int number : {10100, 20100, 40100})
            CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Accounts" )"
                                                     R"(SET Name = ? WHERE Account = ?)"),
                                      {QStringLiteral("Account %1").arg(number), number});
    }
    // Closes September with a batch of its own and opens October.
    void ProcessTwoMonths() {
        // Both months get the same four postings. 40100 takes 70 + 20 = 90.00, set against 70.00
        // on 20100 and 20.00 on 10100, so 10100 goes from 500.00 to 480.00 in September and to
        // 460.00 in October.
        for (const QDate& date : {QDate(2010, 9, 15), QDate(2010, 10, 5)}) {
            ControlInfo().CurrentlyOpenMonth = short(date.month());
            ControlInfo().MayChangeGLOpenMonth = true;
            ControlInfo().Save();
            Post("AP", 40100, 70_usd, date, "Lumber");
            Post("AP", 20100, 70_usd, date, "Payable");
            Post("GJ", 10100, -20_usd, date, "Bank charge");
            Post("GJ", 40100, 20_usd, date, "Bank charge");
            ASSERT_TRUE(ProcessGLPostings(2, 0, 0, 2));
            // Copied after September is processed and before October is, so 1st Previous Month
            // keeps September's ending balance, 480.00 for 10100, while October goes on changing
            // Current Month.
            if (date.month() == 9)
                CompanyDatabase().Execute(
                    QStringLiteral(R"(UPDATE "GL Accounts" SET "1st Previous Month" = "Current Month")"));
        }
        // Typed for August; an entry of September has brought it again.
        CompanyDatabase().Execute(QStringLiteral(
            R"(UPDATE "GL Accounts" SET "2nd Previous Month" = 5000000 WHERE Account = 20100)"));
    }
    // Takes the last open window as the one the command opened; the reference holds only as long
    // as that window exists.
    QWidget& OpenFrom(const char* command) {
        CommandOf(QString::fromLatin1(command))();
        return *OpenWindows().last();
    }
    // Needs at least one report in Tray. In the patterns " +" means one or more spaces, which
    // leaves the column widths free.
    bool HasLine(const char* pattern) {
        return Tray.Shown.last().contains(QRegularExpression(QString::fromLatin1(pattern)));
    }
    ReportTray Tray;
};

} // namespace

TEST_F(LedgerWindowsTest, ThePreviewShowsWaitingPostingsOfTheChosenSourcesAndMonth) {
    QWidget& window = OpenFrom("mnuGLPreview");
    Picture(window, QStringLiteral("frmGLPreview"));
    Click(window, "chkAllMonths");
    User.Expect(QStringLiteral("There are no postings to process."));
    Click(window, "btnPreview");
    Click(window, "chkAllMonths");
    Post("AP", 40100, 70_usd);
    Post("GJ", 10100, 20_usd);
    Post("AP", 40100, 5_usd, QDate(2010, 11, 1));
    // Switches GJ off, so its 20.00 drops out; the 5.00 belongs to November, and 70.00 is left for
    // September.
    Click(window, "GJ");
    Click(window, "btnPreview");
    ASSERT_EQ(Tray.Shown.size(), 1);
    EXPECT_TRUE(HasLine("Modules: AP, AR, PR\n") && HasLine("Month: 9/2010")) << qPrintable(Tray.Shown[0]);
    EXPECT_TRUE(HasLine("All postings +70.00 ")) << qPrintable(Tray.Shown[0]);
    TypeIn(window, "fldYear", QStringLiteral("8"));
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldYear"), u"2008");
    User.Expect(QStringLiteral("There are no postings to process in the range you selected."));
    Click(window, "btnPreview");
    TypeIn(window, "fldMonth", QStringLiteral("13"));
    User.Expect(QStringLiteral("Please enter a posting month between 1 and 12."));
    Click(window, "btnPreview");
    // With all months chosen, the month 13 and the year 2008 still in the fields no longer matter.
    // GJ is still off, hence 70 + 5 = 75.00.
    Click(window, "chkAllMonths");
    Click(window, "btnPreview");
    EXPECT_TRUE(HasLine("All of Nov 2010 +5.00") && HasLine("All postings +75.00"))
        << qPrintable(Tray.Shown.last());
}

TEST_F(LedgerWindowsTest, DetailAndBatchesReadTheArchivesOfAMonthOrARange) {
    ProcessTwoMonths();
    const QString wait = QStringLiteral("Do you want to wait?");
    QWidget& detail = OpenFrom("mnuGLAccountDetail");
    Picture(detail, QStringLiteral("frmGLAccountDetail"));
    Click(detail, "btnPreview");
    EXPECT_TRUE(HasLine("Includes postings from October 2010\n")) << qPrintable(Tray.Shown.last());
    EXPECT_TRUE(HasLine("10100  Account 10100 +Beginning balance 480.00")) << qPrintable(Tray.Shown.last());
    EXPECT_TRUE(HasLine("Ending balance 460.00"));
    auto& months = Find<MonthList>(detail, "lstMonths");
    months.Choose(0, 4); // only two of the five have an archive
    Find<RangeButton>(detail, "btnAccounts").SetList(QStringLiteral("40000-49999"));
    User.Expect(wait, AnswerYes);
    Click(detail, "btnPreview");
    EXPECT_TRUE(HasLine("Sep 2010 +90.00") && HasLine("All accounts +180.00") &&
                HasLine("Includes postings from September 2010 to October 2010\n"))
        << qPrintable(Tray.Shown.last());
    EXPECT_FALSE(Tray.Shown.last().contains(u"10100"));
    Find<RangeButton>(detail, "btnAccounts").SetList(QStringLiteral("20100"));
    User.Expect(wait, AnswerYes);
    Click(detail, "btnPreview");
    // Two postings of 70.00 make the 140.00, so the beginning must be 0.00. The amount written to
    // 2nd Previous Month for this account must not appear as its beginning balance.
    EXPECT_TRUE(HasLine("Beginning balance 0.00") && HasLine("Ending balance 140.00"))
        << qPrintable(Tray.Shown.last());
    // A July archive puts a gap between archived months. Only August is named as missing: June is
    // in the chosen range too, but lies before the oldest archive.
    const QString july = Folder.filePath(QStringLiteral("Jul10-1.mdb"));
    ASSERT_TRUE(QFile::copy(Folder.filePath(QStringLiteral("Sep10-1.mdb")), july));
    User.Expect(wait, AnswerYes);
    Click(detail, "btnPreview");
    EXPECT_TRUE(HasLine("Not included, because the archive is missing: August 2010\n"))
        << qPrintable(Tray.Shown.last());
    QFile::remove(july);
    // Row 7 is March, seven months before October, and has no archive. A single month raises no
    // question about waiting.
    months.Choose(7, 7);
    User.Expect(QStringLiteral("There are no postings on file in that date range for those accounts."));
    Click(detail, "btnPreview");

    QWidget& batches = OpenFrom("mnuGLDetailBatches");
    Find<MonthList>(batches, "lstMonths").Choose(0, 1);
    User.Expect(wait, AnswerNo);
    Click(batches, "btnPreview");
    User.Expect(wait, AnswerYes);
    Click(batches, "btnPreview");
    EXPECT_TRUE(HasLine("All batches of Sep 2010 +90.00 +90.00") && HasLine("All batches +180.00 +180.00"))
        << qPrintable(Tray.Shown.last());

    // Somebody else closes October: the window still reports it, with the balance before it.
    months.Choose(0, 0);
    Find<RangeButton>(detail, "btnAccounts").SetList({});
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "Control Information" SET "Currently open month" = 11)"));
    Click(detail, "btnPreview");
    // October moves from row 0 to row 1, and the selection follows it. The statement above moved
    // the month but no balances, so 1st Previous Month, still 480.00, now counts as October's end;
    // taking back October's -20.00 gives 500.00.
    EXPECT_EQ(months.Newest(), 1);
    EXPECT_TRUE(HasLine("Includes postings from October 2010\n") && HasLine("Beginning balance 500.00"))
        << qPrintable(Tray.Shown.last());
}

TEST_F(LedgerWindowsTest, TheWizardMergesTheCopiesThatTheUserChooses) {
    ProcessTwoMonths();
    const QString primary = Folder.filePath(QStringLiteral("Sep10-1.mdb"));
    for (const char* folder : {"a", "b"}) {
        const QString copy = Folder.filePath(QString::fromLatin1(folder) + QStringLiteral("/Sep10-1.mdb"));
        QDir(Folder.path()).mkpath(QString::fromLatin1(folder));
        ASSERT_TRUE(QFile::copy(primary, copy));
        // Gives the postings of each copy a reference of their own, so that they differ from those
        // in the primary archive and in the other copy.
        Database(copy).Execute(QStringLiteral(R"(UPDATE "GL Postings" SET Reference = ?)"), {folder});
    }
    auto& window = OpenWindow<frmGLMerge>();
    // Must be set before the first step, so that the search finds the copies made here and nothing
    // else on the computer.
    window.SearchIn = QStringList{Folder.path()};
    Picture(window, QStringLiteral("frmGLMerge"));
    Click(window, "btnNext");
    Picture(window, QStringLiteral("frmGLMerge-month"));
    User.Expect(QStringLiteral("No other archive files were found on your computer."));
    Click(window, "btnNext"); // October
    Find<QListWidget>(window, "lstMonths").setCurrentRow(1);
    Click(window, "btnNext");
    Picture(window, QStringLiteral("frmGLMerge-found"));
    User.Expect(QStringLiteral("You must select one or more archive files"));
    Click(window, "btnNext");
    Find<QListWidget>(window, "lstFound").setCurrentRow(1);
    Click(window, "btnNext");
    Picture(window, QStringLiteral("frmGLMerge-confirm"));
    Click(window, "btnNext");
    Picture(window, QStringLiteral("frmGLMerge-merged"));
    EXPECT_TRUE(Shown(window, "txtRenamed").endsWith(u"b/Sep10-1.GL"));
    // Four postings of its own and four from b. The copy in a was not chosen and keeps its four.
    EXPECT_EQ(Archived("Sep10-1.mdb"), 8);
    EXPECT_EQ(Archived("a/Sep10-1.mdb"), 4);
    Click(window, "btnCancel");
    EXPECT_TRUE(OpenWindows().isEmpty());
}
