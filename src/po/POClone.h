#pragma once

#include "po/OrderUpkeep.h"
#include <optional>

class clsPOCloning;
class clsPOPending;

// Makes new pending purchase orders as copies of others, of which neither issue nor invoices are carried
// over.
class POClone {
public:
    OrderChoice Originals;
    QString Number;                // of the copy where users number orders; there is one original then
    QString Vendor, Job;           // empty: those of the original
    std::optional<double> TaxRate; // percent, for originals of the taxable classes; the others keep theirs
    QString TaxableClasses;        // a range list; empty for all
    bool Preview = false;          // of the report on what the system has numbered

    // The numbers of the copies; when there are none, it has said why. The question is asked once it is known
    // how many there will be.
    QStringList Run(const MayChangeOrders& ask = {}) const;

private:
    QString NewNumber(const QString& job) const;
    void CheckCategories(const QStringList& numbers) const;
    QString Copy(clsPOPending& original, clsPOCloning& audit, QStringList& closed) const;
};
