/*
 * Turns the open month's waiting postings into account balances. ProcessGLPostings settles for
 * each source which rows a run takes, as an SQL condition with its values, and the steps that
 * check accounts, archive, add to balances and write job costs share that one Selection. The
 * delete comes last because the others read the rows it removes. It all happens in one
 * transaction, which also recalculates the total accounts. MayProcessJournal builds the same kind
 * of selection beforehand to judge whether the journal balances.
 */
#include "gl/GLProcess.h"

#include "gl/GLArchive.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "jc/BilledCosts.h"
#include "jc/clsJCDetail.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

namespace {

const QString ProcessTitle = QStringLiteral("Process General Ledger Postings");

// The postings of one source that a run takes; "p" stands for their table in the SQL.
struct Selection {
    // The question marks in Condition are filled from Bound in order, so a condition added at the
    // end needs its value appended there too.
    QString Condition;
    Values Bound;
};

// Finds the key of the last posting that the count covers. With a count of 3 and keys 4, 7, 9 and
// 12, last is 9; if 12 has the date and reference of 9, it is taken as well and the run processes
// four. The count must be at least 1, as the offset is count - 1.
Selection SelectPostings(const QString& source, int count, const QDate& month) {
    Selection selection{QStringLiteral(R"(p.Source = ? AND p."Posting date" >= ? AND p."Posting date" < ?)"),
                        {source, month, month.addMonths(1)}};
    // What others add after the user has seen the count waits for the next run, unless it went into a batch
    // that is taken: its debits and credits stay together.
    const Value last = CompanyDatabase().QueryValue(
        QStringLiteral(R"(SELECT p.Key FROM "GL Postings" p WHERE %1 ORDER BY p.Key LIMIT 1 OFFSET ?)")
            .arg(selection.Condition),
        selection.Bound + Values{count - 1});
    // Fewer postings than the count are there, so the source's whole month is taken without a
    // limit.
    if (last.IsNull()) return selection;
    QStringList later;
    // A batch is known by source, posting date and reference; postings without a reference are not
    // pulled in.
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(
                 R"(SELECT p.Key FROM "GL Postings" p WHERE %1 AND p.Key > ? AND p.Reference <> '' )"
                 R"(AND (p."Posting date", p.Reference) IN (SELECT "Posting date", Reference )"
                 R"(FROM "GL Postings" WHERE Source = ? AND Key <= ?))")
                 .arg(selection.Condition),
             selection.Bound + Values{last, source, last}))
        later << row[0].ToText();
    // SQLite accepts the empty list that results when no batch is split. The parentheses keep the
    // OR from loosening the source and month conditions before it.
    selection.Condition += QStringLiteral(" AND (p.Key <= ? OR p.Key IN (%1))").arg(later.join(u','));
    selection.Bound << last;
    return selection;
}

// Must come before the rows are moved: AddToBalances passes over a posting whose account it can't
// find, yet the delete would still remove it, and its amount would be missing from the balances.
void RequireAccounts(const Selection& selection) {
    const Rows missing = CompanyDatabase().Query(
        QStringLiteral(R"(SELECT p.Account, p.Sequence FROM "GL Postings" p LEFT JOIN "GL Accounts" a )"
                       R"(ON a.Account = p.Account AND a.Sequence = p.Sequence AND a.Type = 'P' )"
                       R"(WHERE a.Account IS NULL AND %1 LIMIT 1)")
            .arg(selection.Condition),
        selection.Bound);
    if (missing.IsEmpty()) return;
    Abandon(QStringLiteral("No postings were processed.  Some are to account %1 seq %2, which is not a "
                           "posting account.\nMake it one under \"Ledger Accounts\", and process again.")
                .arg(missing[0][0].ToInt())
                .arg(missing[0][1].ToInt()),
            ProcessTitle, ExclamationIcon);
}

void CopyToArchive(const Selection& selection) {
    CompanyDatabase().Execute(QStringLiteral(R"(INSERT INTO archive."GL Postings"(%1) )"
                                             R"(SELECT %1 FROM main."GL Postings" p WHERE %2 ORDER BY p.Key)")
                                  .arg(clsGLPosting().ColumnList(), selection.Condition),
                              selection.Bound);
}

