#include "gl/DemonstrateGL.h"

#include "gl/GLArchive.h"
#include "gl/GLBatch.h"
#include "gl/GLChart.h"
#include "gl/GLPeriodClose.h"
#include "gl/GLProcess.h"
#include "gl/clsGLPosting.h"
#include "jc/DemonstrateJC.h"
#include "shared/Demonstrate.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/clsMultiUser.h"

namespace {

enum Account {
    OperatingCash = 10100,
    PayrollCash = 10200,
    Receivable = 11000,
    RetainageReceivable = 11100,
    MaterialsInventory = 12000,
    PrepaidInsurance = 13000,
    AccumulatedDepreciation = 15900,
    Payable = 20100,
    FederalTaxWithheld = 21100,
    FICAPayable = 21200,
    MedicarePayable = 21300,
    StateTaxWithheld = 21400,
    RetirementPayable = 21500,
    FederalUnemployment = 21600,
    StateUnemployment = 21700,
    EquipmentLoan = 25100,
    CommonStock = 27100,
    RetainedEarnings = 28000,
    CurrentEarnings = 28500,
    Distributions = 28700,
    HomeIncome = 30100,
    RemodelingIncome = 30200,
    CommercialIncome = 30300,
    TimeAndMaterialIncome = 30400,
    InterestIncome = 30900,
    DirectLabor = 40100,
    DirectPayrollTaxes = 40200,
    Materials = 40300,
    Subcontractors = 40400,
    EquipmentRental = 40500,
    OtherJobCosts = 40600,
    OfficeSalaries = 50100,
    OfficePayrollTaxes = 50200,
    PaidLeave = 50300,
    Rent = 50400,
    Insurance = 50700,
    Depreciation = 51300,
    InterestExpense = 51400,
    BankCharges = 51500,
    ResultTransferred = 60000
};

// A line of the chart. The monthly amount is the budget of an average month; work follows the seasons.
struct ChartLine {
    int Number;
    char Type, Side;
    const char* Name;
    int Monthly = 0;
    bool Seasonal = false;
    int From = 0;
    short Division = 0, Department = 0;
};

constexpr ChartLine Chart[] = {
    {10000, 'H', 'D', "ASSETS"},
    {10050, 'S', 'D', "Current Assets"},
    {OperatingCash, 'P', 'D', "Cash - Operating Account"},
    {PayrollCash, 'P', 'D', "Cash - Payroll Account"},
    {10300, 'P', 'D', "Petty Cash"},
    {Receivable, 'P', 'D', "Accounts Receivable"},
    {RetainageReceivable, 'P', 'D', "Retainage Receivable"},
    {MaterialsInventory, 'P', 'D', "Materials Inventory"},
    {PrepaidInsurance, 'P', 'D', "Prepaid Insurance"},
    {14900, 'T', 'D', "Total Current Assets", 0, false, 10050},
    {15000, 'S', 'D', "Property and Equipment"},
    {15100, 'P', 'D', "Trucks and Trailers"},
    {15200, 'P', 'D', "Construction Equipment"},
    {15300, 'P', 'D', "Office Furniture and Equipment"},
    {AccumulatedDepreciation, 'P', 'C', "Accumulated Depreciation"},
    {17900, 'T', 'D', "Total Property and Equipment", 0, false, 15000},
    {19999, 'T', 'D', "TOTAL ASSETS", 0, false, 10000},
    {20000, 'H', 'C', "LIABILITIES AND EQUITY"},
    {20050, 'S', 'C', "Current Liabilities"},
    {Payable, 'P', 'C', "Accounts Payable"},
    {20300, 'P', 'C', "Customer Deposits"},
    {FederalTaxWithheld, 'P', 'C', "Federal Income Tax Withheld"},
    {FICAPayable, 'P', 'C', "Social Security Tax Payable"},
    {MedicarePayable, 'P', 'C', "Medicare Tax Payable"},
    {StateTaxWithheld, 'P', 'C', "State Income Tax Withheld"},
    {RetirementPayable, 'P', 'C', "401(k) Contributions Payable"},
    {FederalUnemployment, 'P', 'C', "Federal Unemployment Tax Payable"},
    {StateUnemployment, 'P', 'C', "State Unemployment Tax Payable"},
    {21750, 'P', 'C', "State Disability Insurance Payable"},
    {21800, 'P', 'C', "Subcontractors' Workers' Compensation Withheld"},
    {21850, 'P', 'C', "Subcontractors' Liability Insurance Withheld"},
    {21900, 'P', 'C', "Employees' Deductions Payable"},
    {22000, 'P', 'C', "Sales Tax Payable"},
    {24900, 'T', 'C', "Total Current Liabilities", 0, false, 20050},
    {25000, 'S', 'C', "Long-Term Liabilities"},
    {EquipmentLoan, 'P', 'C', "Equipment Loan"},
    {26900, 'T', 'C', "Total Long-Term Liabilities", 0, false, 25000},
    {27000, 'S', 'C', "Stockholders' Equity"},
    {CommonStock, 'P', 'C', "Common Stock"},
    {RetainedEarnings, 'P', 'C', "Retained Earnings"},
    {CurrentEarnings, 'P', 'C', "Current Year Earnings"},
    {Distributions, 'P', 'D', "Stockholder Distributions"},
    {28900, 'T', 'C', "Total Stockholders' Equity", 0, false, 27000},
    {29999, 'T', 'C', "TOTAL LIABILITIES AND EQUITY", 0, false, 20000},
    {30000, 'H', 'C', "INCOME"},
    {HomeIncome, 'P', 'C', "Contract Income - New Homes", 150000, true, 0, 1, 1},
    {RemodelingIncome, 'P', 'C', "Contract Income - Remodeling", 55000, true, 0, 1, 2},
    {CommercialIncome, 'P', 'C', "Contract Income - Commercial", 120000, true, 0, 2, 1},
    {TimeAndMaterialIncome, 'P', 'C', "Time and Material Income", 12000, true, 0, 2, 2},
    {30800, 'P', 'C', "Discounts Earned"},
    {InterestIncome, 'P', 'C', "Interest Income", 60},
    {39999, 'T', 'C', "TOTAL INCOME", 0, false, 30000},
    {40000, 'H', 'D', "COST OF CONSTRUCTION"},
    {DirectLabor, 'P', 'D', "Direct Labor", 19000, true},
    {DirectPayrollTaxes, 'P', 'D', "Payroll Taxes - Direct Labor", 1740, true},
    {Materials, 'P', 'D', "Materials", 102000, true},
    {Subcontractors, 'P', 'D', "Subcontractors", 123000, true},
    {EquipmentRental, 'P', 'D', "Equipment Rental", 7000, true},
    {OtherJobCosts, 'P', 'D', "Job Costs", 4500, true},
    {49000, 'T', 'D', "TOTAL COST OF CONSTRUCTION", 0, false, 40000},
    {49900, 'T', 'C', "GROSS PROFIT", 0, false, 30000},
    {50000, 'H', 'D', "OPERATING EXPENSES"},
    {OfficeSalaries, 'P', 'D', "Office Salaries", 20370},
    {OfficePayrollTaxes, 'P', 'D', "Payroll Taxes - Office", 1920},
    {PaidLeave, 'P', 'D', "Vacation, Sick and Personal Pay"},
    {Rent, 'P', 'D', "Rent", 3200},
    {50500, 'P', 'D', "Utilities", 650},
    {50600, 'P', 'D', "Telephone and Internet", 480},
    {Insurance, 'P', 'D', "Insurance", 2400},
    {50800, 'P', 'D', "Truck Fuel and Repairs", 2100, true},
    {50900, 'P', 'D', "Small Tools", 600, true},
    {51000, 'P', 'D', "Advertising", 900},
    {51100, 'P', 'D', "Office Supplies", 450},
    {51200, 'P', 'D', "Accounting and Legal Fees", 800},
    {Depreciation, 'P', 'D', "Depreciation", 3100},
    {InterestExpense, 'P', 'D', "Interest Expense", 700},
    {BankCharges, 'P', 'D', "Bank Charges", 45},
    {59000, 'T', 'D', "TOTAL OPERATING EXPENSES", 0, false, 50000},
    {59900, 'T', 'C', "NET INCOME", 0, false, 30000},
    {ResultTransferred, 'P', 'D', "Profit or Loss Transferred to Balance Sheet"},
};

constexpr double Seasons[] = {0.62, 0.66, 0.80, 0.95, 1.08, 1.18, 1.20, 1.22, 1.12, 1.05, 0.90, 0.72};

const QDate FirstMonth(2008, 10, 1), OpenMonth(2010, 9, 1);

// What the period close asks and says on its way through the months.
class AgreeingUser : public UserInterface {
public:
    AgreeingUser() : former(SetUserInterface(this)) {}
    ~AgreeingUser() override { SetUserInterface(former); }
    int Message(const QString& text, int flags, const QString& title) override {
        if ((flags & 7) == YesNo) return AnswerYes;
        if (text.startsWith(QStringLiteral("Currently open month has been changed"))) return AnswerOK;
        return former ? former->Message(text, flags, title) : AnswerCancel;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}

private:
    UserInterface* former;
};

Money Budget(const ChartLine& line, const QDate& month) {
    const double season = line.Seasonal ? Seasons[month.month() - 1] : 1;
    return Money(qRound(line.Monthly * season / 10) * 10.0);
}

const ChartLine& Line(int number) {
    return *std::find_if(std::begin(Chart), std::end(Chart),
                         [number](const ChartLine& line) { return line.Number == number; });
}

Money Balance(int number) {
    clsGLAccount account;
    account.IsGLPostingAccount(number);
    return account.Balance(0)();
}

struct Amount {
    int Account;
    Money Debit; // a credit when negative
};

void Post(const char* source, const QDate& date, const QString& description, const QList<Amount>& amounts) {
    Money proof;
    for (const Amount& amount : amounts) proof += amount.Debit;
    if (!proof.IsZero()) throw std::logic_error("Debits and credits differ: " + description.toStdString());
    Require(RunInTransaction(CompanyDatabase(), description, [&] {
        GLBatch batch(source, date, date.toString(QStringLiteral("yyyyMMdd")) + QStringLiteral(" 01"));
        batch.EnteredAt = date.startOfDay().addSecs(15 * 3600);
        for (const auto& [number, debit] : amounts) batch.Post(number, 'D', debit, description);
    }));
}

// A posting of the first account against the others: it takes what they leave.
void PostAgainst(int balancing, const char* source, const QDate& date, const QString& description,
                 QList<Amount> amounts) {
    Money rest;
    for (const Amount& amount : std::as_const(amounts)) rest -= amount.Debit;
    amounts.append({balancing, rest});
    Post(source, date, description, amounts);
}

void MakeChart() {
    AddGLDivision(1, QStringLiteral("Residential"));
    AddGLDepartment(1, 1, QStringLiteral("New Homes"));
    AddGLDepartment(1, 2, QStringLiteral("Remodeling"));
    AddGLDivision(2, QStringLiteral("Commercial"));
    AddGLDepartment(2, 1, QStringLiteral("Contracts"));
    AddGLDepartment(2, 2, QStringLiteral("Service and Repair"));
    for (const ChartLine& line : Chart) {
        const bool isGrandTotal = line.Type == 'T' && line.From % 10000 == 0;
        clsGLAccount account;
        account.AddNew();
        account.Account = line.Number;
        account.Name = line.Name;
        account.AccountType = QString(QLatin1Char(line.Type));
        account.NormalBalance = QString(QLatin1Char(line.Side));
        account.SubtotalFrom = line.From;
        account.SubtotalRanking = isGrandTotal ? 3 : line.Type == 'T' ? 2 : 1;
        account.BlankLines = line.Type == 'T' ? 1 : 0;
        account.Division = line.Division;
        account.Department = line.Department;
        SaveGLAccount(account);
    }
}

void SetDefaultAccounts() {
    clsControlInfo& information = ControlInfo();
    information.CurrentlyOpenMonth = short(FirstMonth.month());
    information.CurrentlyOpenYear = short(FirstMonth.year());
    information.ProfitLossDebitAccount = ResultTransferred;
    information.ProfitLossCreditAccount = CurrentEarnings;
    information.APAccount = Payable;
    information.APCashAccount = OperatingCash;
    information.APDiscountsEarnedAccount = 30800;
    information.APWCAccount = 21800;
    information.APGLIAccount = 21850;
    information.ARAccount = Receivable;
    information.ARCashAccount = OperatingCash;
    information.ARIncomeAccount = HomeIncome;
    information.SalesTaxAccount = 22000;
    information.RetainageReceivableAccount = RetainageReceivable;
    information.SeparatePRCheckNumbers = true;
    information.PayrollCashAccount = PayrollCash;
    information.PayrollFedWHAccount = FederalTaxWithheld;
    information.PayrollFICAWHAccount = FICAPayable;
    information.PayrollMedicareWHAccount = MedicarePayable;
    information.Payroll401KWHAccount = RetirementPayable;
    information.PayrollStateWHAccount = StateTaxWithheld;
    information.PayrollUndistributedPayExpenseAccount = OfficeSalaries;
    information.PayrollVacationPayExpenseAccount = PaidLeave;
    information.PayrollSickPayExpenseAccount = PaidLeave;
    information.PayrollPersonalPayExpenseAccount = PaidLeave;
    information.PayrollEmployersFUTLiabilityAccount = FederalUnemployment;
    information.PayrollEmployersFICALiabilityAccount = FICAPayable;
    information.PayrollEmployersMedicareLiabilityAccount = MedicarePayable;
    information.PayrollEmployersSUTLiabilityAccount = StateUnemployment;
    information.PayrollEmployersSDILiabilityAccount = 21750;
    for (Field<int>* direct : {&information.PayrollEmployersFUTDirectExpenseAccount,
                               &information.PayrollEmployersFICADirectExpenseAccount,
                               &information.PayrollEmployersMedicareDirectExpenseAccount,
                               &information.PayrollEmployersSUTDirectExpenseAccount,
                               &information.PayrollEmployersSDIDirectExpenseAccount})
        *direct = DirectPayrollTaxes;
    for (Field<int>* indirect : {&information.PayrollEmployersFUTIndirectExpenseAccount,
                                 &information.PayrollEmployersFICAIndirectExpenseAccount,
                                 &information.PayrollEmployersMedicareIndirectExpenseAccount,
                                 &information.PayrollEmployersSUTIndirectExpenseAccount,
                                 &information.PayrollEmployersSDIIndirectExpenseAccount})
        *indirect = OfficePayrollTaxes;
    information.Save();
}

void PostOpeningBalances() {
    PostAgainst(RetainedEarnings, "GJ", FirstMonth, QStringLiteral("Opening balances"),
                {{OperatingCash, 138450_usd},
                 {PayrollCash, 5000_usd},
                 {10300, 300_usd},
                 {MaterialsInventory, 18750_usd},
                 {PrepaidInsurance, 7200_usd},
                 {15100, 142800_usd},
                 {15200, 96500_usd},
                 {15300, 21400_usd},
                 {AccumulatedDepreciation, Money(-88350)},
                 {EquipmentLoan, Money(-126000)},
                 {CommonStock, Money(-50000)}});
}

// Until August a service did the payroll. Payroll has only the sums of its quarters.
void PostPayroll(const QDate& month) {
    const QDate payday = month.addDays(25);
    const Money onJobs = PostWages(month),
                labor =
                    month < FirstJobs ? std::max(onJobs, DemonstrationAmount(DirectLabor, month)) : onJobs,
                salaries = DemonstrationAmount(OfficeSalaries, month), gross = labor + salaries;
    const Money withheld[] = {gross.Times(0.11), gross.Times(0.062), gross.Times(0.0145), gross.Times(0.03),
                              gross.Times(0.02)};
    Money net = gross;
    for (const Money amount : withheld) net -= amount;
    Post("GJ", payday, QStringLiteral("Payroll, paid by the payroll service"),
         {{DirectLabor, labor},
          {OfficeSalaries, salaries},
          {FederalTaxWithheld, -withheld[0]},
          {FICAPayable, -withheld[1]},
          {MedicarePayable, -withheld[2]},
          {StateTaxWithheld, -withheld[3]},
          {RetirementPayable, -withheld[4]},
          {PayrollCash, -net}});
    for (const auto& [expense, wages] :
         {std::pair{DirectPayrollTaxes, labor}, {OfficePayrollTaxes, salaries}})
        PostAgainst(expense, "GJ", payday, QStringLiteral("Employer's payroll taxes"),
                    {{FICAPayable, -wages.Times(0.062)},
                     {MedicarePayable, -wages.Times(0.0145)},
                     {FederalUnemployment, -wages.Times(0.003)},
                     {StateUnemployment, -wages.Times(0.012)}});
    Post("GJ", payday, QStringLiteral("Transfer to payroll account"),
         {{PayrollCash, net}, {OperatingCash, -net}});
}

void PostTaxDeposits(const QDate& month) {
    for (const int liability : {FederalTaxWithheld, FICAPayable, MedicarePayable, StateTaxWithheld,
                                RetirementPayable, FederalUnemployment, StateUnemployment})
        PostAgainst(OperatingCash, "GJ", month.addDays(12), QStringLiteral("Payroll tax deposit"),
                    {{liability, Balance(liability)}});
}

void PostMonthEndEntries(const QDate& date) {
    Post("GJ", date, QStringLiteral("Depreciation"),
         {{Depreciation, 3100_usd}, {AccumulatedDepreciation, Money(-3100)}});
    Post("GJ", date, QStringLiteral("Insurance expired"),
         {{Insurance, 2400_usd}, {PrepaidInsurance, Money(-2400)}});
    PostAgainst(OperatingCash, "GJ", date, QStringLiteral("Equipment loan payment"),
                {{EquipmentLoan, 2400_usd}, {InterestExpense, Balance(EquipmentLoan).Times(0.06 / 12)}});
}

void PostOwnersEntries(const QDate& month) {
    const QDate lastDay = month.addMonths(1).addDays(-1);
    if (month.addMonths(1) < OpenMonth) // the last ones come with the bank's statement
        PostAgainst(OperatingCash, "GJ", lastDay, QStringLiteral("Bank charges and interest"),
                    {{BankCharges, DemonstrationAmount(BankCharges, month)},
                     {InterestIncome, -DemonstrationAmount(InterestIncome, month)}});
    if (month.month() % 3 == 0 && month.year() > FirstMonth.year())
        Post("GJ", lastDay, QStringLiteral("Distribution to stockholders"),
             {{Distributions, 90000_usd}, {OperatingCash, Money(-90000)}});
    if (month == QDate(2009, 6, 1))
        Post("GJ", lastDay, QStringLiteral("Flatbed truck"),
             {{15100, 28500_usd}, {OperatingCash, Money(-28500)}});
    if (month.month() == 1)
        PostAgainst(RetainedEarnings, "GJ", month, QStringLiteral("Last year's earnings retained"),
                    {{CurrentEarnings, Balance(CurrentEarnings)}, {Distributions, -Balance(Distributions)}});
}

void ProcessWaitingPostings() {
    const GLWaitingPostings waiting = CountGLPostings();
    Require(ProcessGLPostings(waiting.AP, waiting.AR, waiting.PR, waiting.GJ));
}

void CloseMonth() {
    const AgreeingUser user;
    const QString lock = QStringLiteral("M03S2F02");
    Require(MultiUser().LockMe(lock));
    PeriodClose close;
    close.OfferBackup = close.MakeBackup = [] { return true; };
    close.PrintResultPosting = close.PrintReport = [] {};
    Require(close.Prepare() && close.Process());
    MultiUser().UnlockMe(lock);
}

// The bank statements of the closed months have been reconciled; that of the last one for the operating
// account comes when all modules have their checks and receipts.
void MarkCleared(const QDate& month) {
    Database archive(GLArchiveFileName(month, true));
    clsGLPosting row(archive);
    Transaction transaction(archive);
    for (clsGLPosting& posting : Each(row)) {
        const bool isOperating = posting.Account() == OperatingCash && month.addMonths(1) < OpenMonth;
        if (!isOperating && posting.Account() != PayrollCash) continue;
        posting.Cleared = 1;
        posting.Save();
    }
    transaction.Commit();
}

void SetBudgets() {
    for (const ChartLine& line : Chart) {
        if (line.Monthly == 0) continue;
        clsGLAccount account;
        account.IsGLPostingAccount(line.Number);
        for (int monthsBack = -clsGLAccount::MonthsKept; monthsBack < clsGLAccount::MonthsKept; ++monthsBack)
            account.Budget(monthsBack) = Budget(line, OpenMonth.addMonths(-monthsBack));
        account.Save();
    }
}

} // namespace

