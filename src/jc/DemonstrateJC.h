#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QList>

// Gives the demonstration company its vendors and its jobs with budgets, from houses that are done to a clinic that
// has just begun.
void DemonstrateJC();

// Jobs that were done before are not on file any more.
inline const QDate FirstJobs(2010, 1, 1);

// What the work of a month costs, for the modules that post it: payables the vendors' bills, payroll the wages of
// class "L".
struct JobCost {
    QString Job, Category, Name, Class, Vendor;
    int Account;
    QDate Date;
    Money Amount;
};
QList<JobCost> JobCostsOf(const QDate& month);
Money PostWages(const QDate& month); // to the jobs; gives their sum for the ledger
