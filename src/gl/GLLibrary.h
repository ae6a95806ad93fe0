#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QString>

// Balance-sheet accounts lie below it, income and expense from it on.
constexpr int FirstIncomeAccount = 30000;

// The SQL for whether the bank's statements are reconciled, so that what it has not cleared must stay on file.
// The cleared rows of the table tell, and once these are removed the bank accounts: those that fit the
// conditions.
QString ReconcilesBank(const char* table, const char* accounts = "1", const char* rows = "1");

// How many months the first lies before the second; negative when it comes after.
int MonthsBetween(const QDate& month, const QDate& later);

// The amount typed for an account of normal balance "D" or "C": a trailing D or C of the other side turns its
// sign, so that the result is positive when it raises the balance.
Money SignedAmount(const QString& typed, const QString& normalBalance);

// "Not included: unprocessed postings (2), bills (1)" for the head of a report; "" for none.
QString NotIncluded(const QList<std::pair<const char*, int>>& waiting);

// Account lists read "10000, 12000-12999, 40000"; an empty one takes every account.
bool AccountInList(const QString& list, int account);
// The list as a report formula over the field, for instance "{GL Accounts.Account}".
QString AccountRangeFormula(const QString& field, const QString& list);
