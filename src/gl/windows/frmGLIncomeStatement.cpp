#include "gl/windows/frmGLIncomeStatement.h"

#include "gl/FinancialStatements.h"
#include "gl/GLChart.h"
#include "shared/window/MainWindow.h"
#include <QScopedValueRollback>

static const Command incomeStatement("mnuGLIncomeStatement", [] { OpenWindow<frmGLIncomeStatement>(); });

frmGLIncomeStatement::frmGLIncomeStatement() : ReportWindow(QStringLiteral("Income Statement")) {
    months = new MonthList("lstMonths", true);
    left.AddGrowing(months);
    left.Note(QStringLiteral(
        "To select a month, click on that month.\nTo select a range of months, click on the first "
        "month, then hold the shift key down and click on the last month."));

    period = &right.Frame(QStringLiteral("Period"))
                  .Options("rbnPeriod", {QStringLiteral("This month"), QStringLiteral("This quarter"),
                                         QStringLiteral("This year"), QStringLiteral("Custom")});
    period->SetIndex(ThisMonth);
    period->Changed([this] { ChoosePeriod(period->Index()); });
    type = &right.Frame(QStringLiteral("Report Type"))
                .Options("rbnType", {QStringLiteral("Standard"), QStringLiteral("Trial")});
    type->SetIndex(1);
    suppressZeros =
        &right.CheckBox("chkSuppressZeros", QStringLiteral("Suppress posting accounts with &zero balance."));
    accounts = &right.Range("btnAccounts", QStringLiteral("All &Accounts"), Codes::IncomeStatementAccounts);

    Form& budgets = right.Frame(QStringLiteral("Budgets"));
    showBudgets = &budgets.CheckBox("chkShowBudgets", QStringLiteral("Show Budgets"));
    budgets.Note(QStringLiteral("Variance as"));
    variance = &budgets.Options("rbnVariance", {QStringLiteral("Dollars"), QStringLiteral("Percentage")});
    variance->SetIndex(1);
    variance->Enable(false);
    showBudgets->Changed([this] {
        const bool withBudgets = showBudgets->IsChecked();
        variance->Enable(withBudgets);
        for (Entry* option : {type, suppressZeros}) option->Enable(!withBudgets);
        accounts->setEnabled(!withBudgets);
    });

    connect(months, &QListWidget::itemSelectionChanged, this, [this] { MonthsChosen(); });
}

// How many months from the open one back belong to a period.
int frmGLIncomeStatement::MonthsOf(int chosen) const {
    const int inYear = FiscalMonthsBeforeOpen() + 1;
    return chosen == ThisYear ? inYear : chosen == ThisQuarter ? (inYear - 1) % 3 + 1 : 1;
}

void frmGLIncomeStatement::ChoosePeriod(int chosen) {
    if (chosen == Custom) return;
    const QScopedValueRollback now(choosing, true);
    months->Refresh(); // both count from the same open month
    months->Choose(0, MonthsOf(chosen) - 1);
}

void frmGLIncomeStatement::MonthsChosen() {
    if (choosing) return;
    const auto fits = [this](int choice) {
        return months->Newest() == 0 && months->Oldest() == MonthsOf(choice) - 1;
    };
    // Of two periods of the same months the one already chosen stays.
    if (period->Index() != Custom && fits(period->Index())) return;
    period->SetIndex(fits(ThisYear)      ? ThisYear
                     : fits(ThisQuarter) ? ThisQuarter
                     : fits(ThisMonth)   ? ThisMonth
                                         : Custom);
}

void frmGLIncomeStatement::Print(int destination) {
    months->Refresh();
    if (months->Oldest() < 0) {
        Message(QStringLiteral("Please select a month for the report."));
        return;
    }
    clsReport report;
    if (showBudgets->IsChecked())
        PrepareComparativeStatement(report, months->Oldest(), months->Newest(), variance->Index() == 1);
    else if (!PrepareIncomeStatement(report, {months->Oldest(), months->Newest(), type->Index() == 1,
                                              suppressZeros->IsChecked(), accounts->List()}))
        return;
    Run(report, destination);
}
