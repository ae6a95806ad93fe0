#pragma once

#include "shared/Messages.h"
#include "shared/values/Money.h"
#include <QStringList>
#include <map>

class clsJCDetail;

// The costs that a run changes although time and material invoices have billed them.
class BilledCosts {
public:
    void Note(const clsJCDetail& cost); // before the run changes what is stored under its keys
    // The same of one that is known as it is stored and as it will be, perhaps under other keys, or goes: then both
    // are the stored one.
    void Note(const clsJCDetail& stored, const clsJCDetail& now);
    // At its end: names what it did to each of them as a whole, and how the customer is billed that. A process prints
    // it too, since that may be done by somebody else weeks later.
    void Tell(const QString& run, const QString& title, int flags = InformationIcon | AlsoPrinted) const;

private:
    std::map<QStringList, Money> before;
};
