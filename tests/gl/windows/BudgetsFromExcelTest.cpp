/*
 * Drives the window that imports account budgets from a workbook, in the role of a user who opens
 * a file, confirms where accounts and amounts begin and presses Next until the budgets are stored.
 * The fixture starts from books open at March 2010 with three posting accounts whose budgets all
 * stand at $7.00, so a month that was left alone still shows $7.00 afterwards. A test writes its
 * sheets with Choose, tells User which message to expect before the click that raises it, and
 * reads the stored result back with Budgets.
 */
#include "Windows.h"
#include "Workbooks.h"
#include "gl/clsGLAccount.h"
#include "gl/windows/frmGLBudgetsFromExcel.h"
#include <QTemporaryDir>

namespace {

class BudgetsFromExcelTest : public WindowTest {
protected:
    BudgetsFromExcelTest() {
        // The expected offsets hang on this month, and so does the first month the window
        // proposes, January 2011. Moving it shifts nearly all figures below.
        ControlInfo().CurrentlyOpenMonth = 3;
        ControlInfo().CompanyDate = QDate(2010, 3, 15);
        ControlInfo().Save();
        clsGLAccount account;
        for (int number : {40100, 40200, 40300}) {
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            // Offsets 23 down to -24 are April 2008 to March 2012, the same limits that the
            // messages about the year quote.
            for (int month = -24; month < 24; ++month) account.Budget(month) = 7_usd;
            account.Save();
        }
    }
    // Writes the sheets to a workbook and opens it through the window's file dialog. The file name
    // is fixed, so a later call in the same test writes to the same path.
    void Choose(QWidget& window, const QList<std::pair<QString, QString>>& sheets) {
        const QString file = Folder.filePath(QStringLiteral("budgets.xlsx"));
        WriteWorkbook(file, sheets);
        // The handler has to be in place before the click, since the dialog appears during it. It
        // holds its own copy of the file name because it runs later.
        WhenOpens<QFileDialog>([file](QFileDialog& dialog) {
            auto* name = dialog.findChild<QLineEdit*>();
            name->setFocus();
            name->setText(file);
            Press(Qt::Key_Return);
        });
        Click(window, "btnOpen");
    }
    // Reads the account afresh, so it shows what was stored and not what a window holds. Months
    // count backwards from the open one: 2 is January 2010, 0 is March 2010, -10 is January 2011
    // and -24 is March 2012. An unknown account fails the test but doesn't end it, as a function
    // with a result can't use ASSERT_TRUE.
    static QString Budgets(int number, std::initializer_list<int> months) {
        clsGLAccount account;
        EXPECT_TRUE(account.IsGLPostingAccount(number));
        QStringList texts;
        for (int month : months) texts << account.Budget(month)().ToText();
        return texts.join(u' ');
    }
    // Builds a row without a number, so its place in the sheet follows from its place in the text.
    // An empty string still takes up a column: {"40100", "", "2"} puts the 2 into column C. Cells
    // go into the XML unescaped and must not contain < or &.
    static QString Row(const QStringList& cells) {
        QString xml;
        for (const QString& cell : cells)
            xml += cell.isEmpty() ? QStringLiteral("<c/>") : "<c t=\"str\"><v>" + cell + "</v></c>";
        return "<row>" + xml + "</row>";
    }
    QTemporaryDir Folder;
};

// Fills row 1, so the unnumbered row that follows it in a sheet is row 2 and the first account is
// expected in A2.
const QString Heading = QStringLiteral("<row r=\"1\"><c t=\"str\"><v>Account</v></c></row>");

} // namespace

