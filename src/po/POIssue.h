#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QMap>
#include <QStringList>

class clsPOBudget;
class clsPOBudgetLine;
class clsPOIssued;
class clsPOIssuedLine;
class clsPOPending;

// Issues the purchase orders that wait for it, which commits their amounts to the budgets of the jobs, and
// prints their forms; or prints the forms of issued orders again.
class POIssue {
public:
    QString Vendors, Numbers;             // ranges; empty for all
    QString Types = QStringLiteral("CS"); // of POTypes; variances are never issued
    QDate Date;                           // becomes the processing date
    bool PrintForms = true;               // after the issue
    bool PrintVerification = true;        // when categories are over budget
    bool VerifyByNumber = false;          // in place of by category

    // What keeps orders from being issued has been said. Those over budget may wait on when it is done.
    enum Result { MonthIsClosed, NothingDone, Finished };
    Result Process();
    int Issued = 0; // orders
    Money Amount;   // that they commit
    bool Reprint(); // false when there is none, or the user cancels

private:
    // By the name of the form, in lower case, with the numbers of its orders
    using Forms = QMap<QString, QStringList>;

    QStringList Chosen(const QString& condition) const;
    static bool CheckBudgets(const QStringList& numbers, clsPOBudget& budget, clsPOBudgetLine& lines);
    void Issue(clsPOPending& order) const;
    static bool Print(const Forms& forms);
};
