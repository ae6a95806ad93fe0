#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QHash>
#include <QStringList>

class Database;
class clsPRDeduction;
class clsPREmployee;
class clsPRHistory;

// Which pay period comes next, and who has already got what for one.
//
// A period belongs to the people whom it pays: each has one next, told by his own payrolls. The checks of a payroll pay
// the period with the same end. One that was written by hand pays every period that its own overlaps, since that is
// often guessed ahead. Voided checks pay none, nor does what is recorded in payroll only.

struct PayPeriod {
    QDate Start, End;

    // Whether somebody who is paid that many times a year gets one like it. Five working days count as a week.
    bool IsOneOf(int payPeriods) const;
    // One of its kind follows: weeks by the same weekdays, halves of a month and months by the same days. Who is paid
    // that many times a year gets one of his own kind after another one, such as a first period of three days.
    // Without a start it is not known, and stays the same.
    PayPeriod Next(int payPeriods = 0) const;

    bool operator==(const PayPeriod&) const = default;

private:
    int Days() const { return int(Start.daysTo(End)) + 1; }
    int Weeks() const; // 0: no whole ones
    bool IsMonth() const;
    bool IsHalf() const; // of a month
};

// What the run is for, by its posting date and the people whom it would pay: what most of them have next. Of those who
// are paid more often than others it is the turn of those whose payday has come first.
struct ProposedPeriod {
    PayPeriod Period;
    QList<PayPeriod> PassedOver; // those before it for which no payroll has paid them
    QStringList Missed;          // who among them has not got his pay for an earlier one, and which
};
ProposedPeriod ProposePeriod(clsPRHistory& run);
// The same for a check written by hand on that date: the first period for which the employee has not got his pay.
PayPeriod ProposePeriod(const clsPREmployee& employee, const QDate& date);

// What must stay when old checks are removed, as their row numbers. Each employee's for the period of his last payroll
// and for later ones, since his next period and what he has got already are told by them; from the period on that most
// of those have who are paid as often, if he was paid ahead. Who has had no payroll needs those since his last check by
// hand, who is inactive none. Besides, what everybody has got for a period whose voided check may be written anew, or
// with a one-time item that isn't over. Notes in the payrolls how long after their periods people were paid.
QStringList KeepPayPeriods(Database& file);

// Which payroll was the first to pay some of those whom the run would pay for just its period.
struct PaidBefore {
    QDate On; // none: not paid yet
    int Paid = 0, Employees = 0;
};
PaidBefore WhoIsPaid(clsPRHistory& run);

// Whether the check "c" of the run "h" has paid for the period between two dates, in SQL.
QString PaysPeriod(const QString& start, const QString& end);

struct NamedEmployee {
    QString Employee;
    QString Text; // the name, and what tells him apart
};
// Whom the run would pay for a period of another length than his own. None when it has that of nobody, as a first
// period of three days.
QList<NamedEmployee> PaidByOtherPeriods(clsPRHistory& run);
// The whole salaries that the run would pay once more; with the check when it was written by hand, since that may be a
// bonus.
QList<NamedEmployee> PaidSalaries(clsPRHistory& run);

// What other checks have taken, paid or contributed for the period of a run.
class TakenItems {
public:
    TakenItems() = default;
    explicit TakenItems(const clsPRHistory& run);

    // None of an item that comes with each check.
    Money Of(const QString& employee, const clsPRDeduction& item) const;
    // The codes of those from whom the run would take some of it again.
    QStringList Employees(clsPRHistory& run) const;

private:
    QHash<QStringList, Money> taken;
};
