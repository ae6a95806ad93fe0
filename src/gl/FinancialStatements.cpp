#include "gl/FinancialStatements.h"

#include "gl/GLLibrary.h"
#include "gl/GLPeriodClose.h"
#include "gl/WaitingItems.h"
#include "gl/clsGLAccount.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"

namespace {

constexpr int FirstLiability = 20000;

// One printed line, in the reports' memory.
class clsGLStatementLine : public Record {
public:
    explicit clsGLStatementLine(Database& database = CompanyDatabase())
        : Record(database, "GL Accounts", "clsGLStatementLine") {}

    Field<int> Account{this, "Account"};
    Field<quint8> Sequence{this, "Sequence"};
    Field<QString> Name{this, "Name", 50};
    Field<QString> AccountType{this, "Type", 1};
    Field<QString> NormalBalance{this, "Normal Balance", 1};
    Field<bool> ContraAccount{this, "Contra account"};
    Field<quint8> SubtotalRanking{this, "Subtotal Ranking"};
    Field<quint8> BlankLines{this, "Blank Lines"};
    Field<Money> Amount{this, "Amount"}; // on the normal side
    Field<Money> Budget{this, "Budget"};
    Field<quint8> AddedColumn{this, "Added column"}; // of a total: where the amounts that it adds stand
    Field<bool> Result{this, "Result"};              // what the statement or its section comes to

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Account", "Sequence"}); }
};

struct Line {
    QString Name, Type, NormalBalance;
    bool Contra = false;
    quint8 Ranking = 1, BlankLines = 0;
    int SubtotalFrom = 0;
    Money Amount, Budget;
    bool Result = false;
    bool Carries = false; // closed months to the balance sheet
};

class Statement {
public:
    Statement(int firstAccount, int lastAccount) : first(firstAccount), last(lastAccount) {}

    // The months' balances and budgets of a company's accounts. Of another one than this the posting accounts are added
    // to those of their numbers. What is none here gets a line of its own.
    void Add(Database& company, int oldest, int newest, bool isOther = false) {
        QStringList balances, budgets;
        for (int month = newest; month <= oldest; ++month) {
            balances << Quoted(clsGLAccount::BalanceNames()[month]);
            budgets << Quoted(clsGLAccount::BudgetNames()[clsGLAccount::MonthsKept + month]);
        }
        const ReadLock together(company);
        clsGLAccount account(company);
        for (const Values& row :
             company.Query(QStringLiteral(R"(SELECT Account, Sequence, Name, Type, "Normal Balance", )"
                                          R"("Subtotal Ranking", "Blank Lines", "Subtotal from", %1, %2 )"
                                          R"(FROM "GL Accounts" WHERE Account BETWEEN ? AND ? %3)")
                               .arg(balances.join(u'+'), budgets.join(u'+'),
                                    isOther ? QStringLiteral("AND Type = 'P'") : QString()),
                           {first, last})) {
            const int number = int(row[0].ToInt()), sequence = int(row[1].ToInt());
            const Place key = isOther ? PlaceOfOther(number) : PlaceOf(number, sequence);
            const QString side = row[4].ToText();
            if (!lines.contains(key)) {
                if (isOther) CountIn(key);
                account.Read("=", number, sequence);
                lines[key] = {row[2].ToText(),    row[3].ToText(),        side,
                              account.IsContra(), quint8(row[5].ToInt()), quint8(row[6].ToInt()),
                              int(row[7].ToInt())};
            }
            Line& line = lines[key];
            const bool sameSide = side == line.NormalBalance;
            line.Amount += sameSide ? row[8].ToMoney() : -row[8].ToMoney();
            line.Budget += sameSide ? row[9].ToMoney() : -row[9].ToMoney();
        }
    }

