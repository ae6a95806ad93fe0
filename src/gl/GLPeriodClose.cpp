#include "gl/GLPeriodClose.h"

#include "gl/GLArchive.h"
#include "gl/GLBatch.h"
#include "gl/GLLibrary.h"
#include "gl/GLProcess.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/Colleagues.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/clsMultiUser.h"
#include "shared/data/Layouts.h"
#include <QFileInfo>

namespace {

const QString Title = QStringLiteral("General Ledger Close Period");
const QString PeriodEnd = QStringLiteral("Process Period End");
const QString ResultText = QStringLiteral("Profit/Loss for the month");
const QString CloseLock = QStringLiteral("M03S2F02");

void Say(const QString& text, const QString& title = Title) {
    AppMsgBox(text, InformationIcon, title);
}

bool Ask(const QString& question, const QString& title = Title) {
    return AppMsgBox(question, YesNo | QuestionIcon, title) == AnswerYes;
}

QDate LastDayOfOpenMonth() {
    return ControlInfo().EarliestGLPostingDate().addMonths(1).addDays(-1);
}

QList<WaitsForClose::Tell>& WaitingModules() {
    static QList<WaitsForClose::Tell> modules;
    return modules;
}

QString Quoted(const QByteArray& column) {
    return u'"' + QString::fromLatin1(column) + u'"';
}

// Every column, from the latest month backwards, takes what the one so many months later held.
QStringList Shifted(const QList<QByteArray>& names, int months) {
    QStringList changes;
    for (int i = 0; i < names.size(); ++i) {
        const int from = i - months;
        changes << Quoted(names[i]) + u'=' +
                       (from >= 0 && from < names.size() ? Quoted(names[from]) : QStringLiteral("0"));
    }
    return changes;
}

void ShiftAccounts(const QStringList& balances, int months) {
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Accounts" SET %1)")
                                  .arg((balances + Shifted(clsGLAccount::BudgetNames(), months)).join(u',')));
}

// Income and expense begin the new month at zero; the other accounts carry their balance on.
void MoveBalancesBack() {
    QStringList balances = Shifted(clsGLAccount::BalanceNames(), 1);
    balances[0] = QStringLiteral("\"Current Month\" = iif(Account >= %1, 0, \"Current Month\")")
                      .arg(FirstIncomeAccount);
    ShiftAccounts(balances, 1);
}

void OpenNextMonth() {
    ControlInfo().Update([](clsControlInfo& fresh) {
        const QDate next = fresh.EarliestGLPostingDate().addMonths(1);
        fresh.CurrentlyOpenMonth = short(next.month());
        fresh.CurrentlyOpenYear = short(next.year());
        fresh.CompanyDate = std::max(fresh.CompanyDate(), next);
    });
}

} // namespace

WaitsForClose::WaitsForClose(Tell tell) {
    WaitingModules() << std::move(tell);
}

QString WaitingInvoice(const char* module, const QString& invoice, const QString& owner, Money net,
                       int operation) {
    const char* const change = operation == 0 ? "" : operation == 1 ? "correction of " : "deletion of ";
    return QStringLiteral("%1: %2invoice %3 of %4%5")
        .arg(QLatin1String(module), QLatin1String(change), invoice.trimmed(), owner.trimmed(),
             operation == 0 ? QStringLiteral(", ") + net.ToText() : QString());
}

bool PeriodClose::IsMonthOver() {
    return std::max(ControlInfo().SysDate(), QDate::currentDate()) >= LastDayOfOpenMonth();
}

QStringList PeriodClose::WaitingInMonth() {
    const ReadLock together(CompanyDatabase());
    QStringList waiting;
    for (const WaitsForClose::Tell& tell : std::as_const(WaitingModules()))
        waiting << tell(LastDayOfOpenMonth());
    return waiting;
}

// Somebody to whom this computer seemed to have stopped may have closed it.
bool PeriodClose::IsClosedMeanwhile() const {
    return ControlInfo().EarliestGLPostingDate() != month;
}

QString PeriodClose::ClosedText() const {
    return QStringLiteral(
               "%1 is no longer open: another user has closed it meanwhile.  Nothing was closed here.")
        .arg(MonthText(month));
}

