/*
 * Prints the reports that go with processing, on the printer or in the preview. Job costs and
 * payments carry a mark in their table, which PrintFlagged takes away once the report is out; the
 * postings and period-end reports change no data and can be printed again.
 */
#include "gl/GLReports.h"

#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

namespace {

// Without a printer the user has it in the preview: the next batch must not list the same again.
bool Print(clsReport& report, const QString& title) {
    report.Formulas("ReportTitle", title);
    report.Destination = CurrentReportDevice().HasPrinter() ? clsReport::Printer : clsReport::Window;
    return report.Action();
}

// The rows that processes have marked to be printed. What others mark meanwhile waits for the next report.
void PrintFlagged(const char* table, const QString& reportTemplate, const QString& title) {
    Database& company = CompanyDatabase();
    const QString name = QLatin1String(table);
    // The row ids are fixed before printing, so that only these are unmarked later. If a sixth row
    // is marked while five are being printed, it keeps its mark.
    const Rows marked = company.Query(QStringLiteral(R"(SELECT rowid FROM "%1" WHERE Print = 1)").arg(name));
    if (marked.IsEmpty()) return;
    clsReport report;
    InitReport(report, reportTemplate);
    // When the report fails, the marks stay and the next call lists the same rows again.
    if (!Print(report, title)) return;
    RunInTransaction(company, title, [&] {
        for (const Values& row : marked)
            company.Execute(QStringLiteral(R"(UPDATE "%1" SET Print = 0 WHERE rowid = ?)").arg(name), row);
    });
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
    PrintFlagged("JC Detail", QStringLiteral("jcproc.rpt"), title);
}

void PrintJobPayments(const QString& title) {
    PrintFlagged("JC Payments", QStringLiteral("jcapchk.rpt"), title);
}

void PrintPeriodEnd() {
    clsReport report;
    InitReport(report, QStringLiteral("glperend.rpt"));
    // The title takes the open month from Control Information, so this has to run before the next
    // month is opened.
    Print(report, QStringLiteral("Accounting period closed for %1").arg(OpenMonthText()));
}
