#pragma once

#include "shared/report/clsReport.h"

// Income statement and balance sheet, from the monthly balances of the chart of accounts.
struct GLStatement {
    int OldestMonth = 0, NewestMonth = 0; // counted back from the open month
    bool Trial = true;                    // debits and credits by account, not the formal statement
    bool SuppressZeros = false;           // posting accounts without a balance
    QString Accounts;                     // account list; empty: all
};

// A company whose balances the balance sheet adds.
struct GLOtherCompany {
    int Number;
    QString Database;
};

// The functions below prepare a report with its figures. False, with a message, when it cannot be printed.
bool PrepareIncomeStatement(clsReport& report, const GLStatement& statement);
// The balance sheet of one month. Each company's books may be open in another month.
bool PrepareBalanceSheet(clsReport& report, const GLStatement& statement,
                         const QList<GLOtherCompany>& others = {});
// The income statement beside its budgets.
void PrepareComparativeStatement(clsReport& report, int oldestMonth, int newestMonth,
                                 bool varianceAsPercentage);

struct ChartColumns {
    bool Descriptions = false, Current = false, Previous = false;
};
void PrepareChartOfAccounts(clsReport& report, const ChartColumns& columns, const QString& accounts);
// The open month's debit and credit balances with room for adjustments.
bool PrepareTrialBalanceWorksheet(clsReport& report, const QString& accounts);

// The account list as the formula "ParseAcct" and the text "RptParamAccts" of a report, with the selection.
// Refuses, with a message, a list that is too long.
bool SelectAccounts(clsReport& report, const QString& list, const QString& title);