bool PeriodClose::Prepare() {
    month = ControlInfo().EarliestGLPostingDate();
    if (!Check()) return false;
    if (backupMade) return true;
    MultiUser().UnlockMe(CloseLock);
    backupMade = OfferBackup();
    return TakeLockAgain() && backupMade && IsStillClosable();
}

bool PeriodClose::Process() {
    if (!IsStillClosable()) return false;
    PrintReport();
    return ClosePeriod();
}

bool PeriodClose::TakeLockAgain() {
    for (bool hasConsent = false; !MultiUser().LockMe(CloseLock);)
        if (!MayTryAgain(QStringLiteral("Could not restore General Ledger Close Period data lock.\n%1"),
                         Title, hasConsent))
            return false;
    return true;
}

bool PeriodClose::Give(const QString& reason, bool closable) {
    verdict = {reason, closable ? QStringLiteral("You can close the period.")
                                : QStringLiteral("You can not close the period.")};
    return closable;
}

PeriodClose::State PeriodClose::Examine() {
    proofs = {};
    clsGLAccount account;
    ControlInfo().Read();
    if (IsClosedMeanwhile()) return State::ClosedMeanwhile;
    if (account.RecordCount() == 0) return State::NoAccounts;
    if (account.ThisMonthsPostings(ControlInfo().CurrentlyOpenMonth(), ControlInfo().CurrentlyOpenYear()))
        return State::WaitingPostings;
    bool changed = false;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT Account < %1, "Normal Balance" = 'D', sum("Current Month"), )"
                            R"(max("Current Month" <> iif(Account < %1, "1st Previous Month", 0)) )"
                            R"(FROM "GL Accounts" )"
                            R"(WHERE Type = 'P' AND Account BETWEEN 10000 AND 99999 GROUP BY 1, 2)")
                 .arg(FirstIncomeAccount))) {
        const bool isDebit = row[1].ToBool();
        Money& total = row[0].ToBool() ? (isDebit ? proofs.BalanceSheetDebit : proofs.BalanceSheetCredit)
                                       : (isDebit ? proofs.IncomeDebit : proofs.IncomeCredit);
        total = row[2].ToMoney();
        changed = changed || row[3].ToBool();
    }
    if (proofs.BalanceSheet() != -proofs.Income()) return State::Differ;
    if (!proofs.BalanceSheet().IsZero()) return State::ResultNotPosted;
    return changed ? State::InBalance : State::Unchanged;
}

// Others may have posted while the lock was given up for a backup. What was asked before is not asked again.
bool PeriodClose::IsStillClosable() {
    const State state = Examine();
    return state == State::InBalance || state == State::Unchanged || Check();
}

// Postings of months that are closed would wait for ever.
void PeriodClose::OfferEarlierPostings() {
    ControlInfo().Read();
    if (IsClosedMeanwhile()) return;
    const QDate open = ControlInfo().EarliestGLPostingDate();
    const Rows earlier = CompanyDatabase().Query(
        QStringLiteral(R"(SELECT Source, "Posting date", Reference, count(*) )"
                       R"(FROM "GL Postings" WHERE "Posting date" < ? GROUP BY 1, 2, 3 ORDER BY 2, 1, 3)"),
        {open});
    if (earlier.IsEmpty()) return;
    QStringList batches;
    for (const Values& row : earlier)
        batches << QStringLiteral("%1 of %2 %3: %4")
                       .arg(row[0].ToText(), DateText(row[1].ToDate()), row[2].ToText(), row[3].ToText());
    if (const qsizetype most = 12; batches.size() > most)
        batches = batches.first(most) << QStringLiteral("and %1 others").arg(batches.size() - most);
    if (Ask(QStringLiteral("Do you want to date these postings %2, so that they can be processed?  They "
                           "belong to a month that is closed.\n\n%1")
                .arg(batches.join(u'\n'), DateText(open))))
        RunInTransaction(CompanyDatabase(), Title, [&] {
            CompanyDatabase().Execute(
                QStringLiteral(R"(UPDATE "GL Postings" SET "Posting date" = ?1 WHERE "Posting date" < ?1)"),
                {open});
        });
}

