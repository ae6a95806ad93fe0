#pragma once

#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"
#include "shared/window/ReportWindow.h"

// What the windows of the job cost reports have in common: the choice of jobs, and how it reaches a report.
class JobReportWindow : public ReportWindow {
protected:
    using ReportWindow::ReportWindow;

    // Jobs, and beside them the categories to print
    RangeButton& JobsAndCategories() {
        return Body().Range("btnJobs", QStringLiteral("All &Jobs"), [this](const QString&) {
            Chosen.ShowForm(clsParse::JobsAndCategories);
            return Chosen.JobParse;
        });
    }
    Entry& Box(Form& form, const char* name, const char* caption, bool isChecked = false) {
        Entry& box = form.CheckBox(name, QString::fromLatin1(caption));
        box.SetChecked(isChecked);
        return box;
    }
    // The selection takes both lists; each is empty for all.
    static void Select(clsReport& report, const char* field, const QString& list) {
        Select(report, RangeListToFormula(QString::fromLatin1(field), list, 6));
    }
    static void Select(clsReport& report, const QString& condition) {
        if (condition.isEmpty()) return;
        if (!report.SelectionFormula.isEmpty()) report.SelectionFormula += QStringLiteral(" and ");
        report.SelectionFormula += condition;
    }
    static bool Run(clsReport& report, int destination) {
        report.Destination = destination;
        return report.Action(true);
    }

    clsParse Chosen;
};