TEST_F(BudgetsFromExcelTest, ARowReplacesTheBudgetsOfItsMonths) {
    auto& window = OpenWindow<frmGLBudgetsFromExcel>();
    Picture(window, QStringLiteral("frmGLBudgetsFromExcel"));
    User.Expect(QStringLiteral("Please select a workbook before proceeding."));
    Click(window, "btnNext");
    // Covers the ways an amount can be written: text with a dollar sign, plain numbers, a minus
    // sign and parentheses for a negative one. The empty cell stands for May 2010, and account
    // 99999 isn't on file.
    Choose(window, {{"Budgets",
                     Heading + "<row><c><v>40100</v></c><c t=\"str\"><v>$100.00</v></c><c><v>200</v></c>"
                               "<c><v>-300</v></c><c t=\"str\"><v>(400.00)</v></c><c/><c><v>600</v></c></row>"
                               "<row><c><v>99999</v></c><c><v>1</v></c></row>"}});
    Picture(window, QStringLiteral("frmGLBudgetsFromExcel-places"));
    EXPECT_EQ(Shown(window, "fldAccountCell"), u"A2");
    EXPECT_EQ(Shown(window, "fldBudgetCell"), u"B2");
    EXPECT_EQ(Shown(window, "fldMonth") + Shown(window, "fldYear"), u"January2011");
    // Each pass spoils one field and expects Next to be refused. B6 fails because the account cell
    // is in row 2; January 2008 and January 2013 lie outside the months on file. The first entry
    // names std::tuple and thereby gives the others their type.
    for (const auto& [field, text, message] :
         {std::tuple{"fldBudgetCell", "12", "Please enter a valid cell code"},
          {"fldBudgetCell", "B6", "must be on the same row"},
          {"fldYear", "2008", "The earliest month on file is April, 2008."},
          {"fldYear", "2013", "The last month for budgets is March, 2012."}}) {
        TypeIn(window, field, QString::fromLatin1(text));
        User.Expect(QString::fromLatin1(message));
        Click(window, "btnNext");
        // Puts the cell right again, so that the next pass meets its own message and not the one
        // before. The year needs no such step, as it is typed anew.
        TypeIn(window, "fldBudgetCell", QStringLiteral("B2"));
    }
    TypeIn(window, "fldYear", QStringLiteral("2010"));
    Click(window, "btnNext");
    Picture(window, QStringLiteral("frmGLBudgetsFromExcel-ready"));
    User.Expect(QStringLiteral("were left out, because they are not on file:\n99999"));
    Click(window, "btnNext");
    EXPECT_TRUE(OpenWindows().isEmpty());
    // January 2010 is offset 2, so $100.00 to -$400.00 fill offsets 2 to -1. The empty cell leaves
    // May at $7.00, and $600.00 goes to June, offset -3.
    EXPECT_EQ(Budgets(40100, {3, 2, 1, 0, -1, -2, -3}),
              u"$7.00 $100.00 $200.00 -$300.00 -$400.00 $7.00 $600.00");
    EXPECT_EQ(Budgets(40200, {2, 0}), u"$7.00 $7.00");
}

TEST_F(BudgetsFromExcelTest, BudgetsEndTwoYearsAheadAndAnErrorInTheSheetChangesNothing) {
    // Has 24 amounts for the 15 months from January 2011 to March 2012, so nine of them lie past
    // the last month that can hold a budget.
    QString many = QStringLiteral("<row r=\"2\"><c><v>40100</v></c>");
    for (int i = 1; i <= 24; ++i) many += QStringLiteral("<c><v>%1</v></c>").arg(i);
    auto& window = OpenWindow<frmGLBudgetsFromExcel>();
    const QString wrong =
        QStringLiteral("<row><c><v>40200</v></c><c><v>5</v></c><c t=\"e\"><v>#REF!</v></c></row>");
    // The sheet without cells is not offered, hence two entries for three sheets. The entry keeps
    // the number from the workbook: Budgets is the second in the list but Sheet 3.
    Choose(window, {{"Notes", Heading}, {"Empty", {}}, {"Budgets", many + "</row>" + wrong}});
    Picture(window, QStringLiteral("frmGLBudgetsFromExcel-sheets"));
    auto& sheets = Find<QListWidget>(window, "lstSheets");
    ASSERT_EQ(sheets.count(), 2);
    EXPECT_EQ(sheets.item(1)->text(), u"Sheet 3 - Budgets");
    sheets.setCurrentRow(1);
    Click(window, "btnNext");
    Click(window, "btnNext");
    User.Expect(QStringLiteral("Cell C3 shows \"#REF!\", which is not an amount."));
    Click(window, "btnNext");
    // The faulty cell is in the row of 40200, yet 40100 above it has kept its old budget too: an
    // import is stored as a whole or not at all.
    EXPECT_EQ(Budgets(40100, {-10}), u"$7.00");
    Click(window, "btnBack");
    // E2 holds the amount 4, which is no posting account, and nothing stands below it.
    TypeIn(window, "fldAccountCell", QStringLiteral("E2"));
    Click(window, "btnNext");
    User.Expect(QStringLiteral("there is no posting account in cell E2 or below it."));
    Click(window, "btnNext");
    Click(window, "btnCancel");

    auto& again = OpenWindow<frmGLBudgetsFromExcel>();
    Choose(again, {{"Budgets", many + "</row>"}});
    Click(again, "btnNext");
    Click(again, "btnNext");
    // Amount 1 goes to January 2011 at offset -10 and amount 15 to March 2012 at -24. The surplus
    // amounts are dropped without a message, and December 2010 at -9 is untouched.
    EXPECT_EQ(Budgets(40100, {-9, -10, -24}), u"$7.00 $1.00 $15.00");
}

