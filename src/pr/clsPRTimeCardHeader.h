#pragma once

#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRTimeCardDetail.h"
#include "shared/data/OwnedRows.h"

class clsPRHistory;

// A row of "PR Time card header": an employee's time card and, once a payroll has calculated it, the check
// that pays it.
//
// A card that was read and gets another process moves there when it is saved, with its lines, in place of one
// that has no check. What the run that it leaves had computed of pay items goes.
class clsPRTimeCardHeader : public Record {
public:
    explicit clsPRTimeCardHeader(Database& database = CompanyDatabase())
        : Record(database, "PR Time card header", "clsPRTimeCardHeader") {}

    static constexpr int Waiting = 1;     // the process of a card that no payroll has taken yet
    static constexpr int LastNoCheck = 2; // check numbers 1 and 2 stand for balances of older books

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<int> Process{this, "Process"}; // that of clsPRHistory, or Waiting
    Field<QString> BankCode{this, "Bank code", 1};
    Field<int> Check{this, "Check"}; // 0: none yet
    Field<QDate> CheckDate{this, "Check date"};
    Field<bool> Printed{this, "Printed"};
    Field<bool> Posted{this, "Posted"};
    Field<bool> Cleared{this, "Cleared"}; // the bank
    Field<QString> State{this, "Working state", 2, UpperCase};
    Field<short> WeeksWorked{this, "Weeks worked"};

    // By Period: RegularPay[YearToDate](), as last calculated. Those of undistributed, vacation, sick and
    // personal time stay 0: nothing fills them.
    FieldArray<double> RegularHours{this, PeriodNames("Regular hours"), Hours};
    FieldArray<double> OvertimeHours{this, PeriodNames("Overtime hours"), Hours};
    FieldArray<double> PremiumHours{this, PeriodNames("Premium hours"), Hours};
    FieldArray<double> UndistributedHours{this, PeriodNames("Undistributed hours"), Hours};
    FieldArray<double> VacationHours{this, PeriodNames("Vacation hours"), Hours};
    FieldArray<double> SickHours{this, PeriodNames("Sick hours"), Hours};
    FieldArray<double> PersonalHours{this, PeriodNames("Personal hours"), Hours};
    FieldArray<Money> RegularPay{this, PeriodNames("Regular pay")};
    FieldArray<Money> OvertimePay{this, PeriodNames("Overtime pay")};
    FieldArray<Money> PremiumPay{this, PeriodNames("Premium pay")};
    FieldArray<Money> UndistributedPay{this, PeriodNames("Undistributed pay")};
    FieldArray<Money> VacationPay{this, PeriodNames("Vacation pay")};
    FieldArray<Money> SickPay{this, PeriodNames("Sick pay")};
    FieldArray<Money> PersonalPay{this, PeriodNames("Personal pay")};
    FieldArray<Money> FederalWithholding{this, PeriodNames("Federal withholding"), Unrounded};
    FieldArray<Money> FICAWithholding{this, PeriodNames("FICA withholding"), Unrounded};
    FieldArray<Money> MedicareWithholding{this, PeriodNames("Medicare withholding"), Unrounded};
    FieldArray<Money> StateWithholding{this, PeriodNames("State withholding"), Unrounded};
    FieldArray<Money> SUTWithholding{this, PeriodNames("SUT withholding"), Unrounded};
    FieldArray<Money> SDIWithholding{this, PeriodNames("SDI withholding"), Unrounded};
    FieldArray<Money> x401k{this, PeriodNames("401(k)"), Unrounded};
    FieldArray<Money> NontaxableOtherPay{this, PeriodNames("Nontaxable other pay")};
    FieldArray<Money> TaxableOtherPay{this, PeriodNames("Taxable other pay")};
    FieldArray<Money> NontaxableOtherDeductions{this, PeriodNames("Nontaxable other deductions")};
    FieldArray<Money> TaxableOtherDeductions{this, PeriodNames("Taxable other deductions")};
    FieldArray<Money> EmployersFICA{this, PeriodNames("Employer's FICA"), Unrounded};
    FieldArray<Money> EmployersMedicare{this, PeriodNames("Employer's Medicare"), Unrounded};
    FieldArray<Money> EmployersFUTA{this, PeriodNames("Employer's FUTA"), Unrounded};
    FieldArray<Money> EmployersSUTA{this, PeriodNames("Employer's SUTA"), Unrounded};
    FieldArray<Money> EmployersSDI{this, PeriodNames("Employer's SDI"), Unrounded};

