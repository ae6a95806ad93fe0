#pragma once

#include "gl/clsGLAccount.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"

// What a payroll needs in a company of a test: one account for all that it posts to.
constexpr int PayrollAccount = 21000;

inline void AddPayrollAccount() {
    clsGLAccount account;
    account.AddNew();
    account.Account = PayrollAccount;
    account.Name = "Payroll";
    account.AccountType = "P";
    account.NormalBalance = "C";
    EXPECT_TRUE(account.Save());
}

inline void SetPayrollAccounts(clsPRHistory& run) {
    for (FieldBase* field : run.Fields())
        if (auto* account = dynamic_cast<Field<int>*>(field);
            account && QByteArray(account->Name()).endsWith("account"))
            *account = PayrollAccount;
}

// In Control Information, with these accounts.
inline void SetPayrollPeriod(const QDate& postDate, const QDate& start, const QDate& end) {
    clsPRHistory run;
    SetPayrollAccounts(run);
    run.PostDate = postDate;
    run.PayrollPeriodStartDate = start;
    run.PayrollPeriodEndDate = end;
    run.SaveInControlInformation();
}

// Single, with two exemptions, in a state without income tax.
inline void AddEmployee(const char* code, const char* type, Money rate) {
    clsPREmployee employee;
    employee.AddNew();
    employee.Employee = code;
    employee.FirstName = "Ann";
    employee.LastName = QStringLiteral("Miller ") + QString::fromLatin1(code);
    employee.EmployeeType = type;
    employee.PayRate = rate;
    employee.PayPeriods = 52;
    employee.FederalMaritalStatus = "S";
    employee.FederalExemptions = 2;
    employee.WorkingState = "TX";
    EXPECT_TRUE(employee.Save());
}

struct WorkedHours {
    const char* Job;
    double Regular, Overtime = 0;
    const char* Craft = "";
    short Day = 0;
};

// In place of what the employee's card holds.
inline void TypeTimeCard(const char* employee, const QList<WorkedHours>& lines) {
    clsPRTimeCardHeader card;
    if (!card.Read("=", employee)) {
        card.AddNew();
        card.Employee = employee;
    }
    card.Detail().clear();
    card.Process = clsPRTimeCardHeader::Waiting;
    for (const WorkedHours& worked : lines) {
        clsPRTimeCardDetail& line = card.Detail.Add();
        line.Job = worked.Job;
        line.RegularHours = worked.Regular;
        line.OvertimeHours = worked.Overtime;
        line.Craft = worked.Craft;
        line.Day = worked.Day;
        line.Account = PayrollAccount;
    }
    EXPECT_TRUE(card.Save());
}
