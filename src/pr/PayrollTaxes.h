#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QHash>
#include <QStringList>

class TaxableWages;
class clsPREmployee;
class clsPRHistory;
class clsPRTax;
class clsPRTimeCardHeader;

// The tax steps of a payroll. They fill the card that the payroll is calculating: its gross pay, the pay
// items before taxes and the sums of the earlier cards are there, and its pay items after taxes are not.

// Why the employee's taxes cannot be computed, with his name; empty when they can.
QString TaxProblem(clsPREmployee& employee, clsPRTax& tax);

// What the checks of the year from runs before that one count against yearly limits: those of all employees, or of one.
class EarlierWages {
public:
    EarlierWages() = default; // none
    EarlierWages(const QDate& postDate, int process, const QString& employee = {});
    // A tax on what is left of its base; the kinds are those of Taxes::Bits.
    Money TaxOn(const TaxableWages& wages, const QString& employee, int tax, double rate, Money base) const;

private:
    QHash<std::pair<QString, int>, Money> sums;
};

// Federal income tax, Social Security and Medicare of employee and employer, federal unemployment tax.
void FederalTax(clsPREmployee& employee, clsPRTimeCardHeader& card, clsPRTax& tax, Money& netPay,
                const EarlierWages& earlier);
// The working state's income tax, unemployment tax and disability insurance, and the accounts for them.
void StateTax(clsPREmployee& employee, const clsPRHistory& run, clsPRTimeCardHeader& card, clsPRTax& tax,
              Money& netPay, const EarlierWages& earlier);

// What is said of the states where employees paid by this run work although their rates, or a cutoff, are missing.
QStringList MissingStateTaxes(int process);

// Takes the amount, rounded to cents, from the net pay that is left, and lowers it to that. A negative one
// becomes 0.
void ToTheLimitsOfNetPay(Money& amount, Money& netPay);