    // What carried a closed month to the balance sheet is no income and no expense.
    void LeaveOut(int account, int sequence, Money amount, Money budget = {}) {
        const auto line = lines.find(PlaceOf(account, sequence));
        if (line == lines.end() || line->Type != u"P") return;
        line->Amount -= amount;
        line->Budget -= budget;
        line->Carries = true;
    }
    // The whole account, if it has carried the month's result. Otherwise it counts like the others, but has no line
    // without an amount.
    void LeaveOutCarried(int account, int month) {
        if (account < first) return;
        Statement all(first, last);
        all.Add(CompanyDatabase(), month, month);
        const bool isCarried = all.Credits().Amount.IsZero();
        for (auto line = all.lines.lowerBound({account, 0}); line != all.lines.end(); ++line)
            if (line.key().first == account)
                LeaveOut(account, line.key().second / 2, isCarried ? line->Amount : Money(),
                         isCarried ? line->Budget : Money());
    }

    // Totals count what the statement shows, budgets and other companies included.
    void Total(const QString& accounts = {}) {
        lines.removeIf([&accounts](const auto& line) {
            return (line->Type == u"P" && !AccountInList(accounts, line.key().first)) ||
                   (line->Carries && line->Amount.IsZero() && line->Budget.IsZero());
        });
        for (auto total = lines.begin(); total != lines.end(); ++total) {
            if (total->Type != u"T") continue;
            total->Amount = total->Budget = Money();
            for (auto line = lines.lowerBound({total->SubtotalFrom, 0});
                 line != lines.end() && line.key() < total.key(); ++line) {
                if (line->Type != u"P") continue;
                const bool sameSide = line->NormalBalance == total->NormalBalance;
                total->Amount += sameSide ? line->Amount : -line->Amount;
                total->Budget += sameSide ? line->Budget : -line->Budget;
            }
            total->Result = IsOfWholeSection(total);
        }
    }

    // Credits less debits of the posting accounts from a number on.
    Line Credits(int from = 0) const {
        Line sum{
            .Type = QStringLiteral("T"), .NormalBalance = QStringLiteral("C"), .Ranking = quint8(Columns())};
        for (auto line = lines.lowerBound({from, 0}); line != lines.end(); ++line) {
            if (line->Type != u"P") continue;
            const bool isCredit = line->NormalBalance == u"C";
            sum.Amount += isCredit ? line->Amount : -line->Amount;
            sum.Budget += isCredit ? line->Budget : -line->Budget;
        }
        return sum;
    }
    // Whether the chart itself ends in the total of everything.
    bool EndsInTotal() const { return !lines.isEmpty() && lines.last().Result; }
    // Lines below all accounts.
    void Append(const QString& name, Line line) {
        line.Name = name;
        lines.insert({std::max(100000, lines.isEmpty() ? 0 : lines.lastKey().first + 1), 0}, line);
    }
    // An amount above the total in which the statement ends, which then has it too. False: that isn't the total of all
    // liabilities and equity.
    bool AddToLastTotal(const QString& name, Line line) {
        if (!EndsInTotal()) return false;
        const auto last = std::prev(lines.end());
        Line total = *last;
        if (total.NormalBalance != u"C" || total.Contra || total.Amount != Credits(FirstLiability).Amount)
            return false;
        const int added = AddedColumn(last);
        line.Ranking = quint8(added ? added : ColumnOf(total));
        total.Amount += line.Amount;
        lines.erase(last);
        Append(name, line);
        Append(total.Name, total);
        return true;
    }
    void EndWith(const QString& name, Line line) {
        for (auto earlier = lines.lowerBound({FirstLiability, 0}); earlier != lines.end(); ++earlier)
            earlier->Result = false;
        line.Result = true;
        Append(name, line);
    }

    // Where the last amount stands.
    int LastColumn() const {
        for (auto line = lines.end(); line != lines.begin();)
            if (const int column = ColumnOf(*--line)) return column;
        return 1;
    }
    // The last column in which an amount stands.
    int Columns() const {
        int columns = 1;
        for (const Line& line : lines) columns = std::max(columns, ColumnOf(line));
        return columns;
    }

