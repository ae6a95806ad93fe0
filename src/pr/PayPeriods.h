#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QHash>
#include <QStringList>
#include <optional>

class clsPRDeduction;
class clsPREmployee;
class clsPRHistory;

// Which pay period comes next, and who has already got what for one.
//
// The checks of a payroll pay the period with the same end, and one that shares more than half of the days with theirs,
// whose dates may be mistyped. One that was written by hand pays every period that its own overlaps, since that is often
// guessed ahead. Voided checks pay none, nor does what is recorded in payroll only.

struct PayPeriod {
    QDate Start, End;

    int Days() const { return int(Start.daysTo(End)) + 1; }
    // Whether somebody who is paid that many times a year gets one like it. Five working days count as a week.
    bool IsOneOf(int payPeriods) const;
    // How far it is from one of those, by its length; 0: it is one.
    double DistanceFrom(int payPeriods) const;
    // One of its kind follows: weeks by the same weekdays, halves of a month and months by the same days. Who is paid
    // that many times a year gets one of his own kind after another one, such as a first period of three days.
    // Without a start it is not known, and stays the same.
    PayPeriod Next(int payPeriods = 0) const;

    bool operator==(const PayPeriod&) const = default;

private:
    int Weeks() const; // 0: no whole ones
    bool IsMonth() const;
    bool IsHalf() const; // of a month
};

// What the run is for, by its posting date and the people whom it would pay
struct ProposedPeriod {
    PayPeriod Period;
    std::optional<PayPeriod> PassedOver; // the one before it, when nobody has been paid for that
};
ProposedPeriod ProposePeriod(clsPRHistory& run);
// The same for a check written by hand on that date: the first period for which the employee has not got his pay.
PayPeriod ProposePeriod(const clsPREmployee& employee, const QDate& date);

// Which payroll was the first to pay some of those whom the run would pay for its period.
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
// Whom the run doesn't pay although he is chosen: he has a salary and came after its period or left before it, unless a
// range of only such people was chosen, or the periods of somebody in the range are nearer to its length than his own.
QList<NamedEmployee> WhoIsLeftOut(clsPRHistory& run);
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
