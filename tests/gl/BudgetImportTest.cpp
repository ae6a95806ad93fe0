/*
 * Checks which columns of a budget workbook FindMonths takes for the months of a budget year, or
 * which cell makes it refuse the sheet. For each case the test writes the headings to a workbook
 * above a single account row, lets the sheet find its first cells and then has FindMonths read the
 * headings. The outcome, columns or problem, is cut down to one short string and compared with the
 * case.
 */
#include "gl/BudgetImport.h"
#include "GLBooks.h"
#include "Workbooks.h"

namespace {

// The months' headings of a year, as "Jul 2010|Aug 2010|…".
QString Year(const char* form, int from = 1) {
    QStringList months;
    // The index wraps around: from 7, i = 6 gives (7 - 1 + 6) % 12 = 0, so January follows
    // December. The year in the form doesn't move on, so Year("%1 2010", 7) ends with "Jun 2010".
    for (int i = 0; i < 12; ++i)
        months << QString::fromLatin1(form).arg(TwelveMonths()[(from - 1 + i) % 12].left(3));
    return months.join(u'|');
}

} // namespace

TEST_F(GLTest, ABudgetGoesToTheMonthOfItsHeadingOrTheSheetIsRefused) {
    ControlInfo().CurrentlyOpenMonth = 3;
    AddAccount(40100, "C", 0_usd);
    struct Case {
        QDate First;
        // A semicolon starts a new row and a bar a new cell. A refusal is written as the cell, its
        // text and the month that was due there.
        QString Headings, Taken; // rows of cells from column B on; columns, or what refuses them
    };
    const QDate january(2011, 1, 1), july(2010, 7, 1);
    const QString all = QStringLiteral("BCDEFGHIJKLM");
    // Some cases traced: in "Jan|Feb|Mar|Apr|May|Juny|July", B to F are taken, "Juny" is passed
    // over, and H1 is refused because June was still due. In "Jan||Feb||Total|" above
    // "Actual|Budget" pairs, the month carries over the empty cell beside it, so the Budget
    // columns C and E are taken. In a year from July 2010, "Jan 2010" after "Dec 2010" still
    // counts as the seventh month.
    const Case cases[] = {
        // Misspelled months, and words that are none
        {january, "Jann|Febuary|Mrch|Arpil|May|Juen|Jully|Agust|Septembre|Ocotber|Novemeber|Decemeber|Total",
         all},
        {january, "Feburary|Market|Jan|Maybe|Febuary|Decrease|Total March", "B1 \"Feburary\", January 2011"},
        {january, "Jan|Market|Feb|Maybe|Total March|Decrease|Apr|Mayor", "BDFH"},
        {january, "Marketing|Octane|Augment|Separate|Novelty", "BCDEF"},
        {january, "Jan|Feb|Mar|Apr|May|Juny|July", "H1 \"July\", June 2011"},
        {january, "Jen|Jan|Feb|Juy|Mar", "CDF"},
        {january, "Jan|Fbe|Mar|Arp|May|Jun|Jul|Agu|Spe|Oct|Nov|Dce", all},
        // Titles, and rows that name no months
        {january, "January 2011 Budget|12/15/2010;||Jan|Feb", "DE"},
        {january, "Jan|2|3|Q1|4|Total|Notes", "BCDF"},
        {january, "1|2|3|4|5|6|H1|7", "BCDEFGI"},
        {january, "Jan-Mar|Apr-Jun|Jul-Sep|Oct-Dec", ""},
        // Years
        {january, Year("%1 2010") + u'|' + Year("%1 '11"), "NOPQRSTUVWXY"},
        {january, "Jan-10|01/2011|02/28/10|Feb 11|Mar 31|Apr 2010", "CEF"},
        {january, "01/10/2010|01/11/2010|02/10/2010|02/11/2010", "CE"}, // "Jan-11", as Excel takes it
        {QDate(2028, 1, 1), "01/28/2027|02/28/2027|03/28/2027", "BCD"},
        {QDate(2027, 1, 1), "01/31/2027|02/28/2027|03/31/2027", "BCD"},
        {january.addYears(1), "Jan 2011|Feb 2011|Mar 2011", "B1 \"Jan 2011\", January 2012"},
        {january.addYears(-1), "Jan 2011|Feb 2011", "B1 \"Jan 2011\", January 2010"},
        {january, "Jan|Feb||Total;---|---|---|---", "BC"},
        {january, "Jan|Feb;2012|2012", "B1 \"Jan 2012\", January 2011"},
        {january, "2010|||2011;Jan|Feb|Total|Jan|Feb", "E2 \"Jan\", March 2011"},
        {january, Year("%1") + u'|' + Year("%1"), "N1 \"Jan\", January 2012"},
        // Quarters and totals
        {january, "Jan|Feb|Mar|YTD|Apr|May|Jun|Total|Jul", "BCDFGHJ"},
        {january, Year("%1 2011") + "|2011|Total|Jan 2012|Feb 2012|Total|YTD Nov", all + "PQ"},
        // Actual costs beside the budget
        {january, "Jan||Feb||Total|;Actual|Budget|Actual|Budget|Actual|Budget", "CE"},
        {january, "Jan|||Feb||;2010|2011|Change|2010|2011|Change", "CF"},
        {january, "Jan 11|Budget|% of Budget|Feb 11|Budget|% of Budget|Total|Budget|% of Budget", "CF"},
        {january, "Jan Actual|Jan Budget|Feb Actual|Feb Budget", "CE"},
        {january, "Jan|Feb|Mar|Budget", "BCD"},
        {january, "Jan|Feb|Mar|;Budget|||Budget", "BCD"},
        {january, "Jan||Feb|;Actual|Plan|Actual|Plan", "B1 \"Jan Plan\", February 2011"},
        {january, "|Jan|||Feb|;Budget|Actual|%|Budget|Actual|%", "B2 \"Budget\", January 2011"},
        {january, "Jan 2010 Budget|Jan 2010 Actual|Jan 2011|Feb 2010 Budget|Feb 2010 Actual|Feb 2011", "DG"},
        // A fiscal year from July on
        {july, Year("%1 2010", 7), all},
        {july, Year("%1 FY2011", 7), all},
        {july, Year("%1 2009", 7) + u'|' + Year("%1 2010", 7), "NOPQRSTUVWXY"},
        {july, "Jul 2009|Jul 2010|Dec 2009|Aug 2010|Jan 2010|Sep 2010|Jan 2011",
         "H1 \"Jan 2011\", October 2010"},
        {july, Year("%1 2010") + u'|' + Year("%1 2011"), "HIJKLMNOPQRSTUVWXY"},
        {july,
         "Jul 2009 Budget|Jan 2010 Budget|Jul 2010|Aug 2010|Sep 2010|Oct 2010|Nov 2010|Dec 2010|Jan 2011",
         "DEFGHIJ"},
        {july, "Jul 2011|Aug 2011", "B1 \"Jul 2011\", July 2010"},
    };
    for (const auto& [first, headings, taken] : cases) {
        ControlInfo().CurrentlyOpenYear = first.month() == 1 ? first.year() - 1 : first.year();
        ControlInfo().Save();
        QString rows;
        // The account row gets an amount under each heading, so its length follows the widest
        // heading row.
        qsizetype width = 0;
        for (const QString& row : headings.split(u';')) {
            const QStringList cells = row.split(u'|');
            width = std::max(width, cells.size());
            // The empty first cell leaves column A to the account number. Texts go into the XML as
            // they are, so a heading in the cases must not contain "<" or "&".
            rows += "<row><c/><c t=\"str\"><v>" + cells.join("</v></c><c t=\"str\"><v>") + "</v></c></row>";
        }
        rows += "<row><c><v>40100</v></c>" + QStringLiteral("<c><v>5</v></c>").repeated(width) + "</row>";
        WriteWorkbook(Folder.filePath("Budgets.xlsx"), {{"Budgets", rows}});
        Workbook book;
        ASSERT_TRUE(book.Open(Folder.filePath("Budgets.xlsx")));
        BudgetSheet sheet{book, 1, {}, {}, first};
        sheet.FindFirstCells();
        const BudgetMonths months = FindMonths(sheet);
        // Cuts the first line of the problem down to the form used in Taken, such as B1
        // "Feburary", January 2011. Without a problem this stays empty.
        QString found = months.Problem.section(u'\n', 0, 0).section("cell ", 1);
        found.replace(" shows", "").replace(" where ", " ").replace(" should stand.", "");
        // Columns count from 1, so 2 becomes B; the widest case ends at Y. The letters follow any
        // problem text, so a refusal that still returned columns would not match.
        for (int column : months.Columns) found += QChar(u'A' + column - 1);
        EXPECT_EQ(found, taken) << qPrintable(headings);
    }
}
