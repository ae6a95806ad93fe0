#include "pr/PayrollTaxes.h"
#include "Company.h"
#include "pr/TaxFolder.h"
#include "pr/TaxableWages.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTimeCardHeader.h"

namespace {

// A single carpenter with two exemptions, paid 1,000.00 a week in a state without an income tax.
class PayrollTaxesTest : public CompanyTest {
protected:
    PayrollTaxesTest() {
        Employee.AddNew();
        Employee.Employee = "1";
        Employee.FirstName = "Ann";
        Employee.LastName = "Miller";
        Employee.PayPeriods = 52;
        Employee.FederalMaritalStatus = "S";
        Employee.FederalExemptions = 2;
        Employee.WorkingState = "TX";
        Card.AddNew();
        Card.Employee = "1";
        Card.Process = 2;
        Card.State = "TX";
        Card.RegularPay[ThisCard] = 1000_usd;
        Run.AddNew();
        Run.PayrollStateWHAccount = 22000;
    }
    void Calculate(const QDate& date = QDate(2010, 9, 15)) {
        clsPRTax tax(date);
        NetPay = Card.TotalPay();
        FederalTax(Employee, Card, tax, NetPay, Earlier());
        StateTax(Employee, Run, Card, tax, NetPay, Earlier());
    }
    EarlierWages Earlier() const { return {QDate(2010, 9, 15), Card.Process(), Card.Employee()}; }
    void AddStateTax(const char* code, double employeeRate, double employerRate, Money cutoff) {
        clsPRStateTax state;
        state.AddNew();
        state.State = code;
        state.SUTEmployeeRate = employeeRate;
        state.SUTEmployeeCutoff = cutoff;
        state.SUTEmployerRate = employerRate;
        state.SUTEmployerCutoff = cutoff;
        ASSERT_TRUE(state.Save());
    }
    // What the run has computed of a pay item.
    void AddItem(const char* code, const char* function, int taxable, int addTax, Money amount) {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = code;
        item.Func = function;
        item.Taxable = taxable;
        item.AddTax = addTax;
        ASSERT_TRUE(item.Save());
        clsPRDeductionDetail detail;
        detail.AddNew();
        detail.Employee = "1";
        detail.Process = 2;
        detail.Deduction = code;
        detail.Amount[7] = amount; // Saturday
        ASSERT_TRUE(detail.Save());
    }