Money DemonstrationAmount(int number, const QDate& month) {
    const Money budget = Budget(Line(number), month);
    if (number == Rent || number == OfficeSalaries) return budget;
    const quint32 mixed =
        quint32(month.year() * 12 + month.month()) * 2246822519u + quint32(number) * 2654435761u;
    return budget.Times(1 + (int((mixed >> 16) % 1201) - 600) / 10000.0);
}

void DemonstrateGL() {
    MakeChart();
    SetDefaultAccounts();
    Require(StartMonthArchive(ControlInfo().EarliestGLPostingDate())); // an earlier build may have left one
    PostOpeningBalances();
}

void DemonstrateGLMonth(const QDate& month) {
    PostPayroll(month);
    PostTaxDeposits(month);
    PostMonthEndEntries(month.addMonths(1).addDays(-1));
    PostOwnersEntries(month);
    ProcessWaitingPostings();
    CloseMonth();
    MarkCleared(month);
}

void DemonstrateOpenMonth() {
    SetBudgets();
    PostTaxDeposits(OpenMonth);
    Post("GJ", OpenMonth.addDays(6), QStringLiteral("Transfer to payroll account"),
         {{PayrollCash, 15000_usd}, {OperatingCash, Money(-15000)}});
    Post("GJ", OpenMonth.addDays(9), QStringLiteral("Service calls paid on the spot"),
         {{OperatingCash, 8460_usd}, {TimeAndMaterialIncome, Money(-8460)}});
    Post("GJ", OpenMonth.addDays(9), QStringLiteral("Materials for the yard"),
         {{MaterialsInventory, 2315_usd}, {OperatingCash, Money(-2315)}});
    ProcessWaitingPostings();
    PostMonthEndEntries(OpenMonth.addMonths(1).addDays(-1));
    Require(RecalculateChart());
}
