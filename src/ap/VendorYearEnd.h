#pragma once

#include <QStringList>

// How the vendors' purchase totals go into the next purchasing year.
enum class VendorYearEnd {
    RollOver,     // this year's become last year's
    ThisYearOnly, // last year's are correct
    KeepTotals    // all are correct
};

// Ends this purchasing year, unless another user has done so; checks already written in the new year count for that
// one. False, with the reason, when the year stays. Never inside a transaction.
bool ProcessVendorYearEnd(VendorYearEnd choice, int year);

// The vendors whose "Payments last year" is not what they were paid in the year that ends, with both amounts: their
// 1099 would be wrong without the roll over.
QStringList WrongWithoutRollOver(int year);

// Sets what was withheld from the vendors for insurance this year back to zero.
bool ResetInsuranceTotals();

// The year that the vendors' "Purchases this year" are of.
int PurchasingYear();

// The years for which a vendor may need his 1099: those of his totals, which need no check on file, and of this year
// and the last, by the processing date, those in which he has checks.
QStringList YearsWithPayments(const QString& vendor);
