#pragma once

#include "shared/report/clsReport.h"
#include "shared/window/ReportWindow.h"

// What the windows of the payroll reports have in common: the choice of employees.
class PRReportWindow : public ReportWindow {
protected:
    using ReportWindow::ReportWindow;

    RangeButton& ChooseEmployees(bool withInactive = true) {
        return Body().Range("btnEmployees", QStringLiteral("All &Employees"), Codes::Employees,
                            [withInactive] {
                                CodeContext context;
                                context.IncludeInactive = withInactive;
                                return context;
                            });
    }
};
