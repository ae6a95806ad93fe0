#pragma once

#include "pr/PRFields.h"

// A row of "PR History": a payroll run, or one that wrote a check by hand or voided some. It keeps what it
// was made with; each employee's part is the time card with the same process.
class clsPRHistory : public Record {
public:
    explicit clsPRHistory(Database& database = CompanyDatabase())
        : Record(database, "PR History", "clsPRHistory") {}

    Field<int> Process{this, "Process"};              // a new run gets its number when it is saved
    Field<int> StartingCheck{this, "Starting check"}; // 0: none is printed yet
    Field<int> EndingCheck{this, "Ending check"};
    Field<QString> EmployeeParse{this, "Employee parse"}; // range list
    Field<QDate> PostDate{this, "Post date"};
    Field<QDate> PayrollPeriodStartDate{this, "Payroll period start date"};
    Field<QDate> PayrollPeriodEndDate{this, "Payroll period end date"};
    Field<double> PROTRate{this, "Payroll overtime rate"}; // times the regular one
    Field<double> PayrollPremiumRate{this, "Payroll premium rate"};
    // A check by hand includes the salaried when it is a whole salary, and not the hourly. Older ones include both.
    Field<bool> IncludeHourly{this, "Include hourly"};
    Field<bool> IncludeSalaried{this, "Include salaried"};
    Field<int> PayrollCashAccount{this, "Payroll cash account"};
    Field<int> PayrollFedWHAccount{this, "Payroll Fed WH account"};
    Field<int> PayrollFICAWHAccount{this, "Payroll FICA WH account"};
    Field<int> PayrollMedicareWHAccount{this, "Payroll Medicare WH account"};
    Field<int> Payroll401KWHAccount{this, "Payroll 401(K) WH account"};
    Field<int> PayrollStateWHAccount{this, "Payroll State WH account"};
    Field<int> PayrollUndistributedPayExpenseAccount{this, "Payroll undistributed pay expense account"};
    Field<int> PayrollVacationPayExpenseAccount{this, "Payroll vacation pay expense account"};
    Field<int> PayrollSickPayExpenseAccount{this, "Payroll sick pay expense account"};
    Field<int> PayrollPersonalPayExpenseAccount{this, "Payroll personal pay expense account"};
    // Column names are spelled as they are in all files.
    Field<int> PayrollEmployersFUTLiabilityAccount{this, "Payroll Empoyer's FUT liability account"};
    Field<int> PayrollEmployersFICALiabilityAccount{this, "Payroll Employer's FICA liability account"};
    Field<int> PayrollEmployersMedicareLiabilityAccount{this,
                                                        "Payroll Employer's Medicare liability account"};
    Field<int> PayrollEmployersSUTLiabilityAccount{this, "Payroll Empoyer's SUT liability account"};
    Field<int> PRESDILiabAcct{this, "Payroll Empoyer's SDI liability account"};
    Field<int> PayrollEmployersFUTDirectExpenseAccount{this, "Payroll Empoyer's FUT direct expense account"};
    Field<int> PayrollEmployersFICADirectExpenseAccount{this,
                                                        "Payroll Employer's FICA direct expense account"};
    Field<int> PayrollEmployersMedicareDirectExpenseAccount{
        this, "Payroll Employer's Medicare direct expense account"};
    Field<int> PayrollEmployersSUTDirectExpenseAccount{this, "Payroll Employer's SUT direct expense account"};
    Field<int> PayrollEmployersSDIDirectExpenseAccount{this, "Payroll Employer's SDI direct expense account"};
    Field<int> PayrollEmployersFUTIndirectExpenseAccount{this,
                                                         "Payroll Empoyer's FUT indirect expense account"};
    Field<int> PayrollEmployersFICAIndirectExpenseAccount{this,
                                                          "Payroll Employer's FICA indirect expense account"};
    Field<int> PayrollEmployersMedicareIndirectExpenseAccount{
        this, "Payroll Employer's Medicare  indirect expense account"};
    Field<int> PayrollEmployersSUTIndirectExpenseAccount{this,
                                                         "Payroll Employer's SUT  indirect expense account"};
    Field<int> PayrollEmployersSDIIndirectExpenseAccount{this,
                                                         "Payroll Employer's SDI  indirect expense account"};
    Field<QString> PayrollOverheadPostingCategory{this, "Payroll overhead posting category", 6, Key<6>};
    Field<QString> PayrollOverheadPostingClass{this, "Payroll overhead posting class", 1, UpperCase};
    Field<bool> PayrollPostOverheadToJC{this, "Payroll Post overhead to JC"};
    Field<bool> PayrollUseJCOverheadCategory{this, "Payroll Use JC overhead category"};
    // The employees for whom it was calculated, one a line: who has lost his check since is told by them.
    Field<QString> Calculated{this, "Calculated employees"};
    Field<bool> ItemsAgain{this, "Pay items again"}; // also those that earlier checks of the period had taken
    Field<bool> TakenBack{this, "Taken back"};       // after its calculation: its cards wait for the next one
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};

    // A check written by hand that is not confirmed yet. Its ending check is known when it is recorded, the
    // numbers of other runs once they are confirmed.
    bool IsHandwritten() const { return StartingCheck() == 0 && EndingCheck() != 0; }
    // The same once it is confirmed, in SQL of the run "h"
    static constexpr const char* ByHand = R"((h."Starting check" = h."Ending check" )"
                                          R"(AND h."Calculated employees" = '' )"
                                          R"(AND h."Employee parse" <> ''))";

    int NextProcess(); // above that of every run and card
    // Before its first check is stored: takes a new number when there are later runs meanwhile, since only the
    // last one is ever found unprocessed.
    void RenewNumber() {
        if (CountRows(QStringLiteral("Process > ?"), {Process()}) > 0) Process = 0;
    }
    // The first run posted on or after the date, or the next one.
    int FindProcess(const QDate& date);
    int FirstProcessOfTheMonth() { return FindProcess(PostDate().addDays(1 - PostDate().day())); }
    int FirstProcessOfTheQuarter() { return FindProcess(QuarterStart(PostDate())); }
    int FirstProcessOfTheYear() { return FindProcess(YearStart(PostDate())); }

    // The codes of those whom it pays, in their order: all salaried ones, and hourly ones with lines on their
    // card, which is that of this run once it has processed them. Force takes all within the range.
    QStringList Employees(bool onlyProcessed, bool force = false);

    // The last run while its checks are not printed; else false and a new one with the company's settings. A run
    // without cards has only got its other accounts: it takes its dates and the cash account anew, and is for everybody.
    // One that was taken back stays as it was for half a pay period; then the next one is due.
    bool ReadUnprocessed();
    void Begin();        // a new one with the company's settings
    void TakeSettings(); // the company's as they are now, but for a cash account that the run has
    void SaveSettings(); // as the company's
    // For the next run. Of the settings only those that the company lacks.
    void SaveInControlInformation(bool isHandwritten = false);

    // What it posts to besides the cash account, as it is entered: one account for several fields.
    struct AccountFields {
        QString Name;
        QList<Field<int>*> Fields;
    };
    QList<AccountFields> OtherAccounts();

protected:
    bool SaveAt(Bookmark at) override {
        if (Process.IsNull()) Process = 0; // for Store
        return Record::SaveAt(at);
    }
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Process"}); }
    void Store(Bookmark at) override;

private:
    void TakeProposedDates();
};
