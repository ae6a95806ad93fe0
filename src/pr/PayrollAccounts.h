#pragma once

#include "shared/values/Money.h"
#include <QHash>
#include <QStringList>
#include <set>

class clsPREmployee;
class clsPRHistory;
class clsPRTimeCardHeader;

// A tax that the employer pays for a check, and the run's expense accounts for it.
struct EmployersTax {
    const char* Name;
    Money Amount;
    int Direct, Indirect; // for wages on jobs, and for others
};
QList<EmployersTax> EmployersTaxes(const clsPRHistory& run, const clsPRTimeCardHeader& card);

// Finds what of calculated checks could not be posted, which would leave the books out of balance.
class PayrollAccounts {
public:
    explicit PayrollAccounts(const clsPRHistory& run) : run(run) {}

    void Check(const clsPREmployee& employee, clsPRTimeCardHeader& card);
    // What lacks a posting account, as Control Information names it: "Withheld, Federal tax: account 21100"
    const QStringList& Missing() const { return missing; }

    QString Hint() const; // where they are entered

private:
    // Where an account is entered: that of a state with its taxes, that of a pay item with the item
    enum Place { Posting, State, Item };
    void Need(int account, Money amount, const QString& purpose, Place place = Posting);
    void Add(const QString& text, Place place = Posting);
    const clsPRHistory& run;
    QHash<int, bool> takesPostings;
    QStringList missing;
    std::set<Place> places;
};
