#include "gl/GLReports.h"

#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

namespace {

bool Print(clsReport& report, const QString& title) {
    report.Formulas("ReportTitle", title);
    report.Destination = clsReport::Printer;
    return report.Action();
}

// The rows that a process has marked to be printed.
template <class RecordClass> void PrintFlagged(const QString& reportTemplate, const QString& title) {
    RecordClass rows;
    if (rows.PostingsToPrint() == 0) return;
    clsReport report;
    InitReport(report, reportTemplate);
    if (Print(report, title)) rows.ClearPrintFlag();
}

} // namespace

QString OpenMonthText() {
    return MonthText(ControlInfo().EarliestGLPostingDate(), QStringLiteral(", "));
}

void PrintPostings(const QStringList& sources, const QString& title) {
    QStringList quoted;
    for (const QString& source : sources) quoted << FormulaText(source);
    clsReport report;
    InitReport(report, QStringLiteral("glproc.rpt"));
    report.SelectionFormula =
        QStringLiteral("{GL Postings.Source} in [%1] and {GL Accounts.Type} = \"P\"").arg(quoted.join(u','));
    Print(report, title);
}

void PrintJobCosts(const QString& title) {
    PrintFlagged<clsJCDetail>(QStringLiteral("jcproc.rpt"), title);
}

void PrintJobPayments(const QString& title) {
    PrintFlagged<clsJCPayment>(QStringLiteral("jcapchk.rpt"), title);
}

void PrintPeriodEnd() {
    clsReport report;
    InitReport(report, QStringLiteral("glperend.rpt"));
    Print(report, QStringLiteral("Accounting period closed for %1").arg(OpenMonthText()));
}
