#include "gl/BudgetImport.h"

#include "gl/GLLibrary.h"
#include "gl/clsGLAccount.h"
#include "shared/Messages.h"
#include "shared/TextFile.h"
#include "shared/clsControlInfo.h"
#include <QRegularExpression>
#include <QSet>

namespace {

constexpr int Searched = 20; // rows and columns in which a sheet begins

// The number of months from a month to the open one, as budgets are counted.
int MonthsBack(const QDate& month) {
    return MonthsBetween(month, ControlInfo().EarliestGLPostingDate());
}

bool ReadAccount(clsGLAccount& account, const QString& cell) {
    bool isNumber = false;
    const int number = cell.trimmed().toInt(&isNumber);
    return isNumber && account.IsGLPostingAccount(number);
}

// The whole heading must say so: "Jan Total" is a month.
bool IsQuarter(const QString& heading) {
    static const QRegularExpression quarter(
        QStringLiteral("^(totals?\\W+)?(((fy|cy)?\\W*(\\d\\d)?\\d\\d)\\W+)?"
                       "([qh]\\W?[1-4]|[1-4]\\W?[qh]|(qtr|quarter|half)\\W*[1-4]|"
                       "([1-4]|1st|2nd|3rd|4th|first|second|third|fourth)\\W*(qtr|quarter|half))"
                       "(\\W*(fy|cy)?\\W*(\\d\\d)?\\d\\d)?(\\W+(totals?|budget))*\\W*$"),
        QRegularExpression::CaseInsensitiveOption);
    return quarter.match(heading).hasMatch();
}

bool IsYearTotal(const QString& heading) {
    static const QRegularExpression total(
        QStringLiteral("^(totals?.*|((grand|annual|yearly|full|fiscal|calendar|year|budget|ytd|fy|cy|"
                       "(fy|cy)?\\W?(\\d\\d)?\\d\\d)\\W+)*(totals?|annual|ytd|year\\W+to\\W+date)"
                       "(\\W+(budget|totals?|(fy|cy)?\\W?(\\d\\d)?\\d\\d))*\\W*)$"),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    return total.match(heading).hasMatch();
}

struct Heading {
    QString Text;
    CellCode Cell;
    int Month = 0, Year = 0, Day = 0; // 0: not named
    bool IsQuarter = false, IsBudget = false;
};

// Of "Jan", "Sept" or "January". A misspelled month has nearly the same letters, which no other word has.
int MonthOf(const QString& word) {
    static const QRegularExpression doubled(QStringLiteral("(.)\\1+"));
    QString letters = word.toLower().replace(doubled, QStringLiteral("\\1")); // "Jann"
    if (letters.size() < 3) return 0;
    const QStringList months = TwelveMonths();
    for (int i = 0; i < 12; ++i) {
        QString month = months[i].toLower(), sorted = letters, different;
        if (month.startsWith(letters)) return i + 1;
        if (letters.size() == 3) month.truncate(3); // "Dce"
        if (month[0] != letters[0]) continue;
        const qsizetype allowed = month.size() > 5 ? 2 : month.size() > 3; // a wrong letter makes two
        std::sort(month.begin(), month.end());
        std::sort(sorted.begin(), sorted.end());
        std::set_symmetric_difference(month.begin(), month.end(), sorted.begin(), sorted.end(),
                                      std::back_inserter(different));
        if (different.size() <= allowed) return i + 1;
    }
    return 0;
}

// "Jan", "January 2011", "Jan '11 Budget", "01/2011", 01/31/2011
Heading ReadHeading(const QString& text) {
    static const QRegularExpression date(
        QStringLiteral("(?<![\\d/])(0?[1-9]|1[0-2])/(?:(\\d\\d?)/(?:20)?|20)(\\d\\d)(?![\\d/])"));
    static const QRegularExpression word(QStringLiteral("[a-z]+"), QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression year(QStringLiteral("(?<!\\d)20(\\d\\d)(?!\\d)"));
    static const QRegularExpression shortYear( // after the month; "Jan 31" is a day
        QStringLiteral("(?:^\\W*-\\s*|['\u2019]|^\\W+(?!01|2[89]|3))(\\d\\d)(?!\\d)"));
    Heading heading{text};
    if (text.isEmpty()) return heading;
    QRegularExpressionMatch found = date.match(text);
    if (found.hasMatch()) {
        heading.Month = found.captured(1).toInt();
        heading.Year = 2000 + found.captured(3).toInt();
        heading.Day = found.captured(2).toInt();
    }
    QStringList others;
    for (const QRegularExpressionMatch& match : word.globalMatch(text)) {
        const int month = MonthOf(match.captured());
        if (!month) {
            others << match.captured().toLower();
            continue;
        }
        if (heading.Month && month != heading.Month) return {.Text = text, .IsQuarter = true}; // "Jan-Mar"
        heading.Month = month;
        found = year.match(text);
        if (!found.hasMatch()) found = shortYear.match(text.mid(match.capturedEnd()));
        if (found.hasMatch()) heading.Year = 2000 + found.captured(1).toInt();
    }
    heading.IsQuarter = IsQuarter(text);
    heading.IsBudget = others.size() == 1 && others[0].startsWith(u"bud") && !text.contains(u'%');
    return heading;
}

// Of "Jan-11", typed in 2010, Excel makes January 11, 2010. The ends of months are dates.
void ReadDaysAsYears(QList<Heading>& headings) {
    int days = 0, ends = 0;
    for (const Heading& heading : std::as_const(headings)) {
        days += heading.Day > 0;
        ends += heading.Day > 0 && heading.Day == QDate(heading.Year, heading.Month, 1).daysInMonth();
    }
    if (2 * ends > days) return;
    for (Heading& heading : headings)
        if (heading.Day && std::abs(2000 + heading.Day - heading.Year) == 1)
            heading.Year = 2000 + heading.Day;
}

// Of all columns, which count from 1. One row may name the months: above it, as in titles, no headings stand.
QList<Heading> ReadHeadings(const BudgetSheet& sheet) {
    const auto text = [&](int row, int column) {
        return sheet.Book.Cell(sheet.Sheet, row, column).trimmed();
    };
    const int last = sheet.FirstAccount.Row - 1; // headings of accounts may stand between
    const int width = std::max(sheet.Book.Columns(sheet.Sheet), sheet.FirstBudget.Column);
    const auto count = [&](int row, auto condition) {
        int found = 0;
        for (int column = 1; column <= width; ++column) found += condition(text(row, column));
        return found;
    };
    int months = last, named = 0;
    for (; months > 0; --months) {
        named = count(months, [](const QString& cell) { return ReadHeading(cell).Month > 0; });
        if (named > 1) break; // a single one may be the date of the sheet
    }
    QList<Heading> headings(width + 1);
    if (!months) {
        for (int column = 1; column <= width; ++column) {
            int row = last;
            while (row > 1 && text(row, column).isEmpty()) --row;
            headings[column] = ReadHeading(text(row, column));
            headings[column].Month = 0;
        }
        return headings;
    }
    // Each month may stand over several columns, such as "Actual" and "Budget" or last year and this one, or before a
    // column that says just "Budget".
    static const QRegularExpression part(
        QStringLiteral(
            "^(?=.*\\w)((fy)?20\\d\\d|(bud|act|plan|proj|forecast)[a-z]*+|(last|prior|this) year|\\W)+$"),
        QRegularExpression::CaseInsensitiveOption);
    const auto isPart = [](const QString& cell) { return part.match(cell).hasMatch(); };
    const auto isBudget = [](const QString& cell) {
        return cell.compare(u"Budget", Qt::CaseInsensitive) == 0;
    };
    const int parts = months < last ? count(months + 1, isPart) : 0;
    const bool isOver = parts >= named;
    const bool isBefore = count(months, isBudget) >= named;
    QString month;
    CellCode cell;
    for (int column = 1; column <= width; ++column) {
        const QString own = text(months, column),
                      below = months < last ? text(months + 1, column) : QString();
        const bool follows = isBefore && isBudget(own);
        if (!own.isEmpty() && !follows) {
            month = own;
            cell = {months, column};
        }
        const QString detail = follows ? own : isOver && isPart(below) ? below : QString();
        headings[column] = own.isEmpty() && detail.isEmpty() ? Heading{below}
                                                             : ReadHeading((month + u' ' + detail).trimmed());
        headings[column].Cell = cell;
        // The months stand over the middle of their columns. It is refused.
        if (parts >= 2 * named && month.isEmpty() && isPart(below))
            headings[column] = {.Text = below, .Cell = {months + 1, column}, .Month = -1};
    }
    ReadDaysAsYears(headings);
    return headings;
}

// "Jul 2011" to "Jun 2011" bear the number of their fiscal year, which begins or ends in 2011.
void ForgetFiscalYear(QList<Heading>& headings, const QDate& first) {
    QSet<int> years;
    int last = 0;
    for (const Heading& heading : std::as_const(headings)) {
        if (!heading.Month || heading.Year < first.year()) continue;
        years << heading.Year;
        last = heading.Month;
    }
    if (years.size() != 1 || last >= first.month() || *years.begin() > first.year() + 1) return;
    for (Heading& heading : headings)
        if (years.contains(heading.Year)) heading.Year = 0;
}

// Dashes alone, without a heading, only part two other columns.
bool HasAmounts(const BudgetSheet& sheet, int column) {
    static const QRegularExpression digit(QStringLiteral("\\d"));
    for (int row = sheet.FirstAccount.Row; row <= sheet.Book.Rows(sheet.Sheet); ++row)
        if (const QString text = sheet.Book.Cell(sheet.Sheet, row, column);
            text.contains(digit) && ReadAmount(text))
            return true;
    return false;
}

} // namespace

QList<int> PopulatedSheets(const Workbook& book) {
    QList<int> populated;
    const auto isPopulated = [&](int sheet) {
        for (int row = 1; row <= Searched; ++row)
            for (int column = 1; column <= Searched; ++column)
                if (!book.Cell(sheet, row, column).isEmpty()) return true;
        return false;
    };
    for (int sheet = 1; sheet <= book.Sheets(); ++sheet)
        if (isPopulated(sheet)) populated << sheet;
    return populated;
}

void BudgetSheet::FindFirstCells() {
    clsGLAccount account;
    for (int column = 1; column <= Searched; ++column)
        for (int row = 1; row <= Searched; ++row) {
            if (!ReadAccount(account, Book.Cell(Sheet, row, column))) continue;
            FirstAccount = {row, column};
            const QList<Heading> headings = ReadHeadings(*this);
            for (int budget = column + 1; budget <= Searched; ++budget) {
                const QString text = Book.Cell(Sheet, row, budget);
                const Heading heading = headings.value(budget);
                // The first account may have nothing in the first month.
                if (heading.Month <= 0 && (text.isEmpty() || !ReadAmount(text) ||
                                           (heading.Text.isEmpty() && !HasAmounts(*this, budget))))
                    continue;
                FirstBudget = {row, budget};
                return;
            }
            return;
        }
}

QString BudgetMonthProblem(const QDate& month) {
    const QDate open = ControlInfo().EarliestGLPostingDate();
    const int back = MonthsBack(month);
    if (back >= clsGLAccount::MonthsKept)
        return QStringLiteral("The earliest month on file is %1.\n\nPlease choose that month or later.")
            .arg(MonthText(open.addMonths(1 - clsGLAccount::MonthsKept), QStringLiteral(", ")));
    if (back < -clsGLAccount::MonthsKept)
        return QStringLiteral("The last month for budgets is %1.\n\nPlease choose that month or earlier.")
            .arg(MonthText(open.addMonths(clsGLAccount::MonthsKept), QStringLiteral(", ")));
    return {};
}

BudgetMonths FindMonths(const BudgetSheet& sheet) {
    const QDate& first = sheet.FirstMonth;
    QList<Heading> headings = ReadHeadings(sheet).mid(sheet.FirstBudget.Column);
    const bool named =
        std::any_of(headings.begin(), headings.end(), [](const Heading& h) { return h.Month; });
    // A column "Budget" leaves out the others of its month, such as actual costs, up to its year.
    QHash<int, int> budgeted;
    for (const Heading& heading : std::as_const(headings))
        if (heading.IsBudget)
            budgeted[heading.Month] =
                std::max(budgeted[heading.Month], heading.Year ? heading.Year : first.year() + 9);
    for (Heading& heading : headings)
        if (!heading.IsBudget && heading.Year <= budgeted.value(heading.Month, -1)) heading.Month = 0;
    ForgetFiscalYear(headings, first);
    const auto refuse = [](const Heading& heading, const QDate& expected) {
        return BudgetMonths{
            {},
            QStringLiteral(
                "No budgets were changed: cell %1 shows \"%2\", where %3 should stand.\n\n"
                "Please check the cell and the month of the first budget, and the headings up to "
                "%1, since one before it may be the wrong one.  Other columns that name months, "
                "such as actual costs, must be deleted.  After a change in the spreadsheet, save it "
                "and open it here again.")
                .arg(heading.Cell.Text(), heading.Text, MonthText(expected))};
    };
    BudgetMonths months;
    const int most = MonthsBack(first) + clsGLAccount::MonthsKept + 1;
    std::optional<Heading> earlier;
    bool ended = false; // by a year's total
    for (int i = 0; i < headings.size() && months.Columns.size() < most; ++i) {
        const Heading& heading = headings[i];
        const int taken = int(months.Columns.size());
        const bool isTotal = !heading.Month && !heading.IsQuarter && IsYearTotal(heading.Text);
        if (isTotal || heading.IsQuarter) {
            if (!named && !taken) break; // may be a title
            // After 3, 6 or 9 months it is a quarter's.
            ended = ended || (isTotal && taken && (taken % 3 || taken % 12 == 0));
            continue;
        }
        if (named ? !heading.Month : ended) continue;
        if (named) {
            if (heading.Year && QDate(heading.Year, heading.Month, 1) < first) { // last year's
                if (!earlier) earlier = heading;
                continue;
            }
            const QDate expected = first.addMonths(taken);
            const bool fits = heading.Month == expected.month() &&
                              (heading.Year ? heading.Year == expected.year() : taken < 12);
            // What follows the total goes on with the next year, or is none of the months.
            if (ended && heading.Month != first.month() && !(fits && heading.Year)) continue;
            if (!fits) return refuse(heading, expected);
        }
        months.Columns << sheet.FirstBudget.Column + i;
    }
    return months.Columns.isEmpty() && earlier ? refuse(*earlier, first) : months;
}

bool ImportBudgets(const BudgetSheet& sheet, const QString& title) {
    const auto cell = [&](int row, int column) { return sheet.Book.Cell(sheet.Sheet, row, column); };
    const int first = sheet.FirstAccount.Row, last = sheet.Book.Rows(sheet.Sheet);
    return RunInTransaction(CompanyDatabase(), title, [&] {
        ControlInfo().Read(); // another user may have closed the month
        const auto refuse = [&](const QString& reason) { Abandon(reason, title); };
        if (const QString problem = BudgetMonthProblem(sheet.FirstMonth); !problem.isEmpty()) refuse(problem);
        const int back = MonthsBack(sheet.FirstMonth);
        const auto [columns, problem] = FindMonths(sheet);
        if (!problem.isEmpty()) refuse(problem);
        Progress progress(QStringLiteral("Working..."), last - first + 1);
        clsGLAccount account;
        bool found = false, isChanged = false;
        QSet<int> done;
        QStringList unknown, repeated; // headings and totals have no budgets of their own
        static const QRegularExpression digit(QStringLiteral("\\d"));
        for (int row = first; row <= last; ++row) {
            progress.Advance();
            const QString name = cell(row, sheet.FirstAccount.Column).trimmed();
            const bool hasBudgets = std::any_of(columns.begin(), columns.end(), [&](int column) {
                return !cell(row, column).trimmed().isEmpty();
            });
            if (!ReadAccount(account, name)) {
                if (hasBudgets && (name.contains(digit) || Workbook::IsError(name)) &&
                    !account.Read("=", name.toInt()))
                    unknown << name;
                continue;
            }
            found = true;
            if (done.contains(account.Account())) {
                if (hasBudgets && !repeated.contains(name)) repeated << name;
                continue;
            }
            done << account.Account(); // a first row without budgets leaves them as they are
            for (int i = 0; i < columns.size(); ++i) {
                const QString budget = cell(row, columns[i]);
                if (budget.trimmed().isEmpty()) continue; // that month stays
                const std::optional<double> amount = ReadAmount(budget);
                if (!amount)
                    refuse(QStringLiteral(
                               "Cell %1 shows \"%2\", which is not an amount.  No budgets were "
                               "changed.\n\nPlease correct and save the spreadsheet, and open it here again.")
                               .arg(CellCode{row, columns[i]}.Text(), budget));
                account.Budget(back - i) = AtoC(*amount);
                isChanged = true;
            }
            account.Save();
        }
        if (!found)
            refuse(
                QStringLiteral("No budgets were changed: there is no posting account in cell %1 or below it.")
                    .arg(sheet.FirstAccount.Text()));
        if (!isChanged)
            refuse(
                QStringLiteral("No budgets were changed: there is no month's budget in cell %1, or beside or "
                               "below it, that could be for %2.\n\nPlease check the cell and the month of "
                               "the first budget, and the headings of the spreadsheet.")
                    .arg(sheet.FirstBudget.Text(), MonthText(sheet.FirstMonth)));
        const auto tell = [&title](const char* what, const QStringList& accounts) {
            if (!accounts.isEmpty())
                AppMsgBox(QStringLiteral("The budgets have been replaced.  These accounts %1:\n%2")
                              .arg(QString::fromLatin1(what), accounts.join(QStringLiteral(", "))),
                          InformationIcon, title);
        };
        tell("were left out, because they are not on file", unknown);
        tell("are in the spreadsheet more than once, and got the figures that came first", repeated);
    });
}
