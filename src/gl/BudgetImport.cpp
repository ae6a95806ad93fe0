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
                       "(q\\W?[1-4]|[1-4]\\W?q|(qtr|quarter)\\W*[1-4]|"
                       "([1-4]|1st|2nd|3rd|4th|first|second|third|fourth)\\W*(qtr|quarter))"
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

struct NamedMonth {
    int Month = 0, Year = 0; // 0: not named
};

// "Jan", "January 2011", 01/31/2011; not "Jan-Mar"
NamedMonth MonthIn(const QString& heading) {
    static const QRegularExpression name(
        QStringLiteral("(?<![a-z])(jan(uary)?|feb(ruary)?|mar(ch)?|apr(il)?|may|june?|july?|aug(ust)?|"
                       "sept?(ember)?|oct(ober)?|nov(ember)?|dec(ember)?)(?![a-z])"),
        QRegularExpression::CaseInsensitiveOption);
    if (heading.contains(u'/') && ReadWhole(heading, KeyFilter::Date)) {
        const QDate date = ParseDateEntry(heading);
        return {date.month(), date.year()};
    }
    QSet<QString> named;
    for (const QRegularExpressionMatch& month : name.globalMatch(heading))
        named << month.captured().left(3).toLower();
    if (named.size() != 1) return {};
    static const QString names = QStringLiteral("janfebmaraprmayjunjulaugsepoctnovdec");
    static const QRegularExpression year( // "Jan 31" is a day
        QStringLiteral("(?<!\\d)((19|20)\\d\\d)(?!\\d)|[a-z.]\\s*(['-]|\\s(?!2[89]|3))(\\d\\d)(?!\\d)"),
        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = year.match(heading);
    const int whole = match.captured(1).toInt(), shortened = match.captured(4).toInt();
    return {int(names.indexOf(*named.begin())) / 3 + 1, whole ? whole : shortened ? 2000 + shortened : 0};
}

// The headings of columns stand above the first account, where those of accounts may follow.
class Headings {
public:
    explicit Headings(const BudgetSheet& sheet) : sheet(sheet) {
        const int width = sheet.Book.Columns(sheet.Sheet);
        for (int row = sheet.FirstAccount.Row - 1; row > 0 && !months; --row) {
            int named = 0; // a single one may be the date of the sheet
            for (int column = 1; column <= width; ++column) named += MonthIn(Text({row, column})).Month > 0;
            if (named > 1) months = row;
        }
    }
    // Below a month there may be another one, such as "Budget".
    CellCode Above(int column) const {
        if (months && !Text({months, column}).isEmpty()) return {months, column};
        int row = sheet.FirstAccount.Row - 1;
        while (row > 1 && Text({row, column}).isEmpty()) --row;
        return {row, column};
    }
    QString Text(const CellCode& cell) const {
        return sheet.Book.Cell(sheet.Sheet, cell.Row, cell.Column).trimmed();
    }
    QString operator[](int column) const { return Text(Above(column)); }

private:
    const BudgetSheet& sheet;
    int months = 0; // the row that names them
};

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
            const Headings headings(*this);
            for (int budget = column + 1; budget <= Searched; ++budget) {
                const QString text = Book.Cell(Sheet, row, budget);
                // The first account may have nothing in the first month.
                if ((text.isEmpty() || !ReadAmount(text)) && !MonthIn(headings[budget]).Month) continue;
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

bool ImportBudgets(const BudgetSheet& sheet, const QString& title) {
    const auto cell = [&](int row, int column) { return sheet.Book.Cell(sheet.Sheet, row, column); };
    const int first = sheet.FirstAccount.Row, last = sheet.Book.Rows(sheet.Sheet);
    const Headings headings(sheet);
    const bool hasMonths = !IsQuarter(headings[sheet.FirstBudget.Column]);
    return RunInTransaction(CompanyDatabase(), title, [&] {
        ControlInfo().Read(); // another user may have closed the month
        const auto refuse = [&](const QString& reason) { Abandon(reason, title); };
        if (const QString problem = BudgetMonthProblem(sheet.FirstMonth); !problem.isEmpty()) refuse(problem);
        const int back = MonthsBack(sheet.FirstMonth);
        const int width = std::max(sheet.Book.Columns(sheet.Sheet), sheet.FirstBudget.Column);
        bool named = false; // then no other column is a month
        int begin = sheet.FirstBudget.Column;
        for (int column = width; column >= sheet.FirstBudget.Column; --column) {
            const NamedMonth month = MonthIn(headings[column]);
            named = named || month.Month;
            if (month.Month == sheet.FirstMonth.month() && month.Year == sheet.FirstMonth.year())
                begin = column; // earlier years may stand before it
        }
        QList<int> columns;
        int firstYear = 0;
        for (int column = begin; column <= width && columns.size() <= back + clsGLAccount::MonthsKept;
             ++column) {
            const QString text = headings[column];
            const NamedMonth month = MonthIn(text);
            if ((named || hasMonths) && IsQuarter(text)) continue;
            if (IsYearTotal(text) && !month.Month && !(named && columns.isEmpty()))
                break; // one may stand before them
            if (named && !month.Month) continue;
            if (month.Year && month.Year < firstYear) continue; // last year's, beside this one's
            const QDate expected = sheet.FirstMonth.addMonths(columns.size());
            if (named && month.Month != expected.month())
                refuse(
                    QStringLiteral("No budgets were changed: cell %1 shows \"%2\", where %3 should stand.\n\n"
                                   "Please go back and check the cell and the month of the first budget.  "
                                   "Other columns that name months, such as actual costs, must be deleted "
                                   "from the spreadsheet.")
                        .arg(headings.Above(column).Text(), text, QLocale().monthName(expected.month())));
            if (columns.isEmpty()) firstYear = month.Year;
            columns << column;
        }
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
                if (hasBudgets && name.contains(digit) && !account.Read("=", name.toInt())) unknown << name;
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
                const std::optional<double> amount =      // many write "-" for nothing
                    budget.trimmed() == u"-" ? 0 : ReadAmount(budget);
                if (!amount)
                    refuse(QStringLiteral("Cell %1 shows \"%2\", which is not an amount.  No budgets were "
                                          "changed.  Please correct the spreadsheet first.")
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
                               "below it.")
                    .arg(sheet.FirstBudget.Text()));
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
