#pragma once

#include "shared/data/Database.h"
#include <QDate>
#include <QStringList>
#include <functional>

// The open month's balances: balance-sheet accounts (below 30000) and income-statement accounts must offset
// each other.
struct PeriodProofs {
    Money BalanceSheetDebit, BalanceSheetCredit, IncomeDebit, IncomeCredit;
    Money BalanceSheet() const { return BalanceSheetDebit - BalanceSheetCredit; }
    Money Income() const { return IncomeDebit - IncomeCredit; }
};

// A module tells what of it still waits although it belongs to the month that is to be closed, each with the module's
// name before a colon:
//
//     static const WaitsForClose invoices([](const QDate& monthEnd) { return QStringList{…}; });
struct WaitsForClose {
    using Tell = std::function<QStringList(const QDate& monthEnd)>;
    explicit WaitsForClose(Tell tell);
};
// How it tells an invoice that is new (0), or the correction (1) or deletion (2) of one that the month has already.
QString WaitingInvoice(const char* module, const QString& invoice, const QString& owner, Money net,
                       int operation);

// Ends the month that is open when it begins. The caller holds the lock "M03S2F02" from before the first call until the window
// closes; it is given up only for the backups.
class PeriodClose {
public:
    // What the books leave to the window.
    std::function<bool()> OfferBackup; // the backup that processes need; true also when it is switched off
    std::function<bool()> MakeBackup;  // always asks for one
    std::function<void()> PrintResultPosting; // "glproc" with the two unprocessed postings of the result
    std::function<void()> PrintReport;        // "glperend", before any balance moves

    // Proves the month, offers to post its profit or loss, and the backup. Whether the month may be closed.
    bool Prepare();
    // Proves it again, prints the report and closes the month; true when the next one is open.
    bool Process();

    const PeriodProofs& Proofs() const { return proofs; }
    const QStringList& Verdict() const { return verdict; } // two lines
    // What may speak against closing it all the same
    static bool IsMonthOver();           // by the processing date or the computer's
    static QStringList WaitingInMonth(); // what the modules have entered for it and not processed

private:
    enum class State {
        ClosedMeanwhile,
        NoAccounts,
        WaitingPostings,
        Differ,
        ResultNotPosted,
        InBalance,
        Unchanged
    };
    State Examine();
    bool IsStillClosable();
    void OfferEarlierPostings();
    bool Check();
    bool SettleResult();
    bool PostResult();
    bool OutOfBalance();
    bool TakeLockAgain();
    bool Give(const QString& reason, bool closable);
    bool ClosePeriod();
    bool IsClosedMeanwhile() const;
    QString ClosedText() const;

    QDate month; // that the window shows; no other is closed
    PeriodProofs proofs;
    QStringList verdict{{}, {}};
    bool backupMade = false;
};

// Another month was opened in Control Information than the former, which may be done until something is posted.
// Balances and budgets typed for a month stay with it. Called in the transaction; false: the user keeps the former.
bool KeepTypedBalances(const QDate& former, const QString& title);

// The postings that carried a month's result to the balance sheet, as its archive has them: account, sequence
// and amount. The close made them, or the user did, from the debit to the credit account of Control Information.
// None when that was done otherwise, or not yet.
Rows ResultPostings(const QDate& month);