    Field<int> StateWithholdingAccount{this, "State withholding account"};
    Field<int> StateSUTAccount{this, "State SUT account"};
    Field<int> StateSDIAccount{this, "State SDI account"};
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};
    // The state's unemployment tax of the employer as it was in force; older checks have not kept it
    Field<bool> SUTAKept{this, "SUTA kept"};
    Field<double> SUTARate{this, "SUTA rate", Limits{-999.99, 999.99, 3}}; // a percentage
    Field<Money> SUTABase{this, "SUTA wage base"};

    // Expense accounts for the employer's taxes to which the check was posted, as of clsPREmployee
    Field<int> UndistributedGL{this, "Undistributed GL expense"};
    Field<int> DistributedGL{this, "Distributed GL expense"};

    OwnedRows<clsPRTimeCardDetail> Detail{this};    // its lines, saved with it
    OwnedRows<clsPRDeductionDetail> PayItems{this}; // what a run has computed of them, saved with it too

    double TypedHours(); // on its lines, as they are now
    // The totals are those of the last calculation, whatever has been typed since.
    double TotalHours(Period period = ThisCard) const;
    Money TotalPay(Period period = ThisCard) const;
    Money OtherPay(Period period = ThisCard) const;
    Money OtherDeductions(Period period = ThisCard) const;
    Money TaxablePay(Period period = ThisCard) const;
    Money TotalDeductions(Period period = ThisCard) const;
    Money NetPay(Period period = ThisCard) const { return TotalPay(period) - TotalDeductions(period); }

    // The figures that are summed over quarter and year: not those of undistributed, vacation, sick and
    // personal time.
    QList<FieldArray<double>*> SummedHours();
    QList<FieldArray<Money>*> SummedAmounts();
    // The sums of quarter and year become those of the employee's checks from earlier runs, which are then
    // complete with this card.
    void RefreshHistoricalTotals(const clsPRHistory& run);
    void AddCurrentToHistoricalTotals();

    // The cards that a run has calculated wait again, without what it has computed of pay items. Those with a
    // check stay, and one that was typed anew meanwhile takes the place of the run's.
    void ReturnToWaiting(int process);
    // Whose hours ReturnToWaiting replaces by those typed anew: "Ann Hill: 8.00 hours in place of 40.00"
    QStringList TypedAnew(int process, const char* text = "%1: %2 hours in place of %3");
    // The run's cards wait again as they were typed, and what was typed meanwhile is added to theirs.
    void TakeBack(int process);

    // Saves the weeks and lines that a user has typed as the card that waits, wherever a calculation has moved
    // the employee's card meanwhile. A paid card stays as it is, and what someone else has typed is asked for.
    bool SaveTyped(const QString& title);
    bool DeleteUnpaid(const QString& title); // the employee's card, wherever it is now

    // Check numbers; a card without pay is a voided check.
    static constexpr const char* IsPaid = // in SQL
        R"("Regular pay" + "Overtime pay" + "Premium pay" + "Undistributed pay" + "Vacation pay" )"
        R"(+ "Sick pay" + "Personal pay" + "Nontaxable other pay" + "Taxable other pay" <> 0)";
    bool CheckExists(int number, bool reuseVoided = false); // without voided ones when they may be reused
    int FirstCheckNumber() { return int(Among(R"(min("Check"))", R"("Check" > 0)").ToInt()); }
    int LastCheckNumber() { return int(Among(R"(max("Check"))", R"("Check" > 0)").ToInt()); }
    // After those of removed checks too, but for higher ones than that; 0 when there are no cards
    int NextCheckNumber(int most = std::numeric_limits<int>::max());
    QDate FirstCheckDate() { return Among(R"(min("Check date"))").ToDate(); }
    QDate LastCheckDate() { return Among(R"(max("Check date"))").ToDate(); }
    QList<int> List() { return Numbers(QString()); }
    QList<int> Uncleared() { return Numbers(QStringLiteral(" AND Cleared = 0")); }
    bool ReadByCheck(const char* operation, int number) {
        return number > LastNoCheck && ReadBy("ByCheck", operation, number);
    }

    // Of this card's employee, by check date; 0: none
    int FirstProcessOfTheYear(int year) { return ProcessOfTheYear("min", year); }
    int LastProcessOfTheYear(int year) { return ProcessOfTheYear("max", year); }

protected:
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout& layout) const override;
    void Loaded() override {
        Detail.Forget();
        PayItems.Forget();
    }
    // "=" with the employee alone reads the card that waits, else the latest one when it has no check.
    bool ReadKeys(const char* operation, const Values& keys) override;
    bool DeleteKeys(const Values& keys) override;
    void Store(Bookmark at) override;

private:
    static constexpr Limits Hours{-99999999.99, 999999999.99, 2}, Unrounded{0, 0, 4};

    Value Among(const char* figure, const char* condition = "1", const Values& bound = {});
    QList<int> Numbers(const QString& condition);
    int ProcessOfTheYear(const char* which, int year);
};
