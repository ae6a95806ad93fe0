/*
 * Writes the General Ledger postings of a batch and afterwards offers to print and process them.
 * BeginGLBatch finds the batch number, the GLBatch constructor checks the date, and Post and
 * Gather both store through Write. A refused date or a failed save throws Abandoned. EndGLBatch
 * comes last, since it counts, prints and processes what has been stored for the source.
 */
#include "gl/GLBatch.h"

#include "gl/GLArchive.h"
#include "gl/GLProcess.h"
#include "gl/GLReports.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/Colleagues.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/clsMultiUser.h"
#include "shared/data/Files.h"
#include <QFileInfo>

namespace {

const QString Title = QStringLiteral("General Ledger Postings");

// A reference is the date, a space and the batch number: in "20100915 12" the first nine
// characters select the day and the rest, from the tenth, is 12. The cast makes 12 rank above 9,
// which it would not as text.
int HighestBatch(Database& postings, const char* source, const QDate& date) {
    return int(postings
                   .QueryValue(QStringLiteral(
                                   R"(SELECT max(CAST(substr(Reference, 10) AS INTEGER)) FROM "GL Postings" )"
                                   R"(WHERE Source = ? AND substr(Reference, 1, 9) = ?)"),
                               {QString::fromLatin1(source), date.toString(QStringLiteral("yyyyMMdd "))})
                   .ToInt());
}

int HighestProcessedBatch(const QDate& openMonth, const char* source, const QDate& date) {
    const QString path = FindFile(GLArchiveFileName(openMonth, true));
    if (!QFileInfo::exists(path)) return 0;
    try {
        Database archive(path);
        archive.ExecuteScript(QStringLiteral("PRAGMA cache_size = 100")); // read once, several times as fast
        return HighestBatch(archive, source, date);
    } catch (const DatabaseError& problem) {
        // A busy archive may hold a higher number, so going on with 0 could give out a number
        // twice.
        if (problem.IsBusy()) throw;
        return 0; // whoever processes the postings is told
    }
}

} // namespace

// Asks only about a date at least twelve months after the open month and also more than six months
// after today. With September 2010 open, 31 August 2011 passes at once. A confirmed date is
// remembered until another is confirmed; a No is not kept.
bool IsYearRight(const QDate& date, const QString& title) {
    struct ConfirmedDate {
        QDate Date;
    };
    QDate& confirmed = Remembered<ConfirmedDate>().Date;
    clsControlInfo information;
    information.Read();
    const QDate open = information.EarliestGLPostingDate();
    if (date == confirmed || date < open.addMonths(12) || date <= QDate::currentDate().addMonths(6))
        return true;
    if (!AskCarefully(
            QStringLiteral("Is the year %3 right?\n%1 is far ahead of today and of the open month, %2.")
                .arg(DateText(date), MonthText(open))
                .arg(date.year()),
            title))
        return false;
    confirmed = date;
    return true;
}

static bool IsMonthOpen(const QDate& date, const QString& title) {
    clsControlInfo information;
    information.Read();
    const QDate open = information.EarliestGLPostingDate();
    if (date.isValid() && date >= open) return true;
    AppMsgBox(QStringLiteral("The currently open month in General Ledger is %1/%2.  You may not post to an "
                             "earlier month.")
                  .arg(open.month())
                  .arg(open.year()),
              InformationIcon, title);
    return false;
}

bool CheckPostingDate(const QDate& date, const QString& title) {
    // The month comes first, so an invalid or too early date is refused without the question about
    // its year.
    return IsMonthOpen(date, title) && IsYearRight(date, title);
}

QString BeginGLBatch(clsControlInfo& fresh, const char* source, const QDate& date) {
    return fresh.BeginBatch(source, date, [&] {
        // Either database may hold the highest number: 3 among the waiting postings and 5 in the
        // open month's archive give 5.
        return std::max(HighestBatch(CompanyDatabase(), source, date),
                        HighestProcessedBatch(fresh.EarliestGLPostingDate(), source, date));
    });
}

GLBatch::GLBatch(const char* source, const QDate& date, const QString& reference, bool isYearKnown)
    : source(QString::fromLatin1(source)), reference(reference), date(date) {
    // A known year skips only the question about it; the month is checked either way.
    if (!(isYearKnown ? IsMonthOpen(date, Title) : CheckPostingDate(date, Title))) throw Abandoned{};
}

