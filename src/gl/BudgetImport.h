#pragma once

#include "shared/workbook/Workbook.h"
#include <QDate>

// Budgets from a spreadsheet: a row for each account, the budgets of consecutive months side by side.
// Months that headings name must follow each other from the first one on.
struct BudgetSheet {
    const Workbook& Book;
    int Sheet = 1;
    CellCode FirstAccount, FirstBudget; // in one row
    QDate FirstMonth;                   // of the first budget

    // Looks for both cells where such sheets have them; what is not found stays.
    void FindFirstCells();
};

// Only sheets with something near their beginning count.
QList<int> PopulatedSheets(const Workbook& book);
// Why budgets cannot begin with that month; empty when they can.
QString BudgetMonthProblem(const QDate& month);
// The columns that get the first month and those after it, or why the headings refuse that.
struct BudgetMonths {
    QList<int> Columns;
    QString Problem;
};
BudgetMonths FindMonths(const BudgetSheet& sheet);
// Replaces the budgets of the accounts in the sheet, down to its end; all of it or nothing. A blank cell leaves
// its month as it is, and an account that comes again keeps the budgets of its first row. Names such accounts
// and those that are not on file.
bool ImportBudgets(const BudgetSheet& sheet, const QString& title);