    void Hand(clsReport& report) const {
        auto& line = report.WorkTable<clsGLStatementLine>();
        for (auto from = lines.begin(); from != lines.end(); ++from) {
            line.AddNew();
            line.Account = from.key().first;
            line.Sequence = from.key().second;
            line.Name = from->Name;
            line.AccountType = from->Type;
            line.NormalBalance = from->NormalBalance;
            line.ContraAccount = from->Contra;
            line.SubtotalRanking = from->Ranking;
            line.BlankLines = from->BlankLines;
            line.Amount = from->Amount;
            line.Budget = from->Budget;
            line.AddedColumn = quint8(AddedColumn(from));
            line.Result = from->Result;
            line.Save();
        }
    }

private:
    static QString Quoted(const QByteArray& name) { return u'"' + QString::fromLatin1(name) + u'"'; }

    static int ColumnOf(const Line& line) { // 0: no amount
        return line.Type == u"P" || line.Type == u"T" ? std::clamp<int>(line.Ranking, 1, 3) : 0;
    }
    using Place = std::pair<int, quint8>; // the account, and the order within its number
    using Lines = QMap<Place, Line>;

    // Between an account's sequences there is room for that of another company.
    static Place PlaceOf(int account, int sequence) { return {account, quint8(2 * sequence + 1)}; }
    // Where another company's account stands: with the posting account of its number, else below the headings of that
    // number, and above its totals.
    Place PlaceOfOther(int account) const {
        quint8 order = 0;
        bool isBelowTotal = false;
        for (auto line = lines.lowerBound({account, 0}); line != lines.end() && line.key().first == account;
             ++line) {
            if (line->Type == u"P") return line.key();
            isBelowTotal = isBelowTotal || line->Type == u"T";
            if (!isBelowTotal) order = quint8(line.key().second + 1);
        }
        return {account, order};
    }
    // The totals of this chart don't know the accounts that others have.
    void CountIn(const Place& added) {
        const auto below = lines.lowerBound(added);
        const bool isFirst = below != lines.end() && below->Type == u"P" &&
                             below.key().first / 10000 == added.first / 10000 &&
                             (below == lines.begin() || std::prev(below)->Type != u"P");
        const int firstBelow = isFirst ? below.key().first : 0; // of its group
        if (firstBelow)
            for (Line& total : lines)
                if (total.Type == u"T" && total.SubtotalFrom == firstBelow) total.SubtotalFrom = added.first;
        // That of the section stands below all of it.
        auto end = lines.lowerBound({added.first / 10000 * 10000 + 10000, 0});
        while (end != lines.begin() && std::prev(end)->Type != u"T") --end;
        if (end == lines.begin() || (--end).key().first / 10000 != added.first / 10000 ||
            !IsOfWholeSection(end))
            return;
        end->SubtotalFrom = std::min(end->SubtotalFrom, added.first);
        if (end.key() > added) return;
        const Line total = *end;
        lines.erase(end);
        lines.insert({added.first, 255}, total);
    }

    // Left of the total, down from the last amount that stands as far right as itself.
    int AddedColumn(Lines::const_iterator total) const {
        if (total->Type != u"T" || (total.key().first >= 100000 && !total->SubtotalFrom)) return 0;
        int column = 0;
        for (auto line = total; line != lines.begin();) {
            --line;
            if (line.key().first < total->SubtotalFrom || ColumnOf(*line) >= ColumnOf(*total)) break;
            column = std::max(column, ColumnOf(*line));
        }
        return column;
    }
    // The assets, the liabilities with equity, or all income and expenses.
    bool IsOfWholeSection(Lines::const_iterator total) const {
        const int section = std::min(total.key().first / 10000 * 10000, FirstIncomeAccount);
        const int end = section == FirstIncomeAccount ? 100000 : section + 10000;
        for (auto line = lines.lowerBound({section, 0}); line != lines.end() && line.key().first < end;
             ++line)
            if (line->Type == u"P" && (line.key().first < total->SubtotalFrom || line.key() > total.key()))
                return false;
        return true;
    }

