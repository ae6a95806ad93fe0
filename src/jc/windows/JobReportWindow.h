#pragma once

#include "shared/report/clsReport.h"
#include "shared/window/ReportWindow.h"

// What the windows of the job cost reports have in common: the choice of jobs.
class JobReportWindow : public ReportWindow {
protected:
    using ReportWindow::ReportWindow;

    // Jobs, and beside them the categories to print
    RangeButton& JobsAndCategories() {
        return Body().Range("btnJobs", QStringLiteral("All &Jobs"), [this](const QString&) {
            Chosen.ShowForm(clsParse::JobsAndCategories);
            if (Chosen.CategoryParse.isEmpty()) return Chosen.JobParse;
            return (Chosen.JobParse.isEmpty() ? QStringLiteral("all") : Chosen.JobParse) +
                   QStringLiteral("; categories: ") + Chosen.CategoryParse;
        });
    }

    clsParse Chosen;
};
