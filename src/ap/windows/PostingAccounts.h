#pragma once

#include "ap/APLibrary.h"
#include "shared/window/Form.h"

class QLabel;

// The accounts to which checks are posted, as the control information has them: "fldCash", "fldPayables",
// "fldDiscounts" and, where insurance is withheld, "fldWorkersComp" and "fldLiability".
class PostingAccounts {
public:
    enum Kinds { OfChecks, OfInvoices };
    PostingAccounts(Window& window, Form& form, Kinds kind = OfChecks);
    PostingAccounts(const PostingAccounts&) = delete;
    PostingAccounts& operator=(const PostingAccounts&) = delete;

    // False when one takes no postings, or when it has the unusual side and the user doesn't want that: he
    // then stands on it, unless he cancelled.
    bool Accepts();
    // Of checks that were posted: shows their account in place of the company's. Without one they have several,
    // and the field may stay blank.
    void ShowCashOfChecks(int account);
    APAccounts Chosen() const; // those that were typed here; 0 for the others

private:
    QList<std::pair<Entry*, int APAccounts::*>> Entries() const;
    void TakeMissing(); // those that the control information has got since, as the refusal asks for

    Window& window;
    APAccounts former;
    bool mayLackCash = false;

public:
    Entry &Cash, &Payables, &Discounts;
    Entry *WorkersComp = nullptr, *Liability = nullptr; // withheld from invoices
};

// Starts with the processing date, or a later one that is given. The warning shows while postings of the date typed
// would have to wait; what else a window tells about the date follows it too.
void StartPostingDate(Entry& date, QLabel* warning, const QDate& earliest = {},
                      const std::function<void()>& follow = {});
