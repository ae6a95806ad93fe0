/*
 * Turns the retirement figures on an employee's record into a deduction and an assignment that
 * ties it to him, and lists employees whose pay type is blank.
 */
#include "conversion/Payroll.h"

#include "pr/clsPRDeduction.h"
#include "pr/clsPREmployee.h"

void WriteRetirementPlan(const clsPREmployee& employee) {
    if (employee.Rate401k() == 0 && !employee.Amount401k()) return;
    const QString code = employee.Employee().trimmed();
    clsPRDeduction plan;
    plan.AddNew();
    plan.Deduction = QStringLiteral("RP") + code;
    plan.Name = QStringLiteral(" 401(k) plan for employee ") + code;
    plan.Func = "MD";
    plan.Frequency = "EP";
    // The rate wins when both are filled in: a rate of 5 and an amount of 50 give method "P" with
    // 5.
    const bool isFlat = employee.Rate401k() == 0;
    plan.Method = isFlat ? "F" : "P";
    plan.Amount = isFlat ? employee.Amount401k().ToDouble() : employee.Rate401k();
    plan.AddTax = Taxes::x401k;
    plan.Taxable = 0;
    plan.Reset = "A";
    // A deduction already on file under this code keeps its values; the assignment is saved either
    // way.
    if (!plan.IsOnFile()) plan.Save();
    clsPRDeductionAssignment assignment;
    assignment.AddNew();
    assignment.Employee = employee.Employee();
    assignment.Deduction = plan.Deduction();
    assignment.Save();
}

void NameUnknownPayType(const clsPREmployee& employee, QStringList& leftOut) {
    if (employee.EmployeeType().isEmpty())
        leftOut << QStringLiteral(
                       "Employee %1, %2, will not be paid until you choose Hourly or Salaried in the menu "
                       "Payroll under \"Employees\", on the page Taxes.")
                       .arg(employee.Employee().trimmed(), employee.FullName());
}
