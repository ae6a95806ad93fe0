#include "pr/PRReportTables.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "pr/windows/PRReportWindow.h"
#include "shared/Messages.h"
#include "shared/window/MainWindow.h"

// The reports on employees, their pay items and their hours.

namespace {

class frmPRTimeCardReport : public PRReportWindow {
public:
    frmPRTimeCardReport() : PRReportWindow(QStringLiteral("Payroll Time Cards")) { which.SetIndex(0); }

private:
    void Print(int destination) override {
        int process = clsPRTimeCardHeader::Waiting;
        if (which.Index() == 1) {
            clsPRHistory run;
            process = run.ReadUnprocessed() ? run.Process() : 0;
        }
        clsPRTimeCardHeader card;
        if (process == 0 || !card.ReadBy("ByProcess", "=", process)) {
            Message(which.Index() == 0 ? QStringLiteral("There are no unprocessed time cards on file.")
                                       : QStringLiteral("There are no processed time cards on file."));
            return;
        }
        clsReport report;
        InitReport(report, QStringLiteral("prtcard.rpt"));
        report.Formulas("Which", which.Index() == 0
                                     ? QStringLiteral("Time cards entered but not processed")
                                     : QStringLiteral("Time cards processed but no check printed"));
        Select(report, QStringLiteral("{PR Time card header.Process} = %1").arg(process));
        Select(report, "{PR Time card header.Employee}", employees.List());
        report.Chosen << employees.ChosenText();
        Run(report, destination);
    }

    Entry& which =
        Body().Options("rbnCards", {QStringLiteral("Show &time cards entered but not processed."),
                                    QStringLiteral("Show time &cards processed but no check printed.")});
    RangeButton& employees = ChooseEmployees(false);
};

class frmPRCertifiedPayrollReport : public PRReportWindow {
public:
    frmPRCertifiedPayrollReport() : PRReportWindow(QStringLiteral("Certified Payroll Report")) {
        const QDate latest = clsPRTimeCardHeader().LastCheckDate();
        for (Entry* date : {&first, &last}) date->SetDate(latest);
    }

private:
    void Print(int destination) override {
        if (!DatesInOrder(first, last)) return;
        clsReport report;
        InitReport(report, QStringLiteral("prcert.rpt"));
        if (!BuildCertifiedPayroll(report, {first.Date(), last.Date(), employees.List(), jobs.List()})) {
            Message(QStringLiteral("No variable rate employees were paid during the specified week."));
            return;
        }
        report.Formulas("Dates", QStringLiteral("Checks dated %1 to %2").arg(first.Text(), last.Text()));
        Run(report, destination);
    }

    Entry& first = Body().Date("fldDate0", QStringLiteral("Starting check date")).IfBlank(ProcessingDate);
    Entry& last = Body().Date("fldDate1", QStringLiteral("Ending check date")).IfBlank(ProcessingDate);
    RangeButton& employees = ChooseEmployees(false);
    RangeButton& jobs = Body().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
};

class frmPRDeductionHistory : public PRReportWindow {
public:
    frmPRDeductionHistory() : PRReportWindow(QStringLiteral("Payroll Deduction History")) {
        detail.SetChecked(true);
        clsPRTimeCardHeader checks;
        first.SetDate(checks.FirstCheckDate());
        last.SetDate(checks.LastCheckDate());
        deductions.Before = QStringLiteral("Ded/Pay/EC");
    }

private:
    void Print(int destination) override {
        if (!DatesInOrder(first, last)) return;
        clsReport report;
        InitReport(report, QStringLiteral("pradphst.rpt"));
        if (!BuildDeductionHistory(report.WorkTable<clsPRDeductionHistory>(),
                                   {first.Date(), last.Date(), employees.List(), deductions.List()})) {
            Message(QStringLiteral("There were no items in the range you specified."));
            return;
        }
        report.Formulas("Summary", summary.IsChecked());
        report.Formulas("Dates", QStringLiteral("Payrolls of %1 to %2").arg(first.Text(), last.Text()));
        report.Chosen << employees.ChosenText() << deductions.ChosenText();
        Run(report, destination);
    }

    Entry& first = Body().Date("fldDate0", QStringLiteral("Starting date")).IfBlank(ProcessingDate);
    Entry& last = Body().Date("fldDate1", QStringLiteral("Ending date")).IfBlank(ProcessingDate);
    Form& content = Body().Frame(QStringLiteral("Print"));
    Entry& detail = content.Option("rbnDetail", QStringLiteral("Detail"));
    Entry& summary = content.Beside().Option("rbnSummary", QStringLiteral("Summary"));
    RangeButton& employees = ChooseEmployees();
    RangeButton& deductions = Body().Range(
        "btnDeductions", QStringLiteral("All &Deductions/Pays/Contributions"), Codes::Deductions);
};

class frmPRDeductionReport : public ReportWindow {
public:
    frmPRDeductionReport() : ReportWindow(QStringLiteral("Deductions, Pays, Contributions")) {
        deductions.Before = QStringLiteral("Ded/Pays");
    }

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("pradp.rpt"));
        report.Formulas("empladp", !assignments.IsChecked());
        Select(report, "{PR Deductions.Deduction}", deductions.List());
        report.Chosen << deductions.ChosenText();
        Run(report, destination);
    }

    Entry& assignments = Box(Body(), "chkAssignments", "Show employee assignments");
    RangeButton& deductions = Body().Range(
        "btnDeductions", QStringLiteral("All &Deductions/Pays/Contributions"), Codes::Deductions);
};

class frmPREmployeeReport : public PRReportWindow {
public:
    frmPREmployeeReport() : PRReportWindow(QStringLiteral("Employee Report")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report,
                   addresses.IsChecked() ? QStringLiteral("premplst.rpt") : QStringLiteral("prempl.rpt"));
        Select(report, "{PR Employees.Employee}", employees.List());
        report.Chosen << employees.ChosenText();
        Run(report, destination);
    }

    Entry& addresses = Box(Body(), "chkAddresses", "Names and addresses only");
    RangeButton& employees = ChooseEmployees();
};

const Command timeCards("mnuPRTimeCardReport", [] { OpenWindow<frmPRTimeCardReport>(); });
const Command certified("mnuPRCertifiedPayroll", [] { OpenWindow<frmPRCertifiedPayrollReport>(); });
const Command deductionHistory("mnuPRDeductionHistory", [] { OpenWindow<frmPRDeductionHistory>(); });
const Command deductionList("mnuPRAddDeductionsReport", [] { OpenWindow<frmPRDeductionReport>(); });
const Command employeeList("mnuPREmployeeReport", [] { OpenWindow<frmPREmployeeReport>(); });

} // namespace
