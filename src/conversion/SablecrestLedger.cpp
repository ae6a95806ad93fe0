/*
 * Carries an older product's general ledger into the company's own. ConvertSablecrestLedger reads
 * the chart and posting files first, then writes in three stages: the chart, an archive for each
 * month with a file up to the open one, and last the balances with the postings that await
 * processing. The order matters, because PostingAccounts looks accounts up in the chart and keeps
 * the answers, and HasLedger is asked at the start and again before the balances. Months are
 * counted from the open one, and accounts or postings that cannot be taken over are named in
 * leftOut.
 */
#include "conversion/Conversion.h"
#include "conversion/Ledger.h"
#include "conversion/Sablecrest.h"
#include "gl/GLArchive.h"
#include "gl/GLChart.h"
#include "gl/GLLibrary.h"
#include "gl/clsGLDivision.h"
#include "gl/clsGLPosting.h"
#include "shared/clsControlInfo.h"

namespace {

const QString Task = QStringLiteral("General Ledger");

struct Settings {
    int FiscalYearEnds = 0; // month
    QDate OpenMonth;
    int ProfitAccount = 0, LossAccount = 0; // credit and debit
    bool HasClosingEntries = false;
};

// The open month is the first of the twelve periods marked O, in columns 1, 3, 5 and so on.
// Without a year or such a mark, the company's earliest posting date stands in for it.
Settings SettingsIn(const SourceRecord& line) {
    ControlInfo().Read();
    Settings found;
    found.FiscalYearEnds = line.Whole(56, 57);
    if (found.FiscalYearEnds < 1 || found.FiscalYearEnds > 12)
        found.FiscalYearEnds = ControlInfo().MonthFiscalYearEnds();
    found.ProfitAccount = line.Whole(66, 70);
    found.LossAccount = line.Whole(72, 76);
    found.HasClosingEntries = line.Is(133, 'Y');
    found.OpenMonth = ControlInfo().EarliestGLPostingDate();
    const int year = line.Whole(59, 62);
    for (int period = 1; period <= 12 && year > 0; ++period) {
        if (!line.Is(2 * period - 1, 'O')) continue;
        // Period 12 is the closing month itself and period 1 lies eleven months before it: with a
        // year 2020 that ends in June, period 1 is July 2019.
        found.OpenMonth = NearestDate(year, found.FiscalYearEnds, 1).addMonths(period - 12);
        break;
    }
    return found;
}

// keepsOwn is true where the company has a ledger already, and false when the chart is about to be
// written.
void StoreSettings(const Settings& found, bool keepsOwn) {
    ControlInfo().Update([&](clsControlInfo& information) {
        const TakeSetting take{keepsOwn};
        take(information.MonthFiscalYearEnds, short(found.FiscalYearEnds));
        take(information.ProfitLossCreditAccount, found.ProfitAccount);
        take(information.ProfitLossDebitAccount, found.LossAccount);
        take(information.CurrentlyOpenMonth, short(found.OpenMonth.month()));
        take(information.CurrentlyOpenYear, short(found.OpenMonth.year()));
    });
}

// The departments of the file go first. Since a row on file is left alone, a department 0 from
// there keeps its name, and "[all]" fills in where a division has none.
void WriteDivisions(const QList<SourceRecord>& divisions, const QList<SourceRecord>& departments) {
    const auto addDepartment = [](int division, int number, const QString& name) {
        clsGLDepartment department;
        department.AddNew();
        department.Division = short(division);
        department.Department = short(number);
        department.Name = name;
        if (!department.IsOnFile()) department.Save();
    };
    for (const SourceRecord& line : departments)
        addDepartment(line.Whole(1, 1), line.Whole(34, 34), line.Text(3, 32));
    for (const SourceRecord& line : divisions) {
        clsGLDivision division;
        division.AddNew();
        division.Division = short(line.Whole(1, 1));
        division.Name = line.Text(3, 32);
        if (!division.IsOnFile()) division.Save();
        addDepartment(division.Division(), 0, QStringLiteral("[all]"));
    }
}

void SetLayout(clsGLAccount& account, const SourceRecord& record, int ranking, int blankLines) {
    account.SubtotalRanking = quint8(std::clamp(record.Whole(ranking, ranking), 1, 3));
    account.BlankLines = quint8(std::clamp(record.Whole(blankLines, blankLines), 0, 9));
}

void WriteHeading(const SourceRecord& record) {
    if (record.Is(10, 'C')) return;
    clsGLAccount account;
    account.AddNew();
    account.Account = record.Whole(1, 5);
    account.Sequence = quint8(record.Whole(7, 8));
    account.AccountType = record.Text(10);
    account.Name = record.Text(16, 45);
    account.NormalBalance = record.Text(49);
    account.SubtotalFrom = record.Whole(51, 55);
    SetLayout(account, record, 57, 61);
    if (!account.IsOnFile()) account.Save();
}

// The accounts on file serve too; a second row would make theirs no posting account any more.
void WriteAccount(const SourceRecord& record) {
    clsGLAccount account;
    const int number = record.Whole(1, 5);
    if (!number || account.IsGLPostingAccount(number) || account.Account() == number) return;
    account.AddNew();
    account.Account = number;
    // A posting account starts at sequence 50 and moves up past rows on file: with 50 and 51 taken
    // it gets 52.
    account.Sequence = 50;
    while (account.IsOnFile()) account.Sequence = quint8(account.Sequence() + 1);
    account.AccountType = "P";
    account.Name = record.Text(7, 36);
    account.NormalBalance = record.Text(38);
    SetLayout(account, record, 55, 59);
    account.Save();
}

// Amounts are on the normal side of the older product's account, which may be another one here.
Money Turned(Money amount, const clsGLAccount& account, const QString& side) {
    // Without a side in the record the amount stays as read. Otherwise 100 on a C account there
    // becomes -100 on an account here whose normal side differs.
    return !side.isEmpty() && account.NormalBalance() != side ? -amount : amount;
}

// Spreads the yearly blocks of a record over months counted back from the open one. The account
// must have been read already, since Turned asks for its normal side.
void TakeBalances(clsGLAccount& account, const SourceRecord& record, int openPeriod, bool hasClosingEntries) {
    // The constants point one slot before period 1. A slot takes 13 columns, of which 12 are read:
    // period 1 of ThisYear is in columns 741 to 752, its period 13 in 897 to 908, and period 1 of
    // ThisBudget follows at 910.
    enum Blocks { LastYear = 221, LastBudget = 390, ThisYear = 728, ThisBudget = 897, NextBudget = 1404 };
    const auto amount = [&](int block, int period) {
        const int from = block + 13 * period;
        return Turned(record.Amount(from, from + 11), account, record.Text(38));
    };
    for (int period = 1; period <= 12; ++period) {
        // With period 3 open, period 1 is two months back, while period 5 gives -2, a month to
        // come that takes a budget but no balance. Last year's period 12 lands on 3, right behind
        // this year's period 1, and next year's period 1 on -10.
        const int monthsBack = openPeriod - period;
        if (monthsBack >= 0) account.Balance(monthsBack) = amount(ThisYear, period);
        account.Budget(monthsBack) = amount(ThisBudget, period);
        account.Balance(monthsBack + 12) = amount(LastYear, period);
        account.Budget(monthsBack + 12) = amount(LastBudget, period);
        account.Budget(monthsBack - 12) = amount(NextBudget, period);
    }
    if (!hasClosingEntries) return;
    // What was entered at the end of a year lies behind its twelfth period. On income accounts it stands for
    // that period, on the others it comes on top.
    const auto close = [&](Field<Money>& month, int block) {
        // An entry of 0 must leave the month alone, or an income account would lose its twelfth
        // period. With 300 in the month and an entry of 50, an income account ends at 50, another
        // at 350.
        const Money entry = amount(block, 13);
        if (entry) month = account.Account() >= FirstIncomeAccount ? entry : month() + entry;
    };
    // This year's twelfth period has a balance here just when it is the open one. The months
    // closed below were set by the loop above, so this has to follow it.
    if (openPeriod == 12) close(account.Balance(0), ThisYear);
    close(account.Budget(openPeriod - 12), ThisBudget);
    close(account.Balance(openPeriod), LastYear);
    close(account.Budget(openPeriod), LastBudget);
}

// What postings need of the chart, found once an account.
class PostingAccounts {
public:
    explicit PostingAccounts(const QList<SourceRecord>& accounts) {
        for (const SourceRecord& record : accounts) sides[record.Whole(1, 5)] = record.Text(38);
    }
    struct Found {
        bool TakesPostings = false;
        int Sequence = 0;
        QString NormalBalance;
        bool IsTurned = false; // against the older product's
    };
    // Refusals are kept too, so a chart changed after the first lookup goes unnoticed. The
    // reference points into the hash, and the next lookup may move its entries: be done with it
    // before asking for another account.
    const Found& operator[](int number) {
        const auto known = found.constFind(number);
        if (known != found.constEnd()) return *known;
        Found& added = found[number];
        clsGLAccount account;
        added.TakesPostings = account.IsGLPostingAccount(number);
        if (!added.TakesPostings) return added;
        added.Sequence = account.Sequence();
        added.NormalBalance = account.NormalBalance();
        const QString side = sides.value(number);
        added.IsTurned = !side.isEmpty() && side != added.NormalBalance;
        return added;
    }

private:
    QHash<int, QString> sides;
    QHash<int, Found> found;
};

QString NameOf(const SourceRecord& posting, const QString& description) {
    return QStringLiteral("Posting to account %1: %2").arg(posting.Text(1, 5), description);
}

void Fill(clsGLPosting& posting, const SourceRecord& record, int sequence) {
    posting.AddNew();
    posting.Account = record.Whole(1, 5);
    posting.Sequence = short(sequence);
    posting.PostingDate = record.YearFirst(7);
    posting.Source = record.Text(18, 19);
    posting.EnteredBy = record.Text(35, 42);
    posting.Reference = record.Text(44, 54);
}

void AwaitProcessing(clsGLPosting& posting, const QDate& month) {
    // Only those of a module are ever processed.
    if (!QStringList{QStringLiteral("AP"), QStringLiteral("AR"), QStringLiteral("PR")}.contains(
            posting.Source()))
        posting.Source = "GJ";
    if (!posting.PostingDate().isValid()) posting.PostingDate = month;
    posting.Save();
}

void WritePending(const SourceRecord& record, PostingAccounts& accounts, QStringList& leftOut) {
    const PostingAccounts::Found& account = accounts[record.Whole(1, 5)];
    const Money amount = record.Amount(58, 69);
    // Zero amounts are passed over before the account is tested, so they are not listed as left
    // out.
    if (!amount) return;
    if (!account.TakesPostings) {
        leftOut << NameOf(record, amount.ToText() + u' ' + record.Text(73, 102));
        return;
    }
    clsGLPosting posting;
    Fill(posting, record, account.Sequence);
    posting.EnteredAt = record.MonthFirst(24).startOfDay();
    // This amount has a side of its own, so IsTurned plays no part: 100 on side C is 100 on an
    // account that is C here and -100 on another.
    posting.Amount = record.Text(71) == account.NormalBalance ? amount : -amount;
    posting.Description = record.Text(73, 102);
    AwaitProcessing(posting, ControlInfo().EarliestGLPostingDate());
}

// A detail posting, whose amount is on the normal side of the older product's account. False when it can't be
// posted here.
bool FillDetail(clsGLPosting& posting, const SourceRecord& record, PostingAccounts& accounts,
                QStringList& leftOut) {
    const PostingAccounts::Found& account = accounts[record.Whole(1, 5)];
    const Money amount = record.Amount(64, 75);
    if (!account.TakesPostings) {
        leftOut << NameOf(record, amount.ToText() + u' ' + record.Text(79, 108));
        return false;
    }
    Fill(posting, record, account.Sequence);
    posting.EnteredAt = posting.PostingDate().startOfDay();
    posting.Amount = account.IsTurned ? -amount : amount;
    posting.Description = record.Text(79, 108);
    return true;
}

// The month's archive is made anew: a run before this one may have ended on the way.
bool WriteMonth(const QDate& month, const QList<SourceRecord>& records, PostingAccounts& accounts,
                ConversionRun& run) {
    const OpenMonthArchive archive(month);
    const QString task = QStringLiteral("General Ledger Detail Postings");
    // An archive that does not open gives false without starting the task. The caller then stops
    // before the balances, so a later run can take up the conversion again.
    return archive.IsOpen() && run.Convert(task, [&](QStringList& leftOut) {
        CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM archive."GL Postings")"));
        clsGLPosting posting;
        posting.Schema(archive.Schema());
        ForEach(task, month.toString(QStringLiteral("MMMM, yyyy")), records, [&](const SourceRecord& record) {
            if (FillDetail(posting, record, accounts, leftOut)) posting.Save();
        });
    });
}

