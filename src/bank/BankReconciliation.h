#pragma once

#include "gl/clsBankAcct.h"
#include <map>
#include <tuple>
#include <vector>

// Bank accounts and the statements by which they are reconciled.

// The accounts of a company that has none yet: one for payroll too, unless that has a cash account of its own.
void MakeBankAccounts();
// Payroll numbers its checks apart or has a cash account of its own, and so may have its own bank account.
bool MayHavePayrollBank();
bool PayFromOneAccount(); // payables and payroll have the same cash account
// When what a statement brought is posted: what came too late for a closed month, in the open one.
QDate OpenDate(const QDate& wanted);
// Whether the row is still as the record read it: another user may have reconciled the account.
bool IsUnchanged(const clsBankAcct& account);

// As postings store it. What is excluded does not pass through the bank.
enum class BankMark { None, Cleared, Excluded };

// A check, a receipt, or a posting to the cash account that is neither.
struct BankItem {
    int Key = 0; // the check's or receipt's number, the posting's key
    QDate Date;
    Money Amount; // of a journal item: positive when it raises the balance
    BankMark Mark = BankMark::None, Stored = BankMark::None;
    QString Source; // "AP" or "PR"; a posting's reference
    QString Name;
    QDate Month;           // whose archive holds the posting; invalid: it waits in the company
    bool IsOlder = false;  // than the months of the usual list
    bool IsEntry = false;  // made in this reconciliation
    int OtherAccount = 0;  // of an entry
    bool IsCharge = false; // of the statement
    bool InLedger = true;  // its module has posted it
    int CashAccount = 0;   // that a check is drawn on; 0: not known

    bool IsChanged() const { return Mark != Stored; }
    bool IsClearedNow() const { return Mark == BankMark::Cleared && IsChanged(); }
    // The statement proposes its charges every month; the bank hasn't taken one that is unmarked.
    bool IsToPost() const { return IsEntry && (!IsCharge || Mark == BankMark::Cleared); }
    bool IsUnmarkedEntry() const { return IsToPost() && Mark != BankMark::Cleared; }
};

// One statement of one bank account. Nothing is stored until Save.
class BankReconciliation {
public:
    enum Lists { Checks, Deposits, Journal, ListCount };
    using Items = std::vector<BankItem>;

    explicit BankReconciliation(const clsBankAcct& account); // as it was just read or saved

    clsBankAcct Account;
    // Takes in figures of the statement that were corrected meanwhile. Gather then; the marks stay.
    void Correct(const clsBankAcct& account);

    // Reads the items, those that earlier reconciliations have cleared and journal postings from before the usual
    // months only when asked; marks and entries made here stay. The first time adds the statement's
    // service charge and interest. False when an archive could not be read: the items are as before.
    bool Gather(bool withCleared);
    const Items& List(int list) const { return items[size_t(list)]; }
    void SetMark(int list, int item, BankMark mark) { items[size_t(list)][size_t(item)].Mark = mark; }
    void Toggle(int list, int item); // to the next mark
    // An entry that the books lack: a debit to the cash account, a credit to the other one.
    void AddEntry(const QDate& date, int otherAccount, Money amount, const QString& description,
                  const QString& reference);
    bool HasChanges() const; // that the user made

    // Of what was marked here, less what was unmarked
    struct Sums {
        Money Credits, Debits;
    };
    Sums Totals() const;
    Money Cleared() const; // the opening balance with them
    Money Proof() const { return Cleared() - Account.ClosingBalance(); }

    // What the bank should have by the books: their balance without outstanding checks and receipts, from
    // which the outstanding journal postings are still to be taken.
    struct BookBalance {
        bool IsKnown = false; // the cash account takes postings
        Money Cleared, JournalEntries;
        // Outstanding checks of other cash accounts, by account: one may be this one's former number
        std::map<int, Money> Elsewhere;
        // AddArchives finds these.
        Money Excluded;        // journal postings marked as not passing through the bank
        bool HasOlder = false; // outstanding ones that are too old for the usual list
        // What the statements had before all that is outstanding. The first reconciliation begins with it.
        Money Opening() const { return Cleared - JournalEntries; }
        bool Explains(Money opening) const {
            const auto is = [&](Money balance) {
                Money all = balance;
                for (const auto& [account, outstanding] : Elsewhere) {
                    all += outstanding;
                    if (opening == balance + outstanding) return true; // a card's payments stand beside them
                }
                return opening == balance || opening == all;
            };
            return !IsKnown || is(Cleared) || is(Opening());
        }
    };
    BookBalance FromBooks() const;
    // Adds the outstanding journal postings that are too old for the usual list, and the excluded ones. False
    // when an archive could not be read.
    bool AddArchives(BookBalance& books) const;

    // Entries made here that the bank doesn't show: the user may have typed one wrongly, and then anew.
    QStringList UnmarkedEntries() const;
    // Stores the marks, posts the entries and begins the next statement: all of it, or nothing and the
    // reason; gather again then, for the books have changed.
    bool Save(bool postsUnmarked = true);
    void Print() const; // what Save has cleared

private:
    using Identity = std::tuple<int, QString, QDate, int>;
    static Identity IdentityOf(int list, const BankItem& item);
    // From which on journal postings are listed: six months before the statement's end, or where it starts.
    QDate UsualMonth() const;
    // Whether what passes through a cash account does so in this bank account. The marks decide between those
    // that share the cash account, and among all when none has it.
    bool IsDrawnHere(int cashAccount, Field<bool> clsBankAcct::*mark) const;
    bool GatherJournal(Items& found, bool withCleared);
    bool ReadMonths(Items& found, const QDate& first, const QDate& end, bool withCleared) const;
    void ReadPostings(Items& found, const QDate& month, bool withCleared) const;
    void AddStatementCharges();
    bool MustStore(const BankItem& posting) const;
    bool IsToPost(const BankItem& item) const {
        return item.IsToPost() && (postsUnmarked || !item.IsUnmarkedEntry());
    }
    bool MayPostEntries();
    void RequireSameStatement() const;
    void StoreChecksAndReceipts() const;
    void StorePostings(const QDate& month, const QByteArray& schema) const;
    void PostEntries() const;
    bool StoreArchives(const QList<QDate>& months, const std::function<void()>& andThen);
    void BeginNextStatement() const;

    Items items[ListCount];
    int nextEntry = -1;
    bool gathered = false;
    bool postsUnmarked = true;
    bool isCreditAccount = false; // the cash account's normal balance: postings count the other way
    struct EarlyMark {
        BankMark Before, Written;
    };
    std::map<Identity, EarlyMark> early; // of postings, stored before the rest
};
