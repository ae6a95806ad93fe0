#include "pr/PRLibrary.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPREmployee.h"
#include "shared/window/PickList.h"

// The employees, pay items and crafts, for windows that let a user choose from them.

namespace {

CodePicker::Picker PickFrom(Codes kind, const char* caption) {
    return [kind, caption](const CodeContext& context) {
        QList<QStringList> rows;
        for (const CodeAndName& row : ListOf(kind, context)) rows.append({row.Code, row.Name});
        return PickRow(QString::fromLatin1(caption), {HeadingOf(kind), QStringLiteral("Name")}, rows)
            .value(0);
    };
}

const CodeSource employees(
    Codes::Employees,
    [](const CodeContext& context) { return clsPREmployee().EmployeeList(context.IncludeInactive); },
    [](const QString& code, const CodeContext&) {
        clsPREmployee employee;
        return employee.Read("=", code) ? employee.FullName(true) : QString();
    });
const CodePicker employeePicker(Codes::Employees, PickFrom(Codes::Employees, "Payroll Employees"));
const CodePicker deductionPicker(Codes::Deductions, PickFrom(Codes::Deductions, "Payroll Deductions"));

const CodeSource crafts(
    Codes::Crafts, [](const CodeContext&) { return clsPRCraft().CraftList(); },
    [](const QString& code, const CodeContext&) {
        clsPRCraft craft;
        return craft.Read("=", code) ? craft.Description() : QString();
    });

} // namespace
