#pragma once

#include "pr/PRLibrary.h"

class clsReport;

// Work tables from which the payroll reports take their figures. They lie in memory only. Lists are range
// lists, empty for all; "False" means that there is nothing to report.

// A row of "PR Tax Liability": what is owed for the payrolls of a day of the quarter's months.
class clsPRTaxLiability : public Record {
public:
    explicit clsPRTaxLiability(Database& database)
        : Record(database, "PR Tax Liability", "clsPRTaxLiability") {}

    Field<short> Day{this, "Day"};
    FieldArray<Money> Month{this, NumberedNames("Month", 3)};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Day"}); }
};
// The figures of the quarterly federal return, as formulas and daily liabilities of the report.
bool Compute941Totals(clsReport& report, const QDate& quarter);

// A row of "PR Taxable Wages": what an employee's checks of a year count as wages.
class clsPRTaxableWages : public Record {
public:
    explicit clsPRTaxableWages(Database& database)
        : Record(database, "PR Taxable Wages", "clsPRTaxableWages") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<Money> Federal{this, "Federal"};
    Field<Money> SocialSecurity{this, "Social security"};
    Field<Money> Medicare{this, "Medicare"};
    Field<Money> Deferred{this, "401(k)"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Employee"}); }
};
// The same wages as in the year's four quarterly federal returns.
void BuildTaxableWages(clsPRTaxableWages& rows, int year);

// A row of "PR Quarterly Unemployment": an employee paid in the quarter.
class clsPRQuarterlyUnemployment : public Record {
public:
    explicit clsPRQuarterlyUnemployment(Database& database)
        : Record(database, "PR Quarterly Unemployment", "clsPRQuarterlyUnemployment") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<QString> SSN{this, "SSN", 11};
    Field<QString> Name{this, "Name", 51};
    Field<Money> YTDWages{this, "YTD wages"};
    Field<Money> QTDWages{this, "QTD wages"};
    Field<int> WeeksWorked{this, "Weeks worked"};
    Field<Money> ExemptWages{this, "Exempt wages"}; // those of the quarter above the yearly wage base

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Employee"}); }
};
// For the federal tax, or that of a state; the report gets its rate and tax number.
bool BuildUnemploymentTable(clsReport& report, const QDate& quarter, const QString& state);

// A row of "PR Deduction History": a deduction, a pay and a contribution of a check side by side.
class clsPRDeductionHistory : public Record {
public:
    explicit clsPRDeductionHistory(Database& database)
        : Record(database, "PR Deduction History", "clsPRDeductionHistory") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<int> Process{this, "Process"};
    Field<int> Line{this, "Line"};
    Field<int> Check{this, "Check"};
    Field<QDate> CheckDate{this, "Date"};
    Field<QString> Deduction{this, "Deduction", 6, Key<6>};
    Field<QString> DeductionName{this, "Deduction name", 50};
    Field<Money> DeductionAmount{this, "Deduction amount"};
    Field<QString> Pay{this, "Pay", 6, Key<6>};
    Field<QString> PayName{this, "Pay name", 50};
    Field<Money> PayAmount{this, "Pay amount"};
    Field<QString> EC{this, "EC", 6, Key<6>};
    Field<QString> ECName{this, "EC name", 50};
    Field<Money> ECAmount{this, "EC amount"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Employee", "Process", "Line"}); }
};
struct DeductionHistoryChoice {
    QDate From, To; // posting dates of the payrolls
    QString Employees, Deductions;
};
bool BuildDeductionHistory(clsPRDeductionHistory& rows, const DeductionHistoryChoice& choice);

// A row of "PR Certified": the hours of one kind that an employee worked on a job in a craft, day by day. Checks of the
// same days may pay for several weeks, such as forgotten hours or those of somebody who quits.
class clsPRCertified : public Record {
public:
    explicit clsPRCertified(Database& database) : Record(database, "PR Certified", "clsPRCertified") {}

    enum Kinds { Regular, Overtime, Premium };
    static inline const QList<QByteArray> Days{"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<int> Period{this, "Period"}; // the Julian day on which it begins
    Field<QString> PeriodStart{this, "Period start"};
    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<QString> Craft{this, "Craft", 4, Key<4>};
    Field<short> Kind{this, "Kind"};
    Field<short> StateExemptions{this, "State exemptions"};
    Field<QString> NameAddress{this, "Name/Address"};
    FieldArray<double> Hours{this, Days};
    Field<Money> Pay{this, "Pay"};
    Field<Money> DayPay{this, "Day pay"}; // the part of it for these hours: lines without a day have others

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Job", "Period", "Employee", "Craft", "Kind"});
    }
};
// A row of "PR Certified Pay": what the employee was paid for all work of the period, and what was withheld.
class clsPRCertifiedPay : public Record {
public:
    explicit clsPRCertifiedPay(Database& database)
        : Record(database, "PR Certified Pay", "clsPRCertifiedPay") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<int> Period{this, "Period"};
    Field<Money> Gross{this, "Gross"};
    Field<Money> Federal{this, "Federal"};
    Field<Money> FICA{this, "FICA"}; // with Medicare
    Field<Money> State{this, "State"};
    Field<Money> Other{this, "Other"};
    Field<Money> Net{this, "Net"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Employee", "Period"}); }
};
struct CertifiedPayrollChoice {
    QDate From, To; // check dates
    QString Employees, Jobs;
};
// Of employees who are paid by craft.
bool BuildCertifiedPayroll(clsReport& report, const CertifiedPayrollChoice& choice);

QStringList PayrollYears(); // in which payrolls were posted