    int first, last;
    Lines lines;
};

QDate MonthAt(int monthsBack) {
    return ControlInfo().EarliestGLPostingDate().addMonths(-monthsBack);
}

Statement IncomeAccounts(int oldest, int newest, const QString& accounts = {}) {
    Statement statement(FirstIncomeAccount, 99999);
    statement.Add(CompanyDatabase(), oldest, newest);
    for (int month = newest; month <= oldest; ++month) {
        const Rows carried = ResultPostings(MonthAt(month));
        for (const Values& posting : carried)
            statement.LeaveOut(int(posting[0].ToInt()), int(posting[1].ToInt()), posting[2].ToMoney());
        if (carried.IsEmpty()) statement.LeaveOutCarried(ControlInfo().ProfitLossDebitAccount(), month);
    }
    statement.Total(accounts);
    return statement;
}

bool Describe(clsReport& report, const GLStatement& statement, const QString& title) {
    report.Formulas(QStringLiteral("ReportTitle"), title);
    report.Formulas(QStringLiteral("Trial"), statement.Trial);
    report.Formulas(QStringLiteral("SupressZeros"), statement.SuppressZeros);
    const QString comma = QStringLiteral(", ");
    const QString oldest = MonthText(MonthAt(statement.OldestMonth), comma);
    report.Formulas(QStringLiteral("MonthEnding"),
                    statement.OldestMonth == statement.NewestMonth
                        ? QStringLiteral("For the month of ") + oldest
                        : oldest + QStringLiteral(" through ") +
                              MonthText(MonthAt(statement.NewestMonth), comma));
    return SelectAccounts(report, statement.Accounts, title);
}

// What the open month lacks; closed ones lack nothing. The accounts of payroll and of the billing modules aren't known
// before, so reports on chosen accounts don't tell of them.
void TellWaiting(clsReport& report, const WaitingItems& waiting, int newestMonth, const QString& accounts) {
    const QStringList others =
        newestMonth == 0 && accounts.isEmpty() ? PeriodClose::WaitingInMonth() : QStringList();
    const auto count = [&others](const char* module) {
        return int(std::count_if(others.begin(), others.end(), [&](const QString& text) {
            return text.startsWith(QLatin1String(module));
        }));
    };
    report.Formulas(QStringLiteral("Waiting"),
                    NotIncluded({{"postings", waiting.Postings},
                                 {"customers' invoices", waiting.Invoices},
                                 {"bills", waiting.Bills},
                                 {"payment requests", count("Contract Billing")},
                                 {"T&M invoices", count("Time & Material Billing")},
                                 {"payroll", count("Payroll")}}));
}

void TellWaitingIncome(clsReport& report, int newestMonth, const QString& accounts = {}) {
    WaitingItems waiting;
    if (newestMonth == 0)
        waiting.Count(CompanyDatabase(), MonthAt(0), [&](int account) {
            return account >= FirstIncomeAccount && AccountInList(accounts, account) ? account : 0;
        });
    TellWaiting(report, waiting, newestMonth, accounts);
}

void TellResult(clsReport& report, const QString& name, Money amount) {
    report.Formulas(QStringLiteral("Result"), name);
    report.Formulas(QStringLiteral("Result amount"), amount);
}

void ShowNetIncome(clsReport& report, bool trial, Statement& lines) {
    const QString name = QStringLiteral("Net income (loss)");
    const Line result = lines.Credits();
    if (trial)
        TellResult(report, name, result.Amount);
    else if (!lines.EndsInTotal())
        lines.EndWith(name, result);
}

// The month's profit, if the balance sheet of these books lacks it. Balances typed for an earlier month may have it
// already, though nothing carried it: then the sheet is nearer to its balance without it.
Money UnpostedProfit(Database& company, int month) {
    Statement sheet(10000, FirstIncomeAccount - 1);
    Statement income(FirstIncomeAccount, 99999); // with the accounts by which the result is carried
    for (Statement* part : {&sheet, &income}) part->Add(company, month, month);
    const Money missing = -sheet.Credits().Amount, profit = income.Credits().Amount;
    return month > 0 && missing.Abs() <= (missing - profit).Abs() ? Money() : profit;
}

// Until the month's result is posted, the balance sheet balances only with it. What is missing then is a
// fault of the books.
void ShowUnposted(clsReport& report, bool trial, Statement& lines, Money unposted) {
    const Money rest = -lines.Credits().Amount - unposted;
    const QString profit = QStringLiteral("Net income, not yet closed");
    Line line = lines.Credits(), total = lines.Credits(FirstLiability);
    if (!unposted.IsZero()) {
        line.Amount = unposted;
        line.Type = QStringLiteral("P");
        if (trial) {
            lines.Append(profit, line);
        } else if (!lines.AddToLastTotal(profit, line)) {
            total.Amount += unposted;
            total.SubtotalFrom = FirstLiability;
            line.Ranking = quint8(lines.LastColumn());
            lines.Append(profit, line);
            lines.EndWith(QStringLiteral("Liabilities, equity and net income"), total);
        }
    }
    if (rest.IsZero()) return;
    if (trial) return report.Formulas(QStringLiteral("Out of balance"), rest);
    line.Amount = rest;
    line.Type = QStringLiteral("T");
    lines.Append(QStringLiteral("Out of balance"), line);
}

} // namespace

