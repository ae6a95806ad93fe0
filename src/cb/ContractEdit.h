#pragma once

#include "ar/ARLibrary.h"
#include "cb/clsCBInformation.h"
#include "shared/data/EditSession.h"

inline const QString CBTitle = QStringLiteral("Contract Billing");

// One contract as its window edits it: the books change with Save only. The window binds its fields to the
// records and asks the questions.
class ContractEdit {
public:
    ContractEdit();

    EditSession Session;
    clsCBInformation Contract; // the open one, with its totals
    clsCBDetail Line;          // one of its lines at a time

    // A contract that is not on file is begun, with the company's usual accounts.
    bool Open(const QString& customer, const QString& contract);
    bool IsOpen() const { return isOpen; }
    bool IsNew() const { return isNew; }
    void Close(); // forgets the changes

    void ApplyRates(); // the retainage of all lines follows them
    // What the next request would take back if the line were deleted
    Money BilledOf(Bookmark line);
    // Work that is entered as billed before, while the header counts none as billed: the next application would
    // bill it again.
    Money BilledAgain();
    bool HasItem(const QString& itemNo, Bookmark otherThan);

    // The contract then carries a payment request to process. Accounts that were changed become those
    // that the next new contract begins with.
    bool Save();
    bool Delete(); // with its lines

private:
    void ProposeNextPeriod();
    bool isOpen = false, isNew = false;
    AccountsBefore accounts;
};

// Whether some contract has a payment request that waits; whether some is billed and paid in full.
bool HasUnprocessedContract();
bool HasCompletedContract();

// Begins a new contract with the schedule of values of an old one, of which nothing is billed yet.
struct ContractCopy {
    QString OldCustomer, OldContract, Customer, Contract;
    QString Job; // blank: the old contract's
    bool ChangeOrders = true;
    bool Run() const; // false when the old one is gone or the new one is on file
};