// Sums by account first, because an SQLite UPDATE with FROM uses only one of several matching
// rows: postings of 100 and 50 to one account have to arrive as a single 150.
void AddToBalances(const Selection& selection) {
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "GL Accounts" SET "Current Month" = "Current Month" + posted.Total FROM )"
                       R"((SELECT p.Account, p.Sequence, sum(p.Amount) AS Total FROM main."GL Postings" p )"
                       R"(WHERE %1 GROUP BY p.Account, p.Sequence) AS posted )"
                       R"(WHERE "GL Accounts".Account = posted.Account )"
                       R"(AND "GL Accounts".Sequence = posted.Sequence)")
            .arg(selection.Condition),
        selection.Bound);
}

// What the postings do to a cost is added up first: one that is reversed and posted again stays what it was.
void WriteJobCosts(const Selection& selection) {
    clsGLPosting posting;
    clsJCDetail detail;
    BilledCosts billed;
    // A debit is a cost, whatever the account's normal balance.
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT min(p.Key), sum(iif(a."Normal Balance" = 'C', -p.Amount, p.Amount)) )"
                            R"(FROM main."GL Postings" p JOIN "GL Accounts" a ON a.Account = p.Account )"
                            R"(AND a.Sequence = p.Sequence WHERE %1 AND p.Job <> '' )"
                            R"(GROUP BY p.Job, p.Category, p.Class, p.Vendor, p.Invoice ORDER BY 1)")
                 .arg(selection.Condition),
             selection.Bound)) {
        // The lowest key stands for the group: date and description come from that posting, the
        // amount from all of them. Postings of 500, -500 and 450 to a debit account with the same
        // five keys make one cost of 450. The rows must still be in the table here.
        posting.GoTo(row[0].ToInt());
        detail.AddNew();
        detail.Job = posting.Job;
        detail.Category = posting.Category;
        detail.Class = posting.Class;
        detail.Vendor = posting.Vendor;
        detail.Invoice = posting.Invoice;
        detail.InvoiceDate = posting.PostingDate;
        detail.ProcessingDate = posting.PostingDate;
        detail.Name = posting.Description;
        detail.Amount = detail.FromJournal = row[1].ToMoney();
        billed.Note(detail);
        detail.Post(); // without all five keys there is no cost to write
    }
    billed.Tell(QStringLiteral("The journal postings"), ProcessTitle);
}

} // namespace

GLWaitingPostings CountGLPostings() {
    GLWaitingPostings waiting;
    const QDate month = ControlInfo().EarliestGLPostingDate();
    // The maximum of the comparison is 1 as soon as one posting of the source names a job.
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT Source, count(*), max(Job <> '') FROM "GL Postings" )"
                            R"(WHERE "Posting date" >= ? AND "Posting date" < ? GROUP BY Source)"),
             {month, month.addMonths(1)})) {
        const QString source = row[0].ToText();
        const int count = int(row[1].ToInt());
        if (source == u"AP") waiting.AP = count;
        if (source == u"AR") waiting.AR = count;
        if (source == u"PR") waiting.PR = count;
        if (source == u"GJ") {
            waiting.GJ = count;
            waiting.WithJobs = row[2].ToBool();
        }
    }
    return waiting;
}

bool IsGLOpenMonthValid() {
    const int month = ControlInfo().CurrentlyOpenMonth();
    return month >= 1 && month <= 12 && ControlInfo().CurrentlyOpenYear() >= 1994;
}