bool PeriodClose::Check() {
    OfferEarlierPostings();
    switch (Examine()) {
    case State::ClosedMeanwhile:
        Say(ClosedText());
        return Give(ClosedText(), false);
    case State::NoAccounts:
        Say(QStringLiteral("There are no accounts in the General Ledger."), PeriodEnd);
        return Give({}, false);
    case State::WaitingPostings:
        Say(QStringLiteral("There are unprocessed postings for this month.  Please process postings before "
                           "closing the period."));
        return Give(QStringLiteral("Process postings before closing the period."), false);
    case State::Differ:
        Say(QStringLiteral("Balance sheet and Income statement proofs do not match.  You can not close the "
                           "period"));
        return Give(QStringLiteral("Balance sheet and Income statement proofs do not match."), false);
    case State::ResultNotPosted:
        return SettleResult();
    case State::InBalance:
        return Give(QStringLiteral("Accounts are in balance."), true);
    case State::Unchanged:
        break;
    }
    const QString unchanged =
        QStringLiteral("Account balances have not changed since your last Process Period End.");
    return Give(unchanged,
                AskCarefully(unchanged + QStringLiteral("  Do you wish to process again?\n\nThat closes %1.")
                                             .arg(MonthText(LastDayOfOpenMonth(), QStringLiteral(", "))),
                             PeriodEnd));
}

bool PeriodClose::SettleResult() {
    if (ControlInfo().ProfitLossDebitAccount() == 0 || ControlInfo().ProfitLossCreditAccount() == 0) {
        Say(QStringLiteral("Profit / Loss has not been posted.\n%1 cannot make automatic postings\nbecause "
                           "posting accounts have not been entered\nin Control Information.")
                .arg(ProgramTitle));
        return OutOfBalance();
    }
    const QString question = QStringLiteral("Profit / Loss has not been posted.  Make automatic postings?");
    const bool posts =
        IsMonthOver() ? Ask(question)
                      : AskCarefully(QStringLiteral("%1 is not over yet.\n\n")
                                             .arg(MonthText(LastDayOfOpenMonth(), QStringLiteral(", "))) +
                                         question,
                                     Title);
    if (!posts) {
        Say(QStringLiteral("You must balance your accounts before closing the period."));
        return OutOfBalance();
    }
    MultiUser().UnlockMe(CloseLock);
    backupMade = MakeBackup();
    const bool locked = TakeLockAgain();
    if (!backupMade)
        Say(QStringLiteral("You must make a backup before Closing the Period.  The Period was NOT closed."));
    if (!backupMade || !locked) return Give({}, false);
    if (Examine() != State::ResultNotPosted) return Check();
    const bool posted = PostResult();
    const State state = Examine();
    if (state == State::InBalance || state == State::Unchanged)
        return Give(QStringLiteral("Accounts are in balance."), true);
    return posted || state != State::ResultNotPosted ? Check() : OutOfBalance(); // others may post meanwhile
}

bool PeriodClose::OutOfBalance() {
    Say(QStringLiteral("Accounts are out of balance."), PeriodEnd);
    return Give(QStringLiteral("Accounts are out of balance.  You have a proof of %1.")
                    .arg(proofs.BalanceSheet().ToText()),
                false);
}

// The month's profit is taken out of the income statement (debit) and into the balance sheet (credit); a loss
// has a negative amount.
bool PeriodClose::PostResult() {
    const clsControlInfo& information = ControlInfo();
    clsGLAccount debit, credit;
    for (const auto& [account, number] : {std::pair{&debit, information.ProfitLossDebitAccount()},
                                          std::pair{&credit, information.ProfitLossCreditAccount()}})
        if (!account->IsGLPostingAccount(number)) {
            Say(QStringLiteral("Account %1 is not a valid posting account.  Process aborting.").arg(number));
            return false;
        }
    if (debit.Account() < FirstIncomeAccount || credit.Account() >= FirstIncomeAccount) {
        Say(QStringLiteral("The profit and loss debit account must be an income statement account and the "
                           "credit account a balance sheet account.  Process aborting."));
        return false;
    }
    const bool written = RunInTransaction(CompanyDatabase(), Title, [&] {
        ControlInfo().Read();
        if (IsClosedMeanwhile()) Abandon(ClosedText(), Title);
        GLBatch batch("GJ", LastDayOfOpenMonth(), {});
        for (const auto& [side, account] : {std::pair{'D', &debit}, std::pair{'C', &credit}})
            batch.Post(account->Account(), side, proofs.BalanceSheet(), ResultText);
    });
    if (!written) return false;
    PrintResultPosting();
    return ProcessGLPostings(0, 0, 0, clsGLPosting().PostingsToPrint(QStringLiteral("GJ")));
}