TEST_F(BudgetsFromExcelTest, TheWholeSheetIsReadAndTotalsAreNoBudgets) {
    // Numbers the rows itself, unlike Row, so that the sheet can have gaps such as the missing
    // rows 5 and 9 to 11. Reading must go on past them.
    const auto row = [](int number, const QStringList& cells) {
        QString xml = QStringLiteral("<row r=\"%1\">").arg(number);
        for (const QString& cell : cells) xml += QStringLiteral("<c t=\"str\"><v>%1</v></c>").arg(cell);
        return xml + QStringLiteral("</row>");
    };
    auto& window = OpenWindow<frmGLBudgetsFromExcel>();
    Choose(window,
           {{"Budgets", row(1, {"Account", "Jan", "Feb", "Total"}) + row(2, {"EXPENSES"}) +
                            row(3, {"40100", "1", "2", "3"}) + row(4, {"", "9", "9", "9"}) +
                            row(6, {"Total costs 2011", "", ""}) + row(7, {"40200", "4", "5", "9"}) +
                            row(8, {"40300"}) + row(12, {"Last year"}) + row(13, {"40100", "6", "7", "13"}) +
                            row(14, {"40300", "6", "7", "13"})}});
    Click(window, "btnNext");
    // The first row of an account counts even when it holds no amounts. 40300 stands alone in row
    // 8, so its 6 and 7 in row 14 are not used and its budgets stay at $7.00.
    User.Expect(QStringLiteral(
        "are in the spreadsheet more than once, and got the figures that came first:\n40100, 40300"));
    Click(window, "btnNext");
    // Offset -12 would have become $3.00 had the Total column been taken for March.
    EXPECT_EQ(Budgets(40100, {-10, -11, -12}), u"$1.00 $2.00 $7.00");
    EXPECT_EQ(Budgets(40200, {-10, -11, -12}), u"$4.00 $5.00 $7.00");
    EXPECT_EQ(Budgets(40300, {-10, -11, -12}), u"$7.00 $7.00 $7.00");
}

