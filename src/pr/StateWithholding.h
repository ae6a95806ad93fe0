#pragma once

#include "pr/clsPRTax.h"

// What the state income tax of one check depends on.
struct StateCheck {
    TaxFiler Filer; // the working state and the filing status there
    int PayPeriods = 52;
    int Exemptions = 0, AdditionalExemptions = 0, SpecialExemptions = 0;
    Money StateWages; // taxable ones of this check
    Money FederalWages;
    Money FederalWithholding, FICAWithholding, MedicareWithholding; // already taken from this check
    QString FederalStatus;
};

// Whether the state has an income tax that is withheld.
bool HasStateMethod(const QString& state);

// The state income tax of the check by the state's own method, 0 for a state without one. There must be pay
// periods.
Money StateWithholding(const StateCheck& check, clsPRTax& tax);

// The tax on an amount when each bracket's rate applies to what lies in it.
Money BracketTax(Money amount, const TaxBrackets& brackets);
// The rate of the bracket in which an amount lies; 0 beyond the last one.
double StepTableValue(Money amount, const TaxBrackets& brackets);
