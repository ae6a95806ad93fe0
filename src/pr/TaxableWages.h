#pragma once

#include "pr/clsPRDeduction.h"

class clsPRTax;
class clsPRTimeCardHeader;

// What of a card's pay each tax counts as wages, from the card and the pay items computed for it.
class TaxableWages {
public:
    // Before a card is saved by its payroll, its sums of the year are those of earlier cards.
    enum Sums { OfEarlierCards, WithThisCard };
    TaxableWages(clsPRTimeCardHeader& card, clsPRTax& tax, Sums sums);

    Money Of(Taxes::Bits tax) const;
    // What deductions have added to a withholding or an employer's tax.
    Money AddedTo(Taxes::Bits tax) const;

private:
    struct Item {
        QString Func; // as of clsPRDeduction
        int Taxable, AddTax;
        Money Amount;
    };
    QList<Item> items;
    Money pay;              // without pay that no tax counts
    Money deferred;         // into the 401(k)
    Money aboveLimit;       // the part of it that federal tax counts
    int taxedDeferrals = 0; // of the taxes that count all of it
};