TEST_F(BudgetsFromExcelTest, OnlyMonthsAreTakenForMonths) {
    struct Case {
        // Taken lists the column numbers expected for January onwards, counted from the first
        // column after the account; "-" means a month that keeps its $7.00. In the first case
        // January is in column 2, because column 1 is Annual.
        QString Headings, Taken; // columns that become January, February …
    };
    QList<Case> cases = {
        {"Annual|January|Feb.|March 2011", "2 3 4"},
        {"2010 Actual|2011 Budget|Jan-11|FEB||Q1 (Jan-Mar)|March|2012 Budget|Notes", "3 4 7"},
        {"Total Q1|01/31/2011|02/28/2011|Total Q2|03/31/2011|Total 2011|01/31/2010", "2 3 5"},
        {"Jan-10|Feb-10|Total 2010|Jan-11|Feb-11|01/31/2010", "4 5"},
        {"Jan 31|Feb 28|Mar 31", "1 2 3"},
        {"Jan 2010 Actual|Jan 2011 Budget|Feb 2010 Actual|Feb 2011 Budget", "2 4"},
        {"1|2|Q1|3|Total", "1 2 4"},
        {"One||Three", "1 - 3"}};
    // A total for the whole year ends the months, so Mar or Month 3 after it is not taken, whereas
    // the quarter totals in between are merely passed over.
    for (const char* end : {"Grand Total", "Annual", "YTD", "FY2011 Total", "2011 Total", "Total Q1-Q4"}) {
        cases.append(
            {QStringLiteral("Jan Total|Budget 2011|Q1|1st Quarter 2011|Feb|%1|Mar").arg(end), "1 5"});
        cases.append({QStringLiteral("Month 1|Q1|1st Quarter 2011|Month 2|%1|Month 3").arg(end), "1 4"});
    }
    for (const auto& [line, taken] : std::as_const(cases)) {
        clsGLAccount account;
        ASSERT_TRUE(account.IsGLPostingAccount(40100));
        // All cases share one account, so the figures of the case before must go first. Otherwise
        // a month that was wrongly skipped could still show an amount that looks right.
        for (int month = 10; month < 15; ++month) account.Budget(-month) = 7_usd;
        account.Save();
        QString headings = QStringLiteral("<c t=\"str\"><v>Account</v></c>"),
                budgets = QStringLiteral("<c><v>40100</v></c>");
        for (const QString& heading : line.split(u'|')) {
            headings += QStringLiteral("<c t=\"str\"><v>%1</v></c>").arg(heading);
            // The amount is the column's own number: the text so far contains one "<c" for the
            // account and one for each earlier column. The result thus tells which column a month
            // came from.
            budgets += heading.isEmpty() ? QStringLiteral("<c/>")
                                         : QStringLiteral("<c><v>%1</v></c>").arg(budgets.count(u"<c"));
        }
        auto& window = OpenWindow<frmGLBudgetsFromExcel>();
        Choose(window,
               {{"Budgets", "<row r=\"1\">" + headings + "</row><row r=\"2\">" + budgets + "</row>"}});
        Click(window, "btnNext");
        Click(window, "btnNext");
        QStringList expected;
        for (const QString& column : taken.split(u' '))
            expected << (column == u"-" ? QStringLiteral("$7.00") : QStringLiteral("$%1.00").arg(column));
        while (expected.size() < 5) expected << QStringLiteral("$7.00");
        EXPECT_EQ(Budgets(40100, {-10, -11, -12, -13, -14}), expected.join(u' ')) << qPrintable(line);
    }
}

// B is headed Annual, so its 1200 must not end up in January.
TEST_F(BudgetsFromExcelTest, WithoutAMonthNothingIsChangedAndThatIsSaid) {
    auto& window = OpenWindow<frmGLBudgetsFromExcel>();
    Choose(window, {{"Budgets", "<row r=\"1\"><c/><c t=\"str\"><v>Annual</v></c></row>"
                                "<row r=\"2\"><c><v>40100</v></c><c><v>1200</v></c></row>"}});
    Click(window, "btnNext");
    User.Expect(QStringLiteral("No budgets were changed: there is no month's budget in cell B2"));
    Click(window, "btnNext");
    EXPECT_EQ(Budgets(40100, {-10, -11}), u"$7.00 $7.00");
    Click(window, "btnCancel");
}

TEST_F(BudgetsFromExcelTest, NoMonthGetsTheFiguresOfAnother) {
    auto& window = OpenWindow<frmGLBudgetsFromExcel>();
    // Actual columns stand beside the budgets, and a date stands above both the accounts and the
    // totals. Only B and D are budgets; F has a date over it but is a total.
    Choose(window, {{"Budgets", Row({"12/15/2010", "", "", "", "", "12/15/2010"}) +
                                    Row({"Account", "Jan", "", "Feb", "", "Total"}) +
                                    Row({"", "Budget", "Actual", "Budget", "Actual"}) +
                                    Row({"40100", "", "", "2", "8", "2"}) +
                                    Row({"40200", "1", "9", "2", "8", "3"})}});
    EXPECT_EQ(Shown(window, "fldBudgetCell"), u"B4") << "though the first account has nothing in January";
    Click(window, "btnNext");
    Click(window, "btnNext");
    // The empty B4 leaves January alone, and February gets the 2 from column D, not the 8 beside
    // it.
    EXPECT_EQ(Budgets(40100, {-10, -11, -12}), u"$7.00 $2.00 $7.00");
    EXPECT_EQ(Budgets(40200, {-10, -11, -12}), u"$1.00 $2.00 $7.00");

    // Two headings that can't be January followed by February: one begins with July, the other
    // names January twice. Both are refused, so the budgets from the first half of the test
    // remain.
    for (const auto& [second, problem] : {std::pair{"Jul", "cell B1 shows \"Jul\", where January"},
                                          {"Jan", "cell C1 shows \"Jan Actual\""}}) {
        auto& again = OpenWindow<frmGLBudgetsFromExcel>();
        Choose(again, {{"Budgets", Row({"Account", second, "Jan Actual"}) + Row({"40100", "3", "4"})}});
        Click(again, "btnNext");
        User.Expect(QLatin1String(problem));
        Click(again, "btnNext");
        EXPECT_EQ(Budgets(40100, {-10, -11}), u"$7.00 $2.00");
        Click(again, "btnCancel");
    }
}

