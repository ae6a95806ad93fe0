#pragma once

#include "shared/values/Money.h"
#include <QString>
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
bool ReadJobCost(clsJCDetail& detail, const APJobCostKey& key, const clsAPInvoice& invoice);

// Writes to job cost what a check pays on the invoice's lines, as their payments in memory tell. A cost that
// is missing there is made anew when it is paid, or any for allCosts. Gives the number of job cost payments.
int WriteJobPayments(clsAPInvoice& invoice, int check, bool allCosts = false);