// The older books may not agree themselves, and a month that is not open can't be corrected by postings.
void NameMonthsOutOfBalance(const QDate& openMonth, QStringList& leftOut) {
    Money differences[clsGLAccount::MonthsKept];
    clsGLAccount row;
    for (const clsGLAccount& account : Each(row))
        if (account.AccountType() == u"P")
            for (int month = 0; month < clsGLAccount::MonthsKept; ++month) {
                // Balances are on the normal side of their account, so C accounts count negative
                // and a month in balance comes to 0. With 500 on the other accounts and 480 on
                // these, 20 is reported.
                const Money balance = account.Balance(month)();
                differences[month] += account.NormalBalance() == u"C" ? -balance : balance;
            }
    for (int month = 0; month < clsGLAccount::MonthsKept; ++month)
        if (differences[month])
            leftOut << QStringLiteral("%1: out of balance by %2 in the older books")
                           .arg(openMonth.addMonths(-month).toString(QStringLiteral("MMMM, yyyy")),
                                differences[month].ToText());
}

} // namespace

bool ConvertSablecrestLedger(const SablecrestFiles& files, ConversionRun& run) {
    if (!files.HasAll({QStringLiteral("GLDAT60"), QStringLiteral("GLDAT50"), QStringLiteral("GLDAT10")}))
        return true;
    const Settings settings = SettingsIn(files.FirstLine(QStringLiteral("GLDAT60")));
    if (HasLedger()) {
        StoreSettings(settings, true);
        AppMsgBox(QStringLiteral("This company keeps its ledger and Control Information, because it has "
                                 "balances or postings already."),
                  InformationIcon, SablecrestTitle);
        return true;
    }
    if (!CheckArchivePath()) return false;
    { const OpenMonthArchive begun(settings.OpenMonth); } // also when it has no postings yet

    const auto read = [&](const char* name, int length, const QString& item) {
        const QString file = QLatin1String(name);
        return files.Has(file) ? files.Records(file, length, Task, item) : QList<SourceRecord>();
    };
    const QList<SourceRecord> headings = read("GLDAT50", 65, QStringLiteral("Headings and Totals"));
    const QList<SourceRecord> accounts = read("GLDAT10", 1586, QStringLiteral("Accounts"));
    const QList<SourceRecord> pending = read("GLDAT80", 106, QStringLiteral("Pending Postings"));
    std::map<QDate, QList<SourceRecord>> months;
    // Several months may be open there. What was posted to later ones waits for them here.
    for (int monthsBack = -11; monthsBack < clsGLAccount::MonthsKept; ++monthsBack) {
        // Runs from eleven months after the open month back to the oldest one kept. With April
        // 2020 open, -1 gives May 2020 and the file GLRC2005.
        const QDate month = settings.OpenMonth.addMonths(-monthsBack);
        const QString name = QStringLiteral("GLRC") + month.toString(QStringLiteral("yyMM"));
        if (files.Has(name))
            months[month] = files.Records(name, 114, QStringLiteral("General Ledger Detail Postings"),
                                          month.toString(QStringLiteral("MMMM, yyyy")));
    }

    // First the chart, then the archives one by one, since not all can be written together. Only with the
    // balances has the company a ledger, so that another run completes one that ended before.
    const bool hasChart = run.Convert(Task, [&](QStringList&) {
        StoreSettings(settings, false);
        WriteDivisions(files.Lines(QStringLiteral("GLDAT21")), files.Lines(QStringLiteral("GLDAT31")));
        ForEach(Task, QStringLiteral("Headings and Totals"), headings, WriteHeading);
        ForEach(Task, QStringLiteral("Accounts"), accounts, WriteAccount);
    });
    if (!hasChart) return false;
    // Nothing may be looked up here before the chart is written, or accounts that were still
    // lacking would go on being refused.
    PostingAccounts known(accounts);
    for (const auto& [month, records] : months)
        if (month <= settings.OpenMonth && !WriteMonth(month, records, known, run)) return false;

    // Adding 11 keeps the dividend from falling below 0. For a year that ends in June, July gives
    // (7 - 6 + 11) % 12 + 1 = 1, and June gives 12.
    const int openPeriod = (settings.OpenMonth.month() - settings.FiscalYearEnds + 11) % 12 + 1;
    return run.Convert(Task, [&](QStringList& leftOut) {
        if (HasLedger()) return; // by now
        ForEach(Task, QStringLiteral("Balances"), accounts, [&](const SourceRecord& record) {
            clsGLAccount account;
            // A true answer leaves the row in account, for TakeBalances to fill and Save to write
            // back. Otherwise the balances have no place here and are named.
            if (!account.IsGLPostingAccount(record.Whole(1, 5))) {
                leftOut
                    << QStringLiteral("Balances of account %1 %2").arg(record.Text(1, 5), record.Text(7, 36));
                return;
            }
            TakeBalances(account, record, openPeriod, settings.HasClosingEntries);
            account.Save();
        });
        ForEach(Task, QStringLiteral("Pending Postings"), pending,
                [&](const SourceRecord& record) { WritePending(record, known, leftOut); });
        // The month is tested before FillDetail, which adds to leftOut: postings up to the open
        // month went through WriteMonth already and would be named twice.
        for (const auto& [month, records] : months)
            for (const SourceRecord& record : records)
                if (clsGLPosting posting;
                    month > settings.OpenMonth && FillDetail(posting, record, known, leftOut))
                    AwaitProcessing(posting, month);
        ControlInfo().Update([](clsControlInfo& information) { information.MayChangeGLOpenMonth = false; });
        RecalculateChart();
        NameEmptyTotals(leftOut);
        NameMonthsOutOfBalance(settings.OpenMonth, leftOut);
    });
}
