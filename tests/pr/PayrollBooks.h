#pragma once

#include "jc/JobCost.h"
#include "pr/Payroll.h"
#include "pr/clsPRDeduction.h"

enum Account {
    Wages = 50000,
    Office = 50100,
    Direct = 50200,
    Indirect = 50300,
    Bonus = 50400,
    Cash = 10100,
    Dues = 21100
};

// Social Security and Medicare of 1,000.00 are 62.00 and 14.50 for the employer too, federal
// unemployment 8.00.
class PayrollBooks : public JobCostTest {
protected:
    PayrollBooks() {
        AddPayrollAccount();
        for (const int number : {Wages, Office, Direct, Indirect, Bonus, Cash, Dues}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            account.NormalBalance = number == Dues ? "C" : "D";
            EXPECT_TRUE(account.Save());
        }
        AddEmployee("1", "H", 25_usd);
        Run.AddNew();
        Run.PostDate = QDate(2010, 9, 15);
        Run.IncludeHourly = Run.IncludeSalaried = true;
        SetAccounts();
    }
    void SetAccounts() {
        SetPayrollAccounts(Run);
        for (FieldBase* field : Run.Fields())
            if (auto* account = dynamic_cast<Field<int>*>(field)) {
                if (QByteArray(account->Name()).contains(" direct expense")) *account = Direct;
                if (QByteArray(account->Name()).contains("indirect expense")) *account = Indirect;
            }
        Run.PayrollUndistributedPayExpenseAccount = Office;
        Run.PayrollCashAccount = Cash;
    }
    void Work(const char* employee, const QList<WorkedHours>& lines) {
        TypeTimeCard(employee, lines);
        clsPRTimeCardHeader card;
        card.Read("=", employee);
        for (clsPRTimeCardDetail& line : card.Detail()) {
            line.Account = Wages;
            if (!line.Job().isEmpty()) line.Category = "100";
        }
        EXPECT_TRUE(card.Save());
    }
    void Assign(const char* employee, const char* code, const char* function, double amount, int taxable,
                const char* frequency = "EP") {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = code;
        item.Func = function;
        item.Method = "F";
        item.Frequency = frequency;
        item.Amount = amount;
        item.Taxable = taxable;
        item.CreditAccount = Dues;
        item.DebitAccount = Bonus;
        EXPECT_TRUE(item.Save());
        item.AssignDeduction(QString::fromLatin1(employee), {QString::fromLatin1(code)});
    }
    static Money Posted(int account) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)"),
                        {account})
            .ToMoney();
    }

    clsPRHistory Run;
};
