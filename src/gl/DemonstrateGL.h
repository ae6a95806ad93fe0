#pragma once

#include "shared/values/Money.h"
#include <QDate>

// Gives the demonstration company its chart of accounts with budgets, and what it had in October 2008. What it owed
// and was owed comes with the invoices of payables and receivables.
void DemonstrateGL();

// What a month brings on an account of income or expense: its budget, give or take a few percent.
Money DemonstrationAmount(int account, const QDate& month);

// Adds payroll and journal entries to what the other modules have posted in the month, and closes it.
void DemonstrateGLMonth(const QDate& month);

// September 2010, which stays open, with journal postings that wait to be processed.
void DemonstrateOpenMonth();
