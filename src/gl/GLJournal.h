#pragma once

#include "gl/clsGLPosting.h"
#include "shared/clsMultiUser.h"
#include <memory>

// What a journal entry lacks, for the window to go to.
enum class JournalField { None, Date, Account, Amount, Job, Category, Class, Vendor, Invoice };

// One session of journal entries with its running proof.
class GeneralJournal {
public:
    GeneralJournal() { Posting.AddNew(); }

    // The entry at hand: the window fills in date, account, amount (signed by the account's normal balance),
    // description, reference and the five job fields.
    clsGLPosting Posting;

    // Calls up an unprocessed posting and holds its lock. While another user has it the entry at hand stays,
    // with a message.
    bool Load(int key);
    bool IsLoaded() const { return Posting.Key() > 0; }

    // Checks the entry, asks what is to be asked and stores it. The next entry then begins with its date,
    // description and reference. On false the entry and the totals stand as before; the field tells where the
    // fault lies.
    bool Save(JournalField& wrong);
    bool Delete(); // the loaded posting
    void Cancel(); // gives up the entry and its lock
    // After these two the next entry begins as if the posting had never been called up.

    Money DebitTotal() const { return debit; }
    Money CreditTotal() const { return credit; }
    Money Proof() const { return debit - credit; }

private:
    JournalField Check();
    JournalField CheckJobFields();
    void Count(const QString& normalBalance, Money amount, int sign);
    void BeginNext();

    clsGLPosting before; // the entry at hand when a posting was called up
    Money debit, credit;
    QString storedSide; // normal balance and amount of the loaded posting as they were counted or stored
    Money storedAmount;
    QDateTime enteredAt; // of the first save, for the whole session
    std::unique_ptr<HeldLock> lock;
};
