#pragma once

#include "pr/PayPeriods.h"

class EarlierWages;
class clsPRDeduction;
class clsPREmployee;
class clsPRHistory;
class clsPRTax;
class clsPRTimeCardHeader;

// Turns the time cards that wait into the checks of a payroll run. Taxes are in PayrollTaxes.h, each pay item
// computes itself (clsPRDeduction).
class clsPRCalculation {
public:
    // Saves the run and calculates all its checks, anew when it has been calculated before, but for those of the
    // employees left out. Pay items that earlier checks of the pay period have taken are taken again only when
    // that is wanted. False, with the reason, when that cannot be; then nothing has changed.
    bool CalculatePayroll(clsPRHistory& run, const QStringList& leftOut = {}, bool itemsAgain = false);

    // Hours and pay of the card from its lines, and the salary. False when there is no pay.
    bool GrossPay(clsPREmployee& employee, clsPRTimeCardHeader& card);
    // Whose check would be another one if the run were calculated now, with the amount that he gets and the one that he
    // would get: "Ann Miller: $947.46 instead of $897.46". Nothing is written.
    QStringList ChangesSince(clsPRHistory& run);

    // Adds a pay item's amount to the figure of the card that it changes.
    static void AddPayItem(const clsPRDeduction& item, Money amount, clsPRTimeCardHeader& card);

    struct Rates {
        double Regular, Overtime, Premium;
    };
    // What an hour of a time card line pays. A salary is shared by the regular hours; without any it pays
    // those of an average period.
    static Rates PayRates(const QString& craft, const clsPREmployee& employee, double regularHours);

private:
    // All that follows from the gross pay, in memory.
    void FromGrossToNet(clsPREmployee& employee, const clsPRHistory& run, clsPRTimeCardHeader& card,
                        clsPRTax& tax, const EarlierWages& earlier);
    // The pay items that are taken before taxes, or those after them.
    void DeductionsAndPays(const clsPRHistory& run, clsPRTimeCardHeader& card, bool beforeTaxes,
                           Money& netPay);

    TakenItems taken;     // by earlier checks
    QStringList problems; // that keep the run from being calculated
};
