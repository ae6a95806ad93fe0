#pragma once

#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"

class clsPRTax;

// One payroll check that was written by hand, or that is printed by itself. What is typed stands in memory.
// Record makes it a payroll run of its own with a card beside the one that waits, and does so anew after
// changes. Then it is confirmed or cancelled, which leaves nothing behind; after a crash by the window that
// prints checks.
class HandwrittenCheck {
public:
    HandwrittenCheck(); // with the next number, on the processing date

    // False, said why, while printed checks are to be confirmed or when taxes are missing.
    static bool MayBegin();
    // A payroll that is calculated, and of which nothing is printed, goes back if the user agrees: it is then as if only
    // its dates and accounts had been entered. True when none stands in the way.
    static bool TakeBackPayroll();

    clsPRHistory Run; // what it posts to, and for which pay period
    clsPREmployee Employee;
    void ReadTaxesAnew(); // of the employee, who may have been corrected meanwhile
    void ProposePeriod(); // for which the employee is to be paid on the check's date
    // What is typed: number, date, and the figures of this card. Its lines are optional.
    clsPRTimeCardHeader Card;
    struct PayItem {
        QString Deduction, State, Name;
        QString Function; // that of clsPRDeduction
        int AddTax = 0;
        Money Amount;
    };
    bool IsSalary = true; // unless the user says that it is a bonus, or it is less
    bool IsWholeSalary() const;
    QList<PayItem> Items; // all on file
    void ReadItems();     // anew; the amounts stay

    Money TotalPay() const;
    Money TotalDeductions() const;
    Money NetPay() const { return TotalPay() - TotalDeductions(); }

    double WaitingHours() const; // on the employee's time card, which the next payroll pays

    QString NumberProblem() const; // why it can't be the check's; empty when it can
    bool IsRecorded() const { return Run.IsHandwritten(); }
    // False, with the reason, when nothing was written. What is not to be posted needs no accounts.
    bool Record(bool toLedger);
    bool Print();
    bool Confirm(bool toLedger);
    bool Cancel(); // false, with the reason, when it still counts

private:
    // The steps of Record
    void StoreRun(clsPRHistory& run) const;
    void StoreCard(const clsPRHistory& run, clsPRTimeCardHeader& card);
    void StorePayItems(clsPRTimeCardHeader& card) const;
    void StoreTaxes(const clsPRHistory& run, clsPRTax& tax, clsPRTimeCardHeader& card);
};
