#include "gl/FinancialStatements.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

class frmGLChartOfAccounts : public ReportWindow {
public:
    frmGLChartOfAccounts() : ReportWindow(QStringLiteral("Chart of Accounts Report")) {}

protected:
    void Print(int destination) override {
        clsReport report;
        PrepareChartOfAccounts(report, {descriptions.IsChecked(), current.IsChecked(), previous.IsChecked()},
                               accounts.List());
        report.Chosen << accounts.ChosenText();
        Run(report, destination);
    }

private:
    Entry& descriptions = Body().CheckBox("chkDescriptions", QStringLiteral("&Descriptions"));
    Entry& current = Body().CheckBox("chkCurrent", QStringLiteral("&Current amounts"));
    Entry& previous = Body().CheckBox("chkPrevious", QStringLiteral("Previous a&mounts"));
    RangeButton& accounts = Body().Range("btnAccounts", QStringLiteral("All &Accounts"), Codes::Accounts);
};

class frmGLTrialBalanceWorksheet : public ReportWindow {
public:
    frmGLTrialBalanceWorksheet() : ReportWindow(QStringLiteral("Trial Balance Worksheet")) {}

protected:
    void Print(int destination) override {
        clsReport report;
        if (!PrepareTrialBalanceWorksheet(report, accounts.List())) return;
        Run(report, destination);
    }

private:
    QLabel* purpose = Body().Note(
        QStringLiteral("Often used by accountants and financial managers, this report has columns for "
                       "current debit and credit balances, and room to enter adjusting balances."));
    RangeButton& accounts = Body().Range("btnAccounts", QStringLiteral("All &Accounts"), Codes::Accounts);
};

const Command chart("mnuGLChartOfAccounts", [] { OpenWindow<frmGLChartOfAccounts>(); });
const Command worksheet("mnuGLTrialBalance", [] { OpenWindow<frmGLTrialBalanceWorksheet>(); });

} // namespace
