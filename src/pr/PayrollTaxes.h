#pragma once

#include "shared/values/Money.h"
#include <QStringList>

class clsPREmployee;
class clsPRHistory;
class clsPRTax;
class clsPRTimeCardHeader;

// The tax steps of a payroll. They fill the card that the payroll is calculating: its gross pay, the pay
// items before taxes and the sums of the earlier cards are there, and its pay items after taxes are not.

// Why the employee's taxes cannot be computed, with his name; empty when they can.
QString TaxProblem(clsPREmployee& employee, clsPRTax& tax);

// Federal income tax, Social Security and Medicare of employee and employer, federal unemployment tax.
void FederalTax(clsPREmployee& employee, clsPRTimeCardHeader& card, clsPRTax& tax, Money& netPay);
// The working state's income tax, unemployment tax and disability insurance, and the accounts for them.
void StateTax(clsPREmployee& employee, const clsPRHistory& run, clsPRTimeCardHeader& card, clsPRTax& tax,
              Money& netPay);

// Where employees paid by this run work although no rates are entered: there they have no unemployment tax.
QStringList StatesWithoutTaxInformation(int process);

// Takes the amount, rounded to cents, from the net pay that is left, and lowers it to that. A negative one
// becomes 0.
void ToTheLimitsOfNetPay(Money& amount, Money& netPay);