void GLBatch::Post(int account, char side, Money amount, const QString& description) {
    Write(account, side, amount, description, false);
}

void GLBatch::Gather(int account, char side, Money amount, const QString& description) {
    // The first call loads the waiting postings of this source, reference and date, keyed by
    // account and lower-case description. Later calls rely on Write to keep that map current.
    if (!std::exchange(knowsWaiting, true))
        for (const Values& row : CompanyDatabase().Query(
                 QStringLiteral(R"(SELECT Key, Account, Description FROM "GL Postings" WHERE Source = ? )"
                                R"(AND Reference = ? AND "Posting date" = ? AND Cleared NOT IN (1, 2))"),
                 {source, reference, date}))
            waiting[{int(row[1].ToInt()), row[2].ToText().toLower()}] = row[0].ToInt();
    Write(account, side, amount, description, true);
}

void GLBatch::Write(int account, char side, Money amount, const QString& description, bool gather) {
    if (account == 0 || amount.IsZero()) return;
    clsGLAccount known;
    if (!known.IsGLPostingAccount(account)) {
        Abandon(QStringLiteral("%1:\n%2 is not a valid GL posting account.  Nothing was posted.")
                    .arg(description)
                    .arg(account),
                Title, ExclamationIcon);
    }
    clsGLPosting posting;
    posting.AddNew();
    posting.Account = account;
    posting.Description = description;
    // The key uses the description as the record returns it, not the argument, so that it compares
    // with stored text.
    const Content content{account, posting.Description().toLower()};
    // Moves from the new record to the waiting one, so the sum below adds to its amount: 100.00
    // and a signed 50.00 become 150.00.
    if (gather && waiting.contains(content)) posting.GoTo(waiting[content]);
    posting.Amount = posting.Amount() + SignedAmountOf(side, amount, known.NormalBalance());
    posting.Sequence = known.Sequence();
    posting.Source = source;
    posting.PostingDate = date;
    posting.Reference = reference;
    posting.Cleared = Cleared;
    posting.EnteredBy = Session().User;
    posting.EnteredAt = EnteredAt;
    // Amounts that cancel out leave no posting. Its key must go too, or the next Gather would go
    // to a deleted record.
    if (posting.Amount().IsZero()) {
        posting.Delete();
        waiting.remove(content);
    } else {
        if (!posting.Save()) throw Abandoned{};
        if (gather) waiting[content] = posting.BookMark();
    }
    // Counts amounts written, not records: two gathered into one posting count as two.
    ++count;
}

bool EndGLBatch(const GLBatchEnd& batch) {
    ControlInfo().Read();
    const QString source = QString::fromLatin1(batch.Source);
    // Having nothing to process counts as success, as does answering No below; false means the
    // lock was not obtained or processing failed.
    if (ControlInfo().IsInGLOpenMonth(batch.Date) != 1 || clsGLPosting().PostingsToPrint(source) == 0)
        return true;
    if (batch.Ask && AppMsgBox(QStringLiteral("Process General Ledger postings?\n\nNo leaves them for later, "
                                              "under \"General Ledger\", \"Process\", \"Postings\"."),
                               YesNo | QuestionIcon, batch.Caption) != AnswerYes)
        return true;
    HeldLock lock;
    const char* function = source == u"AP" ? "M01S2F01C" : source == u"AR" ? "M02S2F01A" : "M03S2F01";
    if (!TakeOrAsk(lock, function, QStringLiteral("GL Postings couldn't be processed.\n%1"), batch.Caption))
        return false;
    // Counted again under the lock, because others may have processed the postings while the
    // question was open.
    const int count = clsGLPosting().PostingsToPrint(source); // what comes later is printed by its own batch
    if (count == 0) return true;
    PrintPostings({source}, batch.ReportTitle);
    // Puts the count in the source's own place: 7 postings from "AR" are passed as 0, 7, 0, 0.
    const auto of = [&](const char* module) { return source == QLatin1String(module) ? count : 0; };
    return ProcessGLPostings(of("AP"), of("AR"), of("PR"), of("GJ"));
}