bool ProcessGLPostings(int ap, int ar, int pr, int gj) {
    if (ap + ar + pr + gj == 0) {
        AppMsgBox(QStringLiteral("You did not mark which postings to process."), OKOnly,
                  QStringLiteral("Mark Postings"));
        return false;
    }
    // Has to be open before the transaction and stay so until the end: CopyToArchive writes into
    // it, and its month limits the selections.
    const OpenMonthArchive archive;
    if (!archive.IsOpen()) return false;
    const bool done = RunInTransaction(CompanyDatabase(), ProcessTitle, [&] {
        for (const auto& [source, count] : {std::pair{"AP", ap}, {"AR", ar}, {"PR", pr}, {"GJ", gj}}) {
            if (count <= 0) continue;
            const Selection selection = SelectPostings(QString::fromLatin1(source), count, archive.Month());
            RequireAccounts(selection);
            CopyToArchive(selection);
            AddToBalances(selection);
            if (qstrcmp(source, "GJ") == 0) WriteJobCosts(selection);
            CompanyDatabase().Execute(
                QStringLiteral(R"(DELETE FROM main."GL Postings" AS p WHERE %1)").arg(selection.Condition),
                selection.Bound);
        }
        // The run adds to no column but "Current Month", so the other months' totals need no work.
        RecalculateTotalAccounts(false);
        ControlInfo().Update([](clsControlInfo& fresh) { fresh.MayChangeGLOpenMonth = false; });
    });
    // A rollback restores only the database; reading again makes the values in memory match it.
    if (!done) ControlInfo().Read();
    return done;
}

bool MayProcessJournal(int count) {
    if (count <= 0) return true;
    const Selection selection =
        SelectPostings(QStringLiteral("GJ"), count, ControlInfo().EarliestGLPostingDate());
    const QString selected =
        QStringLiteral(
            R"(FROM "GL Postings" p )"
            R"(JOIN "GL Accounts" a ON a.Account = p.Account AND a.Sequence = p.Sequence WHERE %1)")
            .arg(selection.Condition);
    // Credit accounts count negative, so this is debits less credits: 500 on a debit account and
    // 480 on a credit account leave 20, told as debits 20 higher.
    const Money difference =
        CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(iif(a."Normal Balance" = 'C', -p.Amount, p.Amount)) )") +
                            selected,
                        selection.Bound)
            .ToMoney();
    if (difference.IsZero()) return true;
    // A difference other than zero means that at least one row was selected, so latest[0] exists.
    const Rows latest =
        CompanyDatabase().Query(QStringLiteral(R"(SELECT "Entered by", Description )") + selected +
                                    QStringLiteral(" ORDER BY \"Entered at\" DESC, p.Key DESC LIMIT 1"),
                                selection.Bound);
    return AskCarefully(
        QStringLiteral("Process the General Journal postings anyway?  They are out of balance: the %1 are %2 "
                       "higher.\n\nThe latest, \"%3\", is by %4, who may still be entering the other side.")
            .arg(difference > Money() ? QStringLiteral("debits") : QStringLiteral("credits"),
                 difference.Abs().ToText(), latest[0][1].ToText(), latest[0][0].ToText()),
        ProcessTitle);
}

bool RecalculateTotalAccounts(bool allMonths) {
    QStringList months, sums;
    for (const QByteArray& name : clsGLAccount::BalanceNames()) {
        const QString month = u'"' + QString::fromLatin1(name) + u'"';
        months << month;
        // A credit total over credit accounts of 300 and a debit account of 50 becomes 250. Where
        // no posting account is in the range, ifnull makes it 0 instead of null.
        sums << QStringLiteral(R"(ifnull(sum(iif(p."Normal Balance" = t."Normal Balance", p.%1, -p.%1)), 0))")
                    .arg(month);
        if (!allMonths) break;
    }
    return RunInTransaction(CompanyDatabase(), QStringLiteral("GL Accounts"), [&] {
        // Totals are rebuilt from posting accounts and not from other totals, so the order of the
        // updates doesn't matter and a repeated run gives the same result.
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "GL Accounts" AS t SET (%1) = (SELECT %2 FROM "GL Accounts" p )"
                           R"(WHERE p.Type = 'P' AND p.Account >= t."Subtotal from" )"
                           R"(AND (p.Account, p.Sequence) <= (t.Account, t.Sequence)) WHERE t.Type = 'T')")
                .arg(months.join(u','), sums.join(u',')));
    });
}
