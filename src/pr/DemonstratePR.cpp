#include "pr/DemonstratePR.h"

#include "gl/clsGLAccount.h"
#include "pr/HandwrittenCheck.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDistribution.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Demonstrate.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/report/WasteBasket.h"

namespace {

enum Account { EmployeeDeductions = 21900, DirectLabor = 40100, OfficeSalaries = 50100, SmallTools = 50900 };

struct Craft {
    const char *Code, *Name;
    double Rate;
};
constexpr Craft Crafts[] = {
    {"CARP", "Carpenter", 28.50}, {"HELP", "Carpenter's helper", 18.25}, {"LABR", "Laborer", 17},
    {"MASN", "Mason", 29.75},     {"OPER", "Equipment operator", 31},    {"ROOF", "Roofer", 26.40},
};

struct Employee {
    const char *Code, *First, *Last, *Address, *City, *Phone, *SSN;
    char Type; // hourly, salaried or inactive
    bool ByCraft;
    double Rate;
    const char *Federal, *State, *StateStatus; // filing statuses
    int Exemptions;
    int Employed; // year
    char Sex;
};
const Employee Employees[] = {
    {"101", "Walter", "Dunn", "411 Osage Street", "Springfield", "2175550311", "331-40-1101", 'S', false,
     2350, "M", "IL", "ALL", 4, 1998, 'M'},
    {"102", "Carla", "Bishop", "29 Willow Lane", "Chatham", "2175550312", "338-52-1102", 'S', false, 1480,
     "S", "IL", "ALL", 1, 2004, 'F'},
    {"201", "Tom", "Arnold", "1820 East Cook Street", "Springfield", "2175550321", "341-46-1201", 'H', false,
     27.50, "M", "IL", "ALL", 3, 2001, 'M'},
    {"202", "Luis", "Ortega", "706 North 5th Street", "Springfield", "2175550322", "346-58-1202", 'H', true,
     24, "M", "IL", "ALL", 5, 2005, 'M'},
    {"203", "Janet", "Hobbs", "58 Prairie View Road", "Rochester", "2175550323", "349-60-1203", 'H', false,
     21.75, "S", "IL", "ALL", 1, 2007, 'F'},
    {"204", "Derek", "Moss", "3310 Stockton Drive", "Springfield", "2175550324", "355-62-1204", 'H', true,
     19.50, "S", "IL", "ALL", 0, 2009, 'M'},
    {"205", "Paul", "Reinhart", "14 County Line Road", "Vincennes", "8125550325", "310-44-1205", 'H', false,
     23.25, "M", "IN", "ALL", 2, 2008, 'M'},
    {"290", "Roy", "Tanner", "902 Peoria Road", "Springfield", "2175550390", "328-38-1290", 'I', false, 22,
     "S", "IL", "ALL", 1, 1999, 'M'},
};

void AddCrafts() {
    for (const Craft& plan : Crafts) {
        clsPRCraft craft;
        craft.AddNew();
        craft.Craft = plan.Code;
        craft.Description = plan.Name;
        craft.Unit = "hour";
        craft.RegularRate = AtoC(plan.Rate);
        craft.OvertimeRate = AtoC(plan.Rate * 1.5);
        craft.PremiumRate = AtoC(plan.Rate * 2);
        Require(craft.Save());
    }
}

void AddEmployees() {
    for (const Employee& plan : Employees) {
        clsPREmployee employee;
        employee.AddNew();
        employee.Employee = plan.Code;
        employee.FirstName = plan.First;
        employee.LastName = plan.Last;
        employee.Address1 = plan.Address;
        employee.City = plan.City;
        employee.State = plan.State;
        employee.Zip = plan.State == QByteArray("IN") ? "47591" : "62703";
        employee.Phone = plan.Phone;
        employee.SSN = plan.SSN;
        employee.EmployeeType = QString(QLatin1Char(plan.Type));
        employee.VarRate = plan.ByCraft;
        employee.PayRate = AtoC(plan.Rate);
        employee.PayPeriods = 52;
        employee.VacationHoursPerYear = 80;
        employee.VacationHoursRemaining = 32;
        employee.SickHoursPerYear = 40;
        employee.SickHoursRemaining = 24;
        employee.EmploymentDate = QDate(plan.Employed, 4, 5);
        employee.Rehire = true;
        employee.FederalMaritalStatus = plan.Federal;
        employee.FederalExemptions = short(plan.Exemptions);
        employee.WorkingState = plan.State;
        employee.Sex = QString(QLatin1Char(plan.Sex));
        clsPRStateExemptions& filed = employee.StateExemptions.Add();
        filed.State = plan.State;
        filed.Status = plan.StateStatus;
        filed.Exemptions = short(plan.Exemptions);
        if (plan.Type == 'I') {
            employee.TerminationDate = QDate(2010, 4, 30);
        } else {
            employee.NextReview = QDate(2011, 1, 10);
            clsPRReviews& review = employee.Reviews.Add();
            review.ActionDate = QDate(2010, 1, 11);
            review.Description = "Yearly review";
            review.Pay = AtoC(plan.Rate);
        }
        Require(employee.Save());
    }
}

struct PayItem {
    const char *Code, *Name, *Function, *Method;
    double Amount;
    int Credit, Debit, Taxable, AddTax;
    double Cutoff;
    const char* Reset;
    const char* Employees;
};
constexpr PayItem PayItems[] = {
    {"HEALTH", "Health insurance, employee's share", "MD", "F", 42.50, EmployeeDeductions, 0, 0, 0, 0, "E",
     "101 102 201 202 205"},
    {"401K", "401(k) withholding", "MD", "P", 5, 0, 0, 0, Taxes::x401k, 16500, "A", "101 201"},
    {"DUES", "Union dues", "MD", "F", 11.25, EmployeeDeductions, 0, Taxes::All, 0, 45, "M", "202 204"},
    {"LOAN", "Loan", "MD", "F", 50, EmployeeDeductions, 0, Taxes::All, 0, 500, "N", "203"},
    {"TOOLS", "Tool allowance", "MP", "F", 15, 0, SmallTools, 0, 0, 0, "E", "201 202 205"},
    {"PENSN", "Pension fund", "EC", "H", 1.25, EmployeeDeductions, DirectLabor, 0, 0, 0, "E", "202 204"},
};

void AddPayItems() {
    QMap<QString, QStringList> assigned;
    for (const PayItem& plan : PayItems) {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = plan.Code;
        item.Name = plan.Name;
        item.Func = plan.Function;
        item.Frequency = "EP";
        item.Method = plan.Method;
        item.Amount = plan.Amount;
        item.CreditAccount = plan.Credit;
        item.DebitAccount = plan.Debit;
        item.Taxable = plan.Taxable;
        item.AddTax = plan.AddTax;
        item.Cutoff = AtoC(plan.Cutoff);
        item.Reset = plan.Reset;
        // What an hour costs goes to the job where it was worked.
        if (qstrcmp(plan.Method, "H") == 0) item.JobParse = "1-99999";
        Require(item.Save());
        for (const QString& employee : QString::fromLatin1(plan.Employees).split(u' '))
            assigned[employee] << item.Deduction();
    }
    for (auto employee = assigned.cbegin(); employee != assigned.cend(); ++employee)
        clsPRDeduction().AssignDeduction(employee.key(), employee.value());
}

// The hours of a week that waits for its payroll.
struct Hours {
    const char *Employee, *Job, *Category;
    int Account;
    double Regular, Overtime;
    const char *Craft, *Day;
};
constexpr Hours Week[] = {
    {"201", "1015", "410", DirectLabor, 32, 0, "", ""},
    {"201", "3027", "810", DirectLabor, 8, 3.5, "", ""},
    {"202", "2003", "410", DirectLabor, 8, 0, "CARP", "Monday"},
    {"202", "2003", "410", DirectLabor, 8, 0, "CARP", "Tuesday"},
    {"202", "2003", "410", DirectLabor, 8, 1, "CARP", "Wednesday"},
    {"202", "2003", "410", DirectLabor, 8, 0, "CARP", "Thursday"},
    {"202", "4010", "410", DirectLabor, 8, 0, "ROOF", "Friday"},
    {"203", "", "", OfficeSalaries, 40, 0, "", ""},
    {"204", "2003", "410", DirectLabor, 8, 0, "HELP", "Monday"},
    {"204", "2003", "410", DirectLabor, 8, 0, "HELP", "Tuesday"},
    {"204", "2003", "410", DirectLabor, 8, 1, "LABR", "Wednesday"},
    {"204", "1015", "410", DirectLabor, 8, 0, "HELP", "Thursday"},
    {"204", "1015", "410", DirectLabor, 8, 0, "HELP", "Friday"},
    {"205", "1015", "410", DirectLabor, 40, 2, "", ""},
};

void AddTimeCards() {
    clsPRTimeCardHeader card;
    for (const Hours& worked : Week) {
        if (!card.Read("=", worked.Employee)) {
            card.AddNew();
            card.Employee = worked.Employee;
            card.WeeksWorked = 1;
        }
        clsPRTimeCardDetail& line = card.Detail.Add();
        line.Job = worked.Job;
        line.Category = worked.Category;
        line.Class = "L";
        line.Account = worked.Account;
        line.RegularHours = worked.Regular;
        line.OvertimeHours = worked.Overtime;
        line.Craft = worked.Craft;
        line.Day.SetText(QString::fromLatin1(worked.Day));
        SetEntered(card);
        Require(card.Save());
    }
}

void AddStateTaxes() {
    constexpr int Unemployment = 21700, IncomeTax = 21400;
    const struct {
        const char *State, *TaxID;
        double Rate, Cutoff;
    } states[] = {{"IL", "2280-0114", 3.3, 12520}, {"IN", "0117-7702", 2.7, 7000}};
    for (const auto& plan : states) {
        clsPRStateTax state;
        state.AddNew();
        state.State = plan.State;
        state.TaxID = state.SUTID = plan.TaxID;
        state.TaxAccount = IncomeTax;
        state.SUTAccount = Unemployment;
        state.SUTEmployerRate = plan.Rate;
        state.SUTEmployerCutoff = AtoC(plan.Cutoff);
        Require(state.Save());
    }
}

// A quarter that the payroll service has paid, until August.
struct Quarter {
    QDate Payday; // the last one
    int Months, Weeks, WeeksOfInactive;
};
const Quarter Quarters[] = {
    {QDate(2010, 3, 26), 3, 13, 13}, {QDate(2010, 6, 26), 3, 13, 4}, {QDate(2010, 8, 26), 2, 9, 0}};

Money Booked(int number, const Quarter& quarter) {
    clsGLAccount account;
    Require(account.IsGLPostingAccount(number));
    Money sum;
    for (int month = 0; month < quarter.Months; ++month)
        sum += account.Balance(9 - quarter.Payday.month() + month)();
    return sum;
}

// One check for each employee and quarter, as the help says, so that the year's wages and taxes are complete. They
// share what the ledger has; the crew had more hours in summer.
void RecordEarlierPay() {
    int number = 11;
    for (const Quarter& quarter : Quarters) {
        const auto weeks = [&](const Employee& plan) {
            return plan.Type == 'I' ? quarter.WeeksOfInactive : quarter.Weeks;
        };
        const auto account = [](const Employee& plan) {
            return plan.Type == 'S' || qstrcmp(plan.Code, "203") == 0 ? OfficeSalaries : DirectLabor;
        };
        const auto usual = [&](const Employee& plan) {
            return plan.Rate * (plan.Type == 'S' ? 1 : 40) * weeks(plan);
        };
        std::map<int, double> all;
        for (const Employee& plan : Employees) all[account(plan)] += usual(plan);
        const Money wages = Booked(DirectLabor, quarter) + Booked(OfficeSalaries, quarter);
        for (const Employee& plan : Employees) {
            if (weeks(plan) == 0) continue;
            const Money pay = Booked(account(plan), quarter).Times(usual(plan) / all[account(plan)]);
            HandwrittenCheck check;
            Require(check.Employee.Read("=", plan.Code));
            clsPRTimeCardHeader& card = check.Card;
            card.Check = number++;
            card.CheckDate = quarter.Payday;
            card.WeeksWorked = short(weeks(plan));
            check.ProposePeriod();
            card.RegularPay[ThisCard] = pay;
            card.FederalWithholding[ThisCard] = pay.Times(0.11); // the rates of the ledger's entries
            card.FICAWithholding[ThisCard] = pay.Times(0.062);
            card.MedicareWithholding[ThisCard] = pay.Times(0.0145);
            card.StateWithholding[ThisCard] = pay.Times(0.03);
            for (HandwrittenCheck::PayItem& item : check.Items)
                if (item.Deduction == u"401K" && (check.Employee.Employee().trimmed() == u"101" ||
                                                  check.Employee.Employee().trimmed() == u"201"))
                    item.Amount = wages.Times(0.02 / 2);
            if (plan.Type != 'S') {
                clsPRTimeCardDetail& line = card.Detail.Add();
                line.Account = account(plan);
                line.RegularHours = pay.ToDouble() / plan.Rate;
                card.RegularHours[ThisCard] = line.RegularHours();
            }
            Require(check.Record(false) && check.Confirm(false));
        }
    }
}

void CalculateWeek(clsPRHistory& run, const QDate& monday, const QDate& paid) {
    run.ReadUnprocessed();
    run.PostDate = paid;
    run.PayrollPeriodStartDate = monday;
    run.PayrollPeriodEndDate = monday.addDays(6);
    Require(clsPRCalculation().CalculatePayroll(run));
}

void PrintAndPost(clsPRHistory& run) {
    const WasteBasket basket;
    int check = NextPayrollCheck(run);
    PrintPayrollChecks(run, check);
    Require(ConfirmPayrollChecks(run, check));
    clsPRDistribution::PrintPRAuditTrails(run); // else the next payroll's lists begin with this one
}

} // namespace

void DemonstratePR() {
    const QDate today = ControlInfo().SysDate();
    AddCrafts();
    AddEmployees();
    AddPayItems();
    AddStateTaxes();
    RecordEarlierPay();
    AddTimeCards();
    clsPRHistory run;
    CalculateWeek(run, QDate(2010, 8, 30), today.addDays(-7));
    PrintAndPost(run);
    AddTimeCards();
    CalculateWeek(run, QDate(2010, 9, 6), today); // its checks wait for the printer
}
