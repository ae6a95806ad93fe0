#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <map>
#include <tuple>

class clsAPInvoice;
class clsJCDetail;

// An invoice's lines added up as job cost keeps them.
struct APJobCostKey {
    QString Job, Category, Class;
    bool operator<(const APJobCostKey& other) const {
        return std::tie(Job, Category, Class) < std::tie(other.Job, other.Category, other.Class);
    }
};
struct APJobCost {
    Money Amount;
    std::map<int, Money> Paid; // by check
};
std::map<APJobCostKey, APJobCost> JobCostsOf(clsAPInvoice& invoice);

// Reads the stored cost; false when there is none, and the record is then a new one for it, without an
// amount.
bool ReadJobCost(clsJCDetail& detail, const APJobCostKey& key, const clsAPInvoice& invoice,
                 const QDate& posted);

// A check numbered below 0 stands for those of older books that are gone, which job cost may still know by
// their numbers. To be called before what it has paid of the invoice changes: job cost then has all of it under
// its number. Of other checks it does nothing. When several of an invoice are numbered so, the lowest stands for
// those that are gone; the others only gave their number up.
void GatherFormerPayments(const QString& vendor, const QString& invoice, int check);

// Takes job cost and its payments from what an invoice had posted to what it posts now; null stands for
// nothing. Costs of the journal, and those that an earlier invoice of that number has left, stay; one typed by
// hand gives way to a new invoice. Of a change a cost takes only what wasn't typed over it in the job already;
// one that the invoice no longer charges keeps nothing that was. What was posted to a category that is no longer
// on file went with it; a cost that is missing in one that is on file is posted whole. Says how it changed costs
// that were billed already; gives by how much the costs have changed.
Money ChangeJobCosts(clsAPInvoice* former, clsAPInvoice* now, const QString& name, const QDate& date,
                     const QString& title, bool toPrint);

// Writes to job cost what a check pays on the invoice's lines, as their payments in memory tell, where the
// category is still on file. A cost that is missing there is made anew. Gives the number of payments.
int WriteJobPayments(clsAPInvoice& invoice, int check, const QDate& date);