bool SelectAccounts(clsReport& report, const QString& list, const QString& title) {
    if (list.trimmed().isEmpty()) {
        report.Formulas(QStringLiteral("RptParamAccts"), "Report includes all accounts.");
        return true;
    }
    const QString formula =
        QStringLiteral("ParseAcct= ") + AccountRangeFormula(QStringLiteral("{GL Accounts.Account}"), list);
    if (formula.size() >= 256) {
        AppMsgBox(QStringLiteral(
                      "Too many ranges of accounts.  Formula is too complex.  Report will not be printed."),
                  InformationIcon, title);
        return false;
    }
    report.Formulas(QStringLiteral("RptParamAccts"), QStringLiteral("Report includes accounts ") + list);
    report.Formulas(formula);
    report.SelectionFormula = QStringLiteral("{@ParseAcct}");
    return true;
}

bool PrepareIncomeStatement(clsReport& report, const GLStatement& statement) {
    InitReport(report, QStringLiteral("glbalinc.rpt"));
    if (!Describe(report, statement,
                  statement.Trial ? QStringLiteral("Trial Income Statement")
                                  : QStringLiteral("Income Statement")))
        return false;
    Statement lines = IncomeAccounts(statement.OldestMonth, statement.NewestMonth, statement.Accounts);
    if (statement.Accounts.isEmpty()) ShowNetIncome(report, statement.Trial, lines);
    TellWaitingIncome(report, statement.NewestMonth, statement.Accounts);
    report.Formulas(QStringLiteral("Columns"), lines.Columns());
    lines.Hand(report);
    return true;
}

