#pragma once

#include "shared/values/Money.h"
#include <QDateTime>
#include <QHash>
#include <QString>

class clsControlInfo;

// How every module posts to the General Ledger.

// Asks about a date that lies a year after the open month and more than half a year ahead of today, once; No is
// the default. Windows ask it before they do anything with a date that is posted to or becomes the processing
// date.
bool IsYearRight(const QDate& date, const QString& title);
// Whether the date may be posted to: not before the open month, which is read afresh, since another user may
// have closed it. Says so under the title. Windows ask it before they process; what posts asks it again
// inside its transaction.
bool CheckPostingDate(const QDate& date, const QString& title);

// Begins a batch of "AP" or "AR" in the control information and gives the reference of all its postings:
// "20100915 07". No earlier batch of that date has it, whatever dates came between.
QString BeginGLBatch(clsControlInfo& fresh, const char* source, const QDate& date);

// The postings that one run of a process writes. Make it inside RunInTransaction, with what it belongs to: it
// ends the run, with the reason, when the month was closed meanwhile or an account takes no postings, so that
// the books never get half an entry. Several runs of one batch make one each.
class GLBatch {
public:
    // The year is not asked about where a posting takes back what stands there.
    GLBatch(const char* source, const QDate& date, const QString& reference, bool isYearKnown = false);

    // Posts a debit ('D') or credit ('C'). Nothing is written for account 0 and for an amount of zero.
    void Post(int account, char side, Money amount, const QString& description);
    // The same, but added to the waiting posting of this batch with that account and description, unless a bank
    // statement has marked it.
    void Gather(int account, char side, Money amount, const QString& description);

    int Count() const { return count; } // postings written
    QDateTime EnteredAt = QDateTime::currentDateTime();
    short Cleared = 0; // of the postings that follow, when the bank's statement has them already

private:
    void Write(int account, char side, Money amount, const QString& description, bool gather);

    QString source, reference;
    QDate date;
    int count = 0;
    using Content = std::pair<int, QString>; // account and description
    QHash<Content, qint64> waiting;          // their postings, once something is gathered
    bool knowsWaiting = false;
};

struct GLBatchEnd {
    const char* Source;
    QDate Date;          // of its postings
    QString ReportTitle; // "AP Process Checks, Batch 3"
    QString Caption;     // of the messages
    bool Ask = false;    // "Process General Ledger postings?"
};
// After the batch is committed: when it lies in the open month, prints what waits of its source and processes
// that into the balances. Otherwise it waits for the General Ledger's own process. False, with the reason,
// when it could not be processed now.
bool EndGLBatch(const GLBatchEnd& batch);
