#pragma once

#include "gl/GLBatch.h"

class BilledCosts;
class clsPREmployee;
class clsPRHistory;
class clsPRTimeCardHeader;

// Turns the checks of a payroll run into ledger postings and job costs, debits equal to credits for each
// check. Make it inside RunInTransaction; what cannot be posted ends that with the reason.
//
// When the month of the run was closed meanwhile, its postings take the first day of the open one. A void
// reverses posted checks on the run's post date, which its caller sets to that of the void.
class clsPRDistribution {
public:
    enum Direction { Post, Void };
    explicit clsPRDistribution(const clsPRHistory& run, Direction direction = Post);

    // All checks of the run that are not posted yet. One-time pay items are then used up, but not by a check
    // that was written by hand.
    void PostPayroll(bool isHandwritten = false);
    // One check, unless it is posted already or, for a void, is not.
    void PostEmployee(const clsPREmployee& employee, clsPRTimeCardHeader& card);

    // What a void has taken from a job
    struct VoidedCost {
        QString Job, Category, Class, Name;
        Money Amount;
    };
    QList<VoidedCost> Voided;
    BilledCosts* Billed = nullptr; // is told of the costs that change

    // After the commit: prints job costs and postings, and processes the latter into the open month's
    // balances.
    static void PrintPRAuditTrails(const clsPRHistory& run);
    static void PrintVoided(const clsPRHistory& run, const QList<VoidedCost>& costs);

private:
    // Pay that bears a part of the employer's taxes
    struct Basis {
        QString Job, Category, Class;
        int Account; // for taxes that go to the job
        Money Pay;
    };
    enum Detail { OfEmployee, OfPayroll };

    QList<Basis> PostWages();
    void PostPayItems(QList<Basis>& bases);
    void PostOverhead(QList<Basis> bases);
    void PostOverheadShare(const Basis& basis, int directAccount, int indirectAccount, Money share);
    void PostWithholdings();
    [[noreturn]] void Abandon(const QString& reason) const;
    [[noreturn]] void RefuseMissing(const QString& reason) const;
    bool AreCostsInDetail() const;
    void PostGLAmount(int account, char side, Money amount, Detail detail = OfEmployee);
    void PostJCAmount(const Basis& cost, Money amount, double hours, bool isOverhead);

    const clsPRHistory& run;
    Direction direction;
    QDate date;
    GLBatch ledger;
    const clsPREmployee* employee = nullptr; // whose check is at work
    clsPRTimeCardHeader* card = nullptr;
    bool inDetail = false; // whether its costs have its own number on the jobs, or that of the payroll
    Money balance;         // its debits less its credits
};