    clsPREmployee Employee;
    clsPRTimeCardHeader Card;
    clsPRHistory Run;
    Money NetPay;
};

TEST_F(PayrollTaxesTest, AWeekOfASingleEmployee) {
    Calculate();
    EXPECT_EQ(Card.FederalWithholding[ThisCard](), 123.92_usd);
    EXPECT_EQ(Card.FICAWithholding[ThisCard](), 62_usd);
    EXPECT_EQ(Card.MedicareWithholding[ThisCard](), 14.5_usd);
    EXPECT_EQ(Card.EmployersFICA[ThisCard](), 62_usd);
    EXPECT_EQ(Card.EmployersFUTA[ThisCard](), 8_usd);
    EXPECT_EQ(NetPay, 799.58_usd);
    EXPECT_EQ(Card.StateWithholdingAccount(), 22000);
    Calculate(); // again, over what it has found
    EXPECT_EQ(NetPay, Card.NetPay());
    EXPECT_EQ(NetPay, 799.58_usd);

    Employee.FederalMaritalStatus = "TE";
    Calculate();
    EXPECT_EQ(Card.FederalWithholding[ThisCard](), Money());
    EXPECT_EQ(Card.FICAWithholding[ThisCard](), 62_usd);
    Employee.FederalMaritalStatus = "FE";
    Calculate();
    EXPECT_EQ(Card.FederalWithholding[ThisCard](), 123.92_usd);
    EXPECT_EQ(Card.FICAWithholding[ThisCard](), Money());
    EXPECT_EQ(Card.EmployersMedicare[ThisCard](), Money());
    EXPECT_EQ(Card.EmployersFUTA[ThisCard](), 8_usd);
}

TEST_F(PayrollTaxesTest, ChecksOfJanuary2027) {
    const struct {
        const char *State, *Status;
        int Allowances;
        const char* Federal;
        int Exemptions, Wages;
        Money FederalTax, StateTax;
    } checks[] = {
        {"CA", "S", 1, "S", 2, 1000, 76.77_usd, 23.12_usd},
        {"CO", "H", 0, "S", 4, 1500, 118.41_usd, 53.73_usd},
        {"IL", "ALL", 2, "M", 3, 2000, 153.54_usd, 93.43_usd},
        {"MO", "M1", 0, "M", 3, 1000, 36.15_usd, 14_usd},
        {"TX", "", 0, "S", 1, 1000, 86.69_usd, 0_usd}, // a W-4 from before 2020
    };
    for (const auto& check : checks) {
        Employee.FederalMaritalStatus = check.Federal;
        Employee.FederalExemptions = check.Exemptions;
        Employee.WorkingState = check.State;
        Employee.StateExemptions().clear();
        clsPRStateExemptions& filed = Employee.StateExemptions.Add();
        filed.State = check.State;
        filed.Status = check.Status;
        (filed.State() == u"CA" ? filed.AddedExemptions : filed.Exemptions) = check.Allowances;
        Card.RegularPay[ThisCard] = Money(check.Wages);
        Calculate(QDate(2027, 1, 8));
        EXPECT_EQ(Card.FederalWithholding[ThisCard](), check.FederalTax) << check.State;
        EXPECT_EQ(Card.StateWithholding[ThisCard](), check.StateTax) << check.State;
        EXPECT_EQ(Card.FICAWithholding[ThisCard](), Money(check.Wages).Times(0.062));
        EXPECT_EQ(Card.MedicareWithholding[ThisCard](), Money(check.Wages).Times(0.0145));
    }
}

TEST_F(PayrollTaxesTest, YearlyLimitsAreKept) {
    AddStateTax("TX", 1, 3, 9000_usd);
    Card.FICAWithholding[YearToDate] = 6600_usd;
    Card.EmployersFICA[YearToDate] = 6621.6_usd;
    Card.EmployersSUTA[ThisCard] = 27_usd; // from an earlier calculation
    Card.Process = 4;
    const auto earn = [](int process, Money wages, Money unemploymentTax) {
        clsPRTimeCardHeader paid;
        paid.AddNew();
        paid.Employee = "1";
        paid.Process = process;
        paid.Check = 900 + process;
        paid.CheckDate = QDate(2010, 3, process);
        paid.RegularPay[ThisCard] = wages;
        paid.EmployersSUTA[ThisCard] = unemploymentTax;
        EXPECT_TRUE(paid.Save());
    };
    earn(2, 6250_usd, 168.75_usd); // at another rate
    Calculate();
    EXPECT_EQ(Card.FICAWithholding[ThisCard](), 21.6_usd);
    EXPECT_EQ(Card.EmployersFICA[ThisCard](), Money());
    EXPECT_EQ(Card.EmployersFUTA[ThisCard](), 6_usd); // on the 750.00 that are left
    EXPECT_EQ(Card.EmployersSUTA[ThisCard](), 30_usd);
    earn(3, 2250_usd, 60.75_usd);
    Calculate();
    EXPECT_EQ(Card.EmployersFUTA[ThisCard](), Money());
    EXPECT_EQ(Card.SUTWithholding[ThisCard](), 5_usd);
    EXPECT_EQ(Card.EmployersSUTA[ThisCard](), 15_usd);
    EXPECT_EQ(NetPay, Card.NetPay());
}

TEST_F(PayrollTaxesTest, StateIncomeTaxIsRoundedWhereTheStateSaysSo) {
    Employee.WorkingState = "CO";
    clsPRStateExemptions& filed = Employee.StateExemptions.Add();
    filed.State = "CO";
    filed.Status = "M";
    filed.Exemptions = 2;
    Calculate();
    EXPECT_EQ(Card.StateWithholding[ThisCard](), 33_usd); // 32.90
    filed.Status = "TE";
    Calculate();
    EXPECT_EQ(Card.StateWithholding[ThisCard](), Money());
}

TEST_F(PayrollTaxesTest, TaxesTakeNoMoreThanThereIs) {
    Card.RegularPay[ThisCard] = 100_usd;
    Card.TaxableOtherDeductions[ThisCard] = 95_usd;
    clsPRTax tax(QDate(2010, 9, 15));
    NetPay = 5_usd;
    FederalTax(Employee, Card, tax, NetPay, Earlier());
    EXPECT_EQ(Card.FICAWithholding[ThisCard](), 5_usd);
    EXPECT_EQ(Card.MedicareWithholding[ThisCard](), Money());
    EXPECT_EQ(Card.NetPay(), Money());

    Money amount = 10.005_usd, left = 50_usd;
    ToTheLimitsOfNetPay(amount, left);
    EXPECT_EQ(amount, 10.01_usd);
    amount = -3_usd;
    ToTheLimitsOfNetPay(amount, left);
    EXPECT_EQ(amount, Money());
    EXPECT_EQ(left, 39.99_usd);
}

TEST_F(PayrollTaxesTest, PayItemsChangeTheWagesOfTheirTaxes) {
    ASSERT_TRUE(Card.Save());
    AddItem("BONUS", "MP", Taxes::FICA | Taxes::Medicare, 0, 200_usd);
    AddItem("HEALTH", "MD", Taxes::FICA, 0, 30_usd);
    AddItem("EXTRA", "MD", Taxes::All & ~Taxes::Local, Taxes::Federal, 20_usd);
    Card.TaxableOtherPay[ThisCard] = 200_usd;
    Card.x401k[ThisCard] = 1000_usd;
    Card.x401k[YearToDate] = 16000_usd;
    Card.RegularPay[ThisCard] = 2000_usd;
    clsPRTax tax(QDate(2010, 9, 15));
    const TaxableWages wages(Card, tax);
    EXPECT_EQ(wages.Of(Taxes::FICA), 2200_usd);
    EXPECT_EQ(wages.Of(Taxes::Medicare), 2170_usd);
    EXPECT_EQ(wages.Of(Taxes::FUTA), 1970_usd);
    EXPECT_EQ(wages.Of(Taxes::State), 970_usd);
    EXPECT_EQ(wages.Of(Taxes::Federal), 1470_usd); // 500.00 of the 401(k) are above the limit

    // The same from the books, where the sums of the year hold the check itself
    clsPRTimeCardHeader paid;
    paid.Assign(Card);
    paid.x401k[YearToDate] = 17000_usd;
    paid.Check = 1001;
    paid.CheckDate = QDate(2010, 9, 15);
    ASSERT_TRUE(paid.SaveMoved(Card.BookMark()));
    const QList<PaidCheck> checks = PaidChecks(QDate(2010, 1, 1), QDate(2010, 12, 31), QStringLiteral("1"));
    ASSERT_EQ(checks.size(), 1);
    for (const Taxes::Bits kind : {Taxes::Federal, Taxes::FICA, Taxes::Medicare, Taxes::State, Taxes::FUTA})
        EXPECT_EQ(checks[0].Wages.Of(kind), wages.Of(kind)) << kind;

    const Money income = [&] {
        Money netPay = 1000_usd;
        FederalTax(Employee, Card, tax, netPay, Earlier());
        return Card.FederalWithholding[ThisCard]();
    }();
    Money netPay = 1000_usd;
    FederalTax(Employee, Card, tax, netPay, Earlier());
    EXPECT_EQ(Card.FederalWithholding[ThisCard](), income); // what the deduction adds counts once
    EXPECT_GT(income, 20_usd);
}

TEST_F(PayrollTaxesTest, PaidWagesStandUntilTheyAreCorrected) {
    const struct {
        const char *Code, *Func;
        int Taxable, Changed;
        Money Corrected;
    } items[] = {{"HEALTH", "MD", Taxes::All, 0, 900_usd},
                 {"CAFE", "MD", 0, Taxes::All, 1000_usd},
                 {"GIFT", "MP", 0, Taxes::All, 1100_usd},
                 {"BONUS", "MP", Taxes::All, 0, 1000_usd},
                 {"PLAN", "MD", Taxes::FICA, Taxes::All, 1000_usd}};
    int process = 1;
    for (const auto& [code, function, taxable, changed, corrected] : items) {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = code;
        item.Func = function;
        item.Taxable = taxable;
        ASSERT_TRUE(item.Save());
        for (const int month : {1, 2}) {
            clsPRTimeCardHeader paid;
            paid.AddNew();
            paid.Employee = code;
            paid.Process = ++process;
            paid.Check = 1000 + process;
            paid.CheckDate = QDate(2010, month, 15);
            paid.RegularPay[ThisCard] = 1000_usd;
            if (item.Func() == u"MP")
                (taxable ? paid.TaxableOtherPay : paid.NontaxableOtherPay)[ThisCard] = 100_usd;
            ASSERT_TRUE(paid.Save());
            clsPRDeductionDetail detail;
            detail.Begin(paid, item);
            detail.Amount[0] = 100_usd;
            ASSERT_TRUE(detail.Save());
        }
        const auto wages = [&] {
            const QList<PaidCheck> checks =
                PaidChecks(QDate(2010, 1, 1), QDate(2010, 12, 31), QString::fromLatin1(code));
            return std::pair(checks[0].Wages.Of(Taxes::Federal), checks[1].Wages.Of(Taxes::Federal));
        };
        const auto [first, second] = wages();
        EXPECT_EQ(first, second);
        item.Taxable = changed;
        ASSERT_TRUE(item.Save());
        EXPECT_EQ(wages(), std::pair(first, second)) << code;
        item.CorrectWages(QDate(2010, 2, 1));
        ASSERT_TRUE(item.Delete());
        EXPECT_EQ(wages(), std::pair(first, corrected)) << code;
    }
}

TEST_F(PayrollTaxesTest, EmployeesWhoseTaxesAreUnknownAreNamed) {
    clsPRTax tax(QDate(2010, 9, 15));
    EXPECT_EQ(TaxProblem(Employee, tax), "");
    Employee.WorkingState = "AL";
    EXPECT_EQ(TaxProblem(Employee, tax),
              "Ann Miller works in AL, but there are no AL income tax tables for 09/15/2010.  To pay without "
              "that tax, enter the marital status \"TE\" for AL in Employee Setup.");
    clsPRStateExemptions& filed = Employee.StateExemptions.Add();
    filed.State = "AL";
    filed.Status = "TE";
    EXPECT_EQ(TaxProblem(Employee, tax), "");
    Employee.WorkingState = filed.State = "CT"; // has no table for any status
    filed.Status = "S";
    EXPECT_EQ(TaxProblem(Employee, tax), "Please enter a state filing status for Ann Miller in CT.");
    filed.Status = "NON";
    EXPECT_EQ(TaxProblem(Employee, tax), "");
    filed.Status = "";
    Employee.WorkingState = filed.State = "OH"; // has one for all
    EXPECT_EQ(TaxProblem(Employee, tax), "");
    Employee.WorkingState = filed.State = "CA"; // has one for singles, which would hold for any status
    EXPECT_EQ(TaxProblem(Employee, tax), "Please enter a state filing status for Ann Miller in CA.");
    filed.State = "OH";
    EXPECT_EQ(TaxProblem(Employee, tax), "Please enter a state filing status for Ann Miller in CA.");
    Employee.EmployeeType = "I"; // gets the checks of earlier quarters by hand
    EXPECT_EQ(TaxProblem(Employee, tax), "");
    Employee.WorkingState.Set(QString());
    EXPECT_EQ(TaxProblem(Employee, tax), "Please enter a tax state for Ann Miller.");
    Employee.FederalMaritalStatus = "";
    EXPECT_EQ(TaxProblem(Employee, tax), "Please enter a Federal marital status for Ann Miller.");
    Employee.PayPeriods = 0;
    EXPECT_EQ(TaxProblem(Employee, tax), "Please enter the number of pay periods for Ann Miller.");
}

} // namespace