bool PrepareBalanceSheet(clsReport& report, const GLStatement& statement,
                         const QList<GLOtherCompany>& others) {
    const QString title = QStringLiteral("General Ledger Balance Sheet");
    InitReport(report, QStringLiteral("glbalinc.rpt"));
    if (!Describe(report, statement, title)) return false;
    const int month = statement.NewestMonth;
    Statement lines(10000, FirstIncomeAccount - 1);
    lines.Add(CompanyDatabase(), month, month);
    Money unposted = UnpostedProfit(CompanyDatabase(), month);
    WaitingItems waiting; // of income and expenses the sheet shows only what they come to
    const auto count = [&](Database& books, int monthsBack) {
        if (monthsBack) return;
        waiting.Count(books, MonthAt(month), [&](int account) {
            if (account < FirstIncomeAccount) return AccountInList(statement.Accounts, account) ? account : 0;
            return statement.Accounts.isEmpty() ? FirstIncomeAccount : 0;
        });
    };
    count(CompanyDatabase(), month);
    QStringList added;
    for (const GLOtherCompany& other : others) {
        try {
            Database books(other.Database, Database::ReadOnly);
            if (!CompanyLayout().Matches(books)) // nobody has opened it since the program was updated
                throw DatabaseError(
                    0, QStringLiteral("The books of company %1 are of another version of the program.  "
                                      "Please open that company once, and try again.")
                           .arg(other.Number));
            clsControlInfo information(books);
            const bool isRead = information.Read();
            const QDate wanted = MonthAt(month);
            const int back = MonthsBetween(wanted, information.EarliestGLPostingDate());
            if (!isRead || back < 0 || back >= clsGLAccount::MonthsKept) {
                AppMsgBox(QStringLiteral("Company %1 has no balances for %2.")
                              .arg(other.Number)
                              .arg(MonthText(wanted)),
                          InformationIcon, title);
                return false;
            }
            lines.Add(books, back, back, true);
            unposted += UnpostedProfit(books, back);
            count(books, back);
        } catch (const DatabaseError& problem) {
            AppMsgBox(problem.Text(), InformationIcon, title);
            return false;
        }
        added << QString::number(other.Number);
    }
    if (!added.isEmpty())
        report.Formulas(QStringLiteral("Companies"),
                        QStringLiteral("This company and these other companies: ") +
                            added.join(QStringLiteral(", ")));
    TellWaiting(report, waiting, month, statement.Accounts);
    lines.Total(statement.Accounts);
    if (statement.Accounts.isEmpty()) ShowUnposted(report, statement.Trial, lines, unposted);
    report.Formulas(QStringLiteral("Columns"), lines.Columns());
    lines.Hand(report);
    return true;
}

void PrepareComparativeStatement(clsReport& report, int oldest, int newest, bool varianceAsPercentage) {
    InitReport(report, QStringLiteral("glcompar.rpt"));
    QString months = MonthText(MonthAt(oldest));
    if (oldest != newest) months += QStringLiteral(" through ") + MonthText(MonthAt(newest));
    report.Formulas(QStringLiteral("ReportTitle"), "Comparative Income Statement");
    report.Formulas(QStringLiteral("Left Column Header"), "Actual");
    report.Formulas(QStringLiteral("Middle Column Header"), "Budget");
    report.Formulas(QStringLiteral("Left Column Parameters"),
                    QStringLiteral("The left column includes actual costs for %1.").arg(months));
    report.Formulas(QStringLiteral("Middle Column Parameters"),
                    QStringLiteral("The middle column includes budgets for %1.").arg(months));
    report.Formulas(QStringLiteral("ByPercentage"), varianceAsPercentage);
    Statement lines = IncomeAccounts(oldest, newest);
    ShowNetIncome(report, false, lines);
    TellWaitingIncome(report, newest);
    lines.Hand(report);
}

void PrepareChartOfAccounts(clsReport& report, const ChartColumns& columns, const QString& accounts) {
    InitReport(report, QStringLiteral("glchart.rpt"));
    report.Formulas(QStringLiteral("ShowDescription"), columns.Descriptions);
    report.Formulas(QStringLiteral("ShowCurrent"), columns.Current);
    report.Formulas(QStringLiteral("ShowPrevious"), columns.Previous);
    if (!accounts.isEmpty())
        report.SelectionFormula = AccountRangeFormula(QStringLiteral("{GL Accounts.Account}"), accounts);
}

bool PrepareTrialBalanceWorksheet(clsReport& report, const QString& accounts) {
    InitReport(report, QStringLiteral("glbalin2.rpt"));
    report.Formulas(QStringLiteral("ReportTitle"), "Trial Balance Report");
    report.Formulas(QStringLiteral("MonthEnding"),
                    QStringLiteral("For the month of ") + MonthText(MonthAt(0), QStringLiteral(", ")));
    WaitingItems waiting;
    waiting.Count(CompanyDatabase(), MonthAt(0),
                  [&](int account) { return AccountInList(accounts, account) ? account : 0; });
    TellWaiting(report, waiting, 0, accounts);
    return SelectAccounts(report, accounts, QStringLiteral("Trial Balance Worksheet"));
}
