#pragma once

#include "shared/report/clsReport.h"
#include "shared/window/ReportWindow.h"

// What the windows of the payroll reports have in common: the choice of employees.
class PRReportWindow : public ReportWindow {
protected:
    using ReportWindow::ReportWindow;

    RangeButton& ChooseEmployees(bool withInactive = true) {
        return Body().Range(
            "btnEmployees", QStringLiteral("All &Employees"), Codes::Employees,
            [withInactive] { return CodeContext{.IncludeInactive = withInactive, .TakeInactive = true}; });
    }
    bool DatesInOrder(const Entry& first, Entry& last) {
        if (first.Date() <= last.Date()) return true;
        return Refuse(
            QStringLiteral("The ending check date you entered is less than the beginning check date."), last);
    }
};