bool PeriodClose::ClosePeriod() {
    ProcessLock lock;
    QString reason;
    if (!ControlInfo().LockMe(lock, reason)) {
        Say(QStringLiteral("Could not access Control Information to change GL processing month.\n%1")
                .arg(reason));
        return false;
    }
    ControlInfo().Read();
    if (IsClosedMeanwhile()) return Say(ClosedText()), false;
    const QDate next = month.addMonths(1);
    // The next month's archive is there before the month is open, since others may post to it at once.
    const bool closed =
        StartMonthArchive(next) && RunInTransaction(CompanyDatabase(), Title, [this] {
            if (const State state = Examine(); state != State::InBalance && state != State::Unchanged) {
                Say(QStringLiteral(
                    "The Period was NOT closed.  Another user has just posted to it.  Please begin again."));
                throw Abandoned{};
            }
            MoveBalancesBack();
            RecalculateTotalAccounts(false);
            OpenNextMonth();
        });
    if (!closed) {
        ControlInfo().Read();
        return false;
    }
    Say(QStringLiteral("Currently open month has been changed to %1\nand the Processing date to %2.")
            .arg(MonthText(next, QStringLiteral(", ")), DateText(ControlInfo().SysDate())));
    return true;
}

bool KeepTypedBalances(const QDate& former, const QString& title) {
    const QDate open = ControlInfo().EarliestGLPostingDate();
    const int months = MonthsBetween(former, open);
    if (months == 0) return true;
    if (!ControlInfo().MayChangeGLOpenMonth())
        Abandon(QStringLiteral("%1 stays open, because postings have been processed.  To open the next "
                               "month, close the period.")
                    .arg(MonthText(former)),
                title);
    QStringList lost;
    const auto addLost = [&](const QList<QByteArray>& names, int first) {
        for (int i = first; i < names.size(); ++i)
            if (i + months < first || i + months >= names.size())
                lost << Quoted(names[i]) + QStringLiteral(" <> 0");
    };
    addLost(clsGLAccount::BalanceNames(), 1); // none is typed for the open month
    addLost(clsGLAccount::BudgetNames(), 0);
    if (!CompanyDatabase()
             .QueryValue(QStringLiteral(R"(SELECT 1 FROM "GL Accounts" WHERE Type = 'P' AND (%1) LIMIT 1)")
                             .arg(lost.join(QStringLiteral(" OR "))))
             .IsNull() &&
        !AskCarefully(QStringLiteral("Open %2 anyway?  Some of the balances and budgets that were typed will "
                                     "be removed.\n\nBalances are kept for the %1 months before it, and "
                                     "budgets also for that month and the %3 after it.")
                          .arg(clsGLAccount::MonthsKept - 1)
                          .arg(MonthText(open))
                          .arg(clsGLAccount::MonthsKept),
                      title))
        return false;
    ShiftAccounts(Shifted(clsGLAccount::BalanceNames(), months).mid(1), months);
    return true;
}

Rows ResultPostings(const QDate& month) {
    const QString path = FindFile(GLArchiveFileName(month, true));
    if (!QFileInfo::exists(path)) return {};
    Database archive(path);
    CheckArchiveVersion(archive);
    clsGLAccount debit, credit;
    debit.IsGLPostingAccount(ControlInfo().ProfitLossDebitAccount());
    credit.IsGLPostingAccount(ControlInfo().ProfitLossCreditAccount());
    const bool sameSign = debit.NormalBalance() != credit.NormalBalance();
    return archive.Query(
        QStringLiteral(
            R"(WITH Journal AS )"
            R"((SELECT *, row_number() OVER (PARTITION BY Account, "Posting date", Amount) AS Place )"
            R"(FROM "GL Postings" WHERE Source = 'GJ' AND Description <> ?1) )"
            R"(SELECT Account, Sequence, Amount FROM "GL Postings" WHERE Source = 'GJ' AND Description = ?1 )"
            R"(UNION ALL SELECT d.Account, d.Sequence, d.Amount FROM Journal d )"
            R"(JOIN Journal c ON c."Posting date" = d."Posting date" )"
            R"(AND c.Amount = ?4 * d.Amount AND c.Place = d.Place WHERE d.Account = ?2 AND c.Account = ?3)"),
        {ResultText, debit.Account(), credit.Account(), sameSign ? 1 : -1});
}
