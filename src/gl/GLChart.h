#pragma once

#include "gl/clsGLAccount.h"

// Keeping the chart of accounts and its divisions.

// Months of the current fiscal year that lie before the open month: Balance(n) down to Balance(0) are the
// fiscal year to date.
int FiscalMonthsBeforeOpen();
QDate FiscalYearMonth(int number); // first day of its first (0) to last (11) month

// Whether an account may be deleted, or its type changed: a posting account must have no balance in the open
// month and no posting that waits.
bool IsGLAccountDeletable(const clsGLAccount& account);
// The last month kept in which an account had a balance, counted back from the open one; -1: none. Statements of
// these months change when the account is deleted.
int LastMonthWithBalance(const clsGLAccount& account);

// Stores an account that was read or is new, with the fields that the user changed. Do not assign the open
// month's balance of an existing account: batches may be processed meanwhile. Refuses, with a message,
// another normal balance for a posting account with amounts.
bool SaveGLAccount(clsGLAccount& account);
// Refuses, with a message, when the account is in use by now.
bool DeleteGLAccount(clsGLAccount& account);
// After changes to the chart: every row's contra mark and every total, for all months.
bool RecalculateChart();

// A changed number takes along the departments and accounts that carry it. A number that is taken is refused
// with a message, as is the deletion of what accounts are assigned to.
bool AddGLDivision(int number, const QString& name); // with its department 0, "[all]"
bool ChangeGLDivision(int number, int newNumber, const QString& name);
bool DeleteGLDivision(int number); // and its departments
bool AddGLDepartment(int division, int number, const QString& name);
bool ChangeGLDepartment(int division, int number, int newNumber, const QString& name);
bool DeleteGLDepartment(int division, int number);
