#pragma once

#include "pr/clsPRDeduction.h"
#include <QDate>

class clsPRStateTax;
class clsPRTax;
class clsPRTimeCardHeader;
struct PaidCheck;

// What of a card's pay each tax counts as wages, from the card and the pay items computed for it.
class TaxableWages {
public:
    // Of a card that a payroll is calculating: its sums of the year are those of earlier cards.
    TaxableWages(clsPRTimeCardHeader& card, clsPRTax& tax);

    Money Of(Taxes::Bits tax) const { return Sum(tax, &Item::Taxable); }
    // The same as the check was taxed, whatever was corrected since: these count against a tax's yearly limit.
    Money Taxed(Taxes::Bits tax) const { return Sum(tax, &Item::Taxed); }
    // What deductions have added to a withholding or an employer's tax.
    Money AddedTo(Taxes::Bits tax) const;
    Money Deferred() const { return deferred; }

private:
    friend QList<PaidCheck> PaidChecks(const QDate& first, const QDate& last, const QString& employee);
    TaxableWages() = default;
    void Defer(Money amount, Money thisYear, Money limit, const clsPRStateTax& state);

    struct Item {
        QString Func; // as of clsPRDeduction
        int Taxable, AddTax;
        int Taxed; // the taxability by which the check was calculated
        Money Amount;
    };
    Money Sum(Taxes::Bits tax, int Item::*taxability) const;
    QList<Item> items;
    Money pay;              // without what the card has as nontaxable
    Money deferred;         // into the 401(k)
    Money aboveLimit;       // the part of it that federal tax counts
    int taxedDeferrals = 0; // of the taxes that count all of it
};

// What the returns to the authorities take from a check.
struct PaidCheck {
    QString Employee, State;
    int Process, Number, WeeksWorked; // number 0: a card without a check
    QDate Date;
    Money Federal, SocialSecurity, Medicare; // with the employer's part
    TaxableWages Wages;
};
// The checks dated from the first day to the last one of the same year, employee by employee in their order.
QList<PaidCheck> PaidChecks(const QDate& first, const QDate& last, const QString& employee = {});

// What an employee's checks count as wages of the federal taxes.
struct FederalWages {
    QString Employee;
    Money Income, SocialSecurity, Medicare, Deferred; // the last is the 401(k)
};
// Of the checks from a day on. The earlier ones, from January on, count against the wage base of social security.
QList<FederalWages> FederalWagesSince(const QDate& first, const QList<PaidCheck>& checks, Money wageBase);