TEST_F(BudgetsFromExcelTest, ColumnsOfSignsAloneAreNoBudgets) {
    struct Case {
        QStringList First, Second;
        const char *Begin, *Problem;
    };
    // The cases run one after another on the same books. A column with nothing but "-" or "$" in
    // it is skipped as decoration, unless it has a heading of its own or an amount in another row,
    // as with the 5 in the second case.
    for (const Case& c :
         {Case{{"40100", "-", "1"}, {"40200", "-", "2"}, "C1", nullptr},
          {{"40100", "-", "1"}, {"40200", "5", "2"}, "B1", nullptr},
          {{"Account", "Period 1", "Period 2"}, {"40100", "-", "1"}, "B2", nullptr},
          {{"40100", "$", "1", "$ -"}, {"40200", "$", "2", "3"}, "C1", nullptr},
          {{"Account", "Jan", "", "Feb"}, {"40100", "$", "1", "$", "2"}, "B2", "B2 shows \"$\""}}) {
        auto& window = OpenWindow<frmGLBudgetsFromExcel>();
        Choose(window, {{"Budgets", Row(c.First) + Row(c.Second)}});
        EXPECT_EQ(Shown(window, "fldBudgetCell"), QLatin1String(c.Begin));
        Click(window, "btnNext");
        if (c.Problem) User.Expect(QLatin1String(c.Problem));
        Click(window, "btnNext");
        if (c.Problem) Click(window, "btnCancel");
    }
    // These are the figures of the fourth case, where "$ -" counts as zero. The fifth stops at the
    // lone "$" in B2 and is cancelled, so it leaves no trace.
    EXPECT_EQ(Budgets(40100, {-10, -11}), u"$1.00 $0.00");
    EXPECT_EQ(Budgets(40200, {-10, -11}), u"$2.00 $3.00");
}

TEST_F(BudgetsFromExcelTest, ASheetOfAnotherYearGoesInOnceThatYearIsChosen) {
    auto& window = OpenWindow<frmGLBudgetsFromExcel>();
    Choose(window,
           {{"Budgets", "<row><c/><c t=\"str\"><v>Mar 2010</v></c><c t=\"str\"><v>Apr 2010</v></c></row>"
                        "<row><c><v>40100</v></c><c><v>1</v></c><c><v>2</v></c></row>"}});
    Click(window, "btnNext");
    EXPECT_EQ(Shown(window, "txtMonths"), u"");
    // The headings don't fit the proposed January 2011, so no months are shown and Next refuses.
    // Nothing is shifted to fit.
    User.Expect(QStringLiteral("cell B1 shows \"Mar 2010\", where January 2011 should stand."));
    Click(window, "btnNext");
    Click(window, "btnBack");
    // Index 2 is March, as the list counts from 0. With 2010 it matches the heading in B1, and the
    // same workbook is then accepted.
    Find<QComboBox>(window, "fldMonth").setCurrentIndex(2);
    TypeIn(window, "fldYear", QStringLiteral("2010"));
    Click(window, "btnNext");
    Picture(window, QStringLiteral("frmGLBudgetsFromExcel-months"));
    EXPECT_EQ(Shown(window, "txtMonths"), u"Months: March 2010 to April 2010");
    Click(window, "btnNext");
    EXPECT_EQ(Budgets(40100, {0, -1, -2}), u"$1.00 $2.00 $7.00");
}
