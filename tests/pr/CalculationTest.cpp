/*
 * Calculates payrolls against a company database and pins the exact cents that are stored: pay per
 * line, taxes, pay items and net pay. The fixture types a time card and starts a run; a test then
 * changes the setup, calls Calculate and reads the stored cards back. Many tests share one
 * reference week, 40 hours at 25.00, which pays 1000.00 gross and 799.58 net. Run keeps its
 * process number until StartRun begins another, so repeated calls recalculate the same payroll.
 * Where amounts are to count for a later run, ConfirmChecks has to come first.
 */
#include "Company.h"
#include "pr/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRStateTax.h"
#include <QTemporaryDir>

namespace {

// Employee 1 is ready to be paid once the fixture is built. Of the 1000.00, 123.92 go to Federal
// tax, 62.00 to FICA and 14.50 to Medicare, which leaves the 799.58 that recurs below.
class CalculationTest : public CompanyTest {
protected:
    CalculationTest() {
        ControlInfo().PayrollOvertimeRate = 1.5;
        ControlInfo().PayrollPremiumRate = 2;
        ControlInfo().Save();
        AddPayrollAccount();
        StartRun(QDate(2010, 9, 15));
        AddEmployee("1", "H", 25_usd);
        TypeTimeCard("1", {{"100", 40}});
    }
    // Makes Run a new record whose process number stays 0 until a calculation succeeds. The period
    // is the seven days before payday, for September 15 the 8th to the 14th, so two runs with the
    // same date share a period.
    void StartRun(const QDate& date) {
        Run.AddNew();
        Run.PostDate = date;
        Run.PayrollPeriodStartDate = date.addDays(-7);
        Run.PayrollPeriodEndDate = date.addDays(-1);
        Run.IncludeHourly = Run.IncludeSalaried = true;
        SetPayrollAccounts(Run);
    }
    bool Calculate() { return clsPRCalculation().CalculatePayroll(Run); }
    // Works on the database and leaves the Run in memory as it was, so a later Calculate has to
    // consult the stored record to notice the confirmation.
    void ConfirmChecks() { // as the check run does
        clsPRHistory stored;
        ASSERT_TRUE(stored.Read("=", Run.Process()));
        stored.StartingCheck = 5001;
        ASSERT_TRUE(stored.Save());
        // The rowid gives each card of the run a check number of its own. Cards with another
        // process number, such as those still waiting, are not touched.
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "PR Time card header" )"
                           R"(SET "Check" = 5000 + rowid, Posted = 1, "Check date" = ? WHERE Process = ?)"),
            {Run.PostDate(), Run.Process()});
    }
    // The list replaces what the employee had before. Tests that add an item therefore repeat the
    // old ones, and a loop can try one item after another.
    static void Assign(const char* employee, const QList<const char*>& items) {
        QStringList codes;
        for (const char* item : items) codes << QString::fromLatin1(item);
        clsPRDeduction().AssignDeduction(QString::fromLatin1(employee), codes);
    }
    // A missing card gives -1.00, so that it can't be mistaken for a check over 0.00, which some
    // tests expect.
    static Money NetPay(const char* employee, int process) {
        clsPRTimeCardHeader card;
        return card.Read("=", employee, process) ? card.NetPay() : Money(-1);
    }
    // Turns every row into text, so that two states of the database compare with one EXPECT_EQ.
    // The order by the leading columns keeps the result independent of where the rows lie after a
    // recalculation.
    static QStringList Stored() { // all that calculations write
        QStringList all;
        for (const char* table :
             {"PR Time card header", "PR Time Card Detail", "PR Deduction detail", "PR Deduction postings"})
            for (const Values& row : CompanyDatabase().Query(
                     QStringLiteral(R"(SELECT * FROM "%1" ORDER BY 1, 2, 3, 4)").arg(QLatin1String(table)))) {
                QStringList cells;
                for (const Value& cell : row) cells << cell.ToText();
                all << cells.join(u'|');
            }
        return all;
    }

    clsPRHistory Run;
};

// The tests fill this by position, so the order of the fields matters. As the expected amounts
// show, MD lowers the net pay, MP raises it and EC leaves it alone; F is a flat amount, P a
// percentage and H an amount per hour.
struct PayItem {
    const char *Code, *Function, *Method;
    double Amount;
    const char* Frequency = "EP";
    Money Cutoff = {};
    const char *Reset = "A", *Jobs = "";
    int Taxable = Taxes::All, AddTax = 0;
};

// One account serves as debit and credit, as these tests look at amounts and not at the books. The
// function returns void because ASSERT_TRUE needs that.
void AddItem(const PayItem& plan) {
    clsPRDeduction item;
    item.AddNew();
    item.Deduction = plan.Code;
    item.Name = plan.Code;
    item.Func = plan.Function;
    item.Method = plan.Method;
    item.Amount = plan.Amount;
    item.Frequency = plan.Frequency;
    item.Cutoff = plan.Cutoff;
    item.Reset = plan.Reset;
    item.JobParse = plan.Jobs;
    item.Taxable = plan.Taxable;
    item.AddTax = plan.AddTax;
    item.DebitAccount = item.CreditAccount = PayrollAccount;
    ASSERT_TRUE(item.Save());
}

} // namespace

// A second calculation has to replace the rows of the first, not add to them. Employee 3 has two
// lines and an item that is limited to one job, so that details and postings are compared too.
// Employee 2 is paid the salary without having a time card.
TEST_F(CalculationTest, AWeekIsTheSameHoweverOftenItIsCalculated) {
    AddItem({"HEALTH", "MD", "F", 10, "EP", {}, "A", "", 0});
    AddItem({"TOOLS", "MP", "F", 5, "EP", {}, "A", "100", 0});
    AddEmployee("2", "S", 1000_usd); // without a time card
    AddEmployee("3", "S", 1000_usd);
    Assign("3", {"HEALTH", "TOOLS"});
    TypeTimeCard("3", {{"100", 30}, {"200", 10}});
    ASSERT_TRUE(Calculate());
    EXPECT_EQ(Run.Process(), 2);
    EXPECT_EQ(NetPay("1", 2), 799.58_usd);
    EXPECT_EQ(NetPay("2", 2), 799.58_usd);
    const QStringList first = Stored();
    ASSERT_TRUE(Calculate());
    EXPECT_EQ(Stored(), first);
    EXPECT_EQ(ControlInfo().PayrollCashAccount(), PayrollAccount);
}

// Lines are rounded on the running total, so that they add up to the pay. Three equal lines of
// 1000.00 reach 333.33, 666.67 and 1000.00, which makes the middle one 333.34. Three half hours at
// 10.01 reach 5.01, 10.01 and 15.02, hence 5.01, 5.00 and 5.01.
TEST_F(CalculationTest, LinesShareTheSalary) {
    clsPRCraft craft;
    craft.AddNew();
    craft.Craft = "CARP";
    craft.RegularRate = 10.01_usd;
    ASSERT_TRUE(craft.Save());
    AddEmployee("2", "S", 1000_usd);
    // A salary ignores the craft's rate. Overtime comes on top of it: 1000.00 * 52 / 2080 is 25.00
    // an hour, and 4 hours at 1.5 times that are 150.00. Negative hours count at the same 25.00,
    // so -10 hours are -250.00 and the other line gets 1250.00. An hourly employee whose craft is
    // not on file gets his own rate: 8 * 25.00 + 2 * 37.50 = 275.00.
    const struct {
        const char* Employee;
        QList<WorkedHours> Lines;
        QList<Money> Pay;
        Money Total;
    } cases[] = {
        {"2", {{"1", 10}, {"2", 10}, {"3", 10}}, {333.33_usd, 333.34_usd, 333.33_usd}, 1000_usd},
        {"2", {{"1", 10, 0, "CARP"}, {"2", 30, 0, "CARP"}}, {250_usd, 750_usd}, 1000_usd},
        {"2", {{"1", 0, 4}}, {150_usd}, 1150_usd}, // a year has 2080 hours
        {"2", {{"1", 30, 0, "CARP"}, {"2", -10}}, {1250_usd, -250_usd}, 1000_usd},
        {"1",
         {{"1", 0.5, 0, "CARP"}, {"2", 0.5, 0, "CARP"}, {"3", 0.5, 0, "CARP"}},
         {5.01_usd, 5_usd, 5.01_usd},
         15.02_usd},
        {"1", {{"1", 8, 2, "NONE"}}, {275_usd}, 275_usd},
    };
    for (const auto& test : cases) {
        TypeTimeCard(test.Employee, test.Lines);
        ASSERT_TRUE(Calculate());
        clsPRTimeCardHeader card;
        ASSERT_TRUE(card.Read("=", test.Employee, Run.Process()));
        EXPECT_EQ(card.TotalPay(), test.Total);
        QList<Money> pay;
        for (const clsPRTimeCardDetail& line : card.Detail()) pay << line.TotalPay();
        EXPECT_EQ(pay, test.Pay);
    }
}

TEST_F(CalculationTest, PayItemsOfAWeekThatPays1000) {
    TypeTimeCard("1", {{"100", 20, 0, "", 7}, {"200", 10}, {"100", 10}});
    const struct {
        PayItem Item;
        Money Amount, NetPay;
    } cases[] = {
        {{"1", "MD", "P", 5}, 50_usd, 749.58_usd},
        {{"2", "MD", "F", 900}, 799.58_usd, Money()},                       // no more than is left
        {{"3", "MD", "P", 90, "EP", {}, "A", "100"}, 675_usd, 124.58_usd},  // lines of one job
        {{"4", "MD", "F", 500, "EP", {}, "A", "100"}, 799.58_usd, Money()}, // flat, for each line
        {{"5", "MD", "F", 50, "EP", 40_usd, "E"}, 40_usd, 759.58_usd},
        {{"6", "MD", "F", 25, "OT"}, 25_usd, 774.58_usd},
        {{"7", "MD", "F", 25, "SA"}, Money(), 799.58_usd},
        {{"8", "EC", "H", 1.5}, 60_usd, 799.58_usd},
        {{"9", "MP", "F", 30, "EP", {}, "A", "", 0}, 30_usd, 829.58_usd}, // untaxed
    };
    for (const auto& test : cases) {
        AddItem(test.Item);
        Assign("1", {test.Item.Code});
        ASSERT_TRUE(Calculate());
        EXPECT_EQ(NetPay("1", 2), test.NetPay) << test.Item.Code;
        Money amount, posted;
        clsPRDeductionDetail details;
        // Goes through the details of all employees and runs, so anything left over from the
        // previous item would show up in the sums. The postings split the same amount and have to
        // add up to it.
        for (clsPRDeductionDetail& detail : Each(details)) {
            amount += detail.TotalAmount();
            for (const clsPRDeductionPosting& posting : detail.Postings()) posted += posting.Amount();
        }
        EXPECT_EQ(amount, test.Amount) << test.Item.Code;
        EXPECT_EQ(posted, test.Amount) << test.Item.Code;
    }
}

// The loan takes 60.00 a week until the year has reached 100.00, so the second week gets 40.00 and
// the third nothing.
TEST_F(CalculationTest, LaterRunsGoOnFromTheYearSoFar) {
    AddItem({"LOAN", "MD", "F", 60, "EP", 100_usd, "A"});
    Assign("1", {"LOAN"});
    const Money expected[] = {739.58_usd, 759.58_usd, 799.58_usd}; // 60.00, 40.00, nothing
    for (int week = 0; week < 3; ++week) {
        StartRun(QDate(2010, 9, 17).addDays(7 * week));
        TypeTimeCard("1", {{"100", 40}});
        ASSERT_TRUE(Calculate());
        // The second calculation must not count what the first one of the same run took, or week
        // one would already use up 100.00.
        ASSERT_TRUE(Calculate());
        EXPECT_EQ(NetPay("1", Run.Process()), expected[week]);
        ConfirmChecks();
    }
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", Run.Process()));
    EXPECT_EQ(card.RegularPay[QuarterToDate](), 1000_usd); // October begins a quarter
    EXPECT_EQ(card.RegularPay[YearToDate](), 3000_usd);
}

// The first check pays 25.00 and the 5.00 of JOB. After 2.30 for FICA and Medicare 27.70 are left,
// and HEALTH takes them before LIMIT and SAVE have their turn.
TEST_F(CalculationTest, ASecondCheckTakesOnlyWhatIsLeftOfFlatItems) {
    AddItem({"HEALTH", "MD", "F", 42.5});
    AddItem({"LIMIT", "MD", "F", 50, "EP", 40_usd, "E"});
    AddItem({"SAVE", "MD", "P", 10});
    AddItem({"JOB", "MP", "F", 5, "EP", {}, "A", "100"});
    Assign("1", {"HEALTH", "LIMIT", "SAVE", "JOB"});
    const auto taken = [this] {
        QStringList amounts;
        clsPRDeductionDetail details;
        for (const clsPRDeductionDetail& detail : Each(details, "PrimaryKey", "1", Run.Process()))
            amounts << detail.Deduction().trimmed() + u' ' + detail.TotalAmount().ToText({});
        return amounts.join(u' ');
    };
    TypeTimeCard("1", {{"100", 1}});
    ASSERT_TRUE(Calculate());
    EXPECT_EQ(taken(), u"HEALTH 27.70 JOB 5.00"); // all that there is
    ConfirmChecks();
    const QDate end = Run.PayrollPeriodEndDate();
    // For the same period HEALTH takes the missing 42.50 - 27.70 = 14.80, unless Again asks for
    // the full amount. A period that ends later starts afresh. SAVE is 10 % of 1005.00 in each
    // case, and the job's flat 5.00 comes with every check.
    const struct {
        QDate End;
        bool Again;
        const char16_t* Taken;
    } cases[] = {
        {end, false, u"HEALTH 14.80 JOB 5.00 LIMIT 40.00 SAVE 100.50"},
        {end, true, u"HEALTH 42.50 JOB 5.00 LIMIT 40.00 SAVE 100.50"},
        {end.addDays(7), false, u"HEALTH 42.50 JOB 5.00 LIMIT 40.00 SAVE 100.50"},
    };
    StartRun(QDate(2010, 9, 16));
    TypeTimeCard("1", {{"100", 40}});
    for (const auto& [period, again, amounts] : cases) {
        Run.PayrollPeriodEndDate = period;
        // The comparison yields 1 or 0: employee 1 is listed as having had items taken when the
        // run ends on the same day as the confirmed one.
        EXPECT_EQ(TakenItems(Run).Employees(Run).size(), period == end);
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run, {}, again));
        EXPECT_EQ(taken(), amounts);
        // Has to hold for Again as well, so the comparison must follow the choice the run was
        // calculated with; otherwise it would find 14.80 against 42.50.
        EXPECT_EQ(ChangedChecks(Run), QStringList());
    }
    ConfirmChecks();
    StartRun(QDate(2010, 9, 17));
    // Shares its period with the check just confirmed, which took HEALTH and LIMIT in full. What
    // remains is JOB and 10 % of 105.00.
    Run.PayrollPeriodEndDate = end.addDays(7);
    TypeTimeCard("1", {{"100", 4}});
    ASSERT_TRUE(Calculate());
    EXPECT_EQ(taken(), u"JOB 5.00 SAVE 10.50");
}

// A negative amount with AddTax is a credit against that tax, a positive one is withheld in
// addition. The credit stops at zero and EXTRA is added after that, which is why the first check
// still withholds 5.00.
TEST_F(CalculationTest, ACreditLowersIncomeTaxToZeroAtMost) {
    AddItem({"CHILD", "MD", "F", -40, "EP", {}, "A", "", Taxes::All, Taxes::Federal});
    AddItem({"STATE", "MD", "F", -10, "EP", {}, "A", "", Taxes::All, Taxes::State}); // there is no such tax
    AddItem({"EXTRA", "MD", "F", 5, "EP", {}, "A", "", Taxes::All, Taxes::Federal});
    // Takes the whole rest, so a State credit paid out by mistake would show here: 400.00 - 24.80
    // - 5.80 - 5.00 = 364.40.
    AddItem({"COURT", "MD", "P", 100});
    Assign("1", {"CHILD", "STATE", "EXTRA", "COURT"});
    const struct {
        double Hours;
        Money Income, Court;
    } checks[] = {{16, 5_usd, 364.4_usd},      // 17.28 before the credit
                  {40, 101.2_usd, 822.3_usd}}; // 123.92, less the rest of the credit for this period
    for (const auto& [hours, income, court] : checks) {
        // Both checks fall into one period. The first used 17.28 of the credit, so 22.72 remain:
        // 123.92 - 22.72 = 101.20. EXTRA was already taken in full and doesn't come again.
        StartRun(QDate(2010, 9, 15));
        TypeTimeCard("1", {{"100", hours}});
        ASSERT_TRUE(Calculate());
        clsPRTimeCardHeader card;
        ASSERT_TRUE(card.Read("=", "1", Run.Process()));
        EXPECT_EQ(card.FederalWithholding[ThisCard](), income);
        EXPECT_EQ(card.StateWithholding[ThisCard](), Money());
        EXPECT_EQ(card.TaxableOtherDeductions[ThisCard](), court);
        EXPECT_EQ(card.NetPay(), Money());
        ConfirmChecks();
    }
}

// ChangedChecks compares the stored checks with what a calculation would give now, without storing
// anything. Each message has the stored net pay first and the new one last; $0.00 stands for no
// check.
TEST_F(CalculationTest, WhoeverWouldGetAnotherCheckNowIsNamed) {
    AddItem({"HEALTH", "MD", "F", 42.5});
    AddItem({"COURT", "MD", "F", 150});
    for (const auto& [code, rate] : {std::pair("0001", 25), {"0002", 27}}) {
        clsPRCraft craft;
        craft.AddNew();
        craft.Craft = code;
        craft.RegularRate = Money(rate);
        ASSERT_TRUE(craft.Save());
    }
    AddItem({"DUES", "MD", "F", 20, "EP", {}, "A", "100"});
    for (const char* code : {"2", "3", "4", "5", "6", "7", "8", "9"}) AddEmployee(code, "S", 1000_usd);
    Assign("2", {"HEALTH"});
    Assign("3", {"HEALTH"});
    TypeTimeCard("1", {{"100", 40, 0, "0001"}});
    ASSERT_TRUE(Calculate());
    EXPECT_EQ(ChangedChecks(Run), QStringList());

    const auto correct = [](const char* code, const std::function<void(clsPREmployee&)>& change) {
        clsPREmployee employee;
        ASSERT_TRUE(employee.Read("=", code));
        change(employee);
        ASSERT_TRUE(employee.Save());
    };
    Assign("2", {"HEALTH", "COURT"});
    clsPRDeduction health;
    ASSERT_TRUE(health.Read("=", "HEALTH"));
    health.Amount = 50;
    ASSERT_TRUE(health.Save());
    correct("4", [](clsPREmployee& employee) { employee.FederalExemptions = 0; });
    correct("5", [](clsPREmployee& employee) { employee.FederalMaritalStatus = "M"; });
    correct("6", [](clsPREmployee& employee) {
        employee.WorkingState = "CO";
        clsPRStateExemptions& filed = employee.StateExemptions.Add();
        filed.State = "CO";
        filed.Status = "S";
    });
    correct("7", [](clsPREmployee& employee) { employee.FederalMaritalStatus = ""; });
    // A change that doesn't touch the pay. Employee 8 must not appear, which leaves nine messages
    // for ten employees.
    correct("8", [](clsPREmployee& employee) { employee.City = "Austin"; });
    correct("9", [](clsPREmployee& employee) { employee.EmployeeType = "I"; });
    Assign("1", {"DUES"}); // another union
    AddEmployee("10", "H", 25_usd);
    TypeTimeCard("10", {{"100", 40}}); // too late
    const QStringList before = Stored();
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("TW001.MDB"));
    // The copy in a file lets a second connection open the same data.
    CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {file});
    CompanyDatabase().Open(file);
    QStringList changes;
    {
        Database colleague(file);
        // Stays open while ChangedChecks runs, which therefore has to manage beside another user's
        // transaction.
        const Transaction posts(colleague);
        changes = ChangedChecks(Run);
    }
    EXPECT_EQ(Stored(), before);
    ASSERT_EQ(changes.size(), 9) << qPrintable(changes.join(u'\n'));
    EXPECT_EQ(changes[0], u"Ann Miller 1: $799.58 instead of $779.58");
    EXPECT_EQ(changes[1], u"Ann Miller 2: $757.08 instead of $599.58"); // 150.00, and 50.00 for 42.50
    EXPECT_EQ(changes[2], u"Ann Miller 3: $757.08 instead of $749.58");
    // Taken from the back, so that the indexes of the others stay valid. What remains are
    // employees 1 to 6 at 0 to 5.
    EXPECT_EQ(changes.takeAt(8), u"Ann Miller 10: $0.00 instead of $799.58");
    EXPECT_EQ(changes.takeAt(7), u"Ann Miller 9: $799.58 instead of $0.00");
    EXPECT_EQ(changes.takeAt(6), u"Please enter a Federal marital status for Ann Miller 7.");
    correct("7", [](clsPREmployee& employee) { employee.FederalMaritalStatus = "S"; });
    ASSERT_TRUE(Calculate());
    // The last word of each message is the forecast, and the real calculation has to arrive at the
    // same amount.
    for (int employee = 1; employee <= 6; ++employee)
        EXPECT_EQ(changes[employee - 1].section(u' ', -1),
                  NetPay(QByteArray::number(employee).constData(), Run.Process()).ToText());
    EXPECT_EQ(ChangedChecks(Run), QStringList());

    // Typing hours anew for someone who is already calculated in the run puts his check in
    // question, so he is named.
    TypeTimeCard("10", {{"100", 8}});
    EXPECT_EQ(LostChecks(Run), QStringList{"Ann Miller 10"});
    TypeTimeCard("10", {{"100", 0}});
    EXPECT_EQ(LostChecks(Run), QStringList()) << "a new calculation gives him none either";
}

// The second run is paid a week before the first. If January's 60.00 counted for December, only
// 40.00 of the 100.00 would be left and the net pay would be 759.58.
TEST_F(CalculationTest, ACutoffCountsOnlyItsOwnPeriod) {
    AddItem({"LOAN", "MD", "F", 60, "EP", 100_usd, "M"});
    Assign("1", {"LOAN"});
    for (const QDate& date : {QDate(2011, 1, 3), QDate(2010, 12, 27)}) { // January is paid first
        StartRun(date);
        TypeTimeCard("1", {{"100", 40}});
        ASSERT_TRUE(Calculate());
        EXPECT_EQ(NetPay("1", Run.Process()), 739.58_usd);
        ConfirmChecks();
    }
}

TEST_F(CalculationTest, ALoanEndsWithItsTotalAndAMonthlyAmountComesOnceAMonth) {
    AddItem({"HEALTH", "MD", "F", 170, "EP", 170_usd, "M"});
    AddItem({"LOAN", "MD", "F", 50, "EP", 120_usd, "N"});
    Assign("1", {"HEALTH", "LOAN"});
    // With reset N the loan never starts again: 50.00, 50.00 and the last 20.00 make 120.00.
    // HEALTH starts again with each month, so it comes on September 17 and October 1.
    const struct {
        QDate Paid;
        Money Health, Loan, Counted; // for the loan when the payroll is calculated
    } weeks[] = {{{2010, 9, 17}, 170_usd, 50_usd, {}},
                 {{2010, 9, 24}, {}, 50_usd, 50_usd},
                 {{2010, 10, 1}, 170_usd, 20_usd, 100_usd},
                 {{2010, 10, 8}, {}, {}, 120_usd}};
    for (const auto& [paid, health, loan, counted] : weeks) {
        StartRun(paid);
        TypeTimeCard("1", {{"100", 40}});
        ASSERT_TRUE(Calculate());
        for (const auto& [code, amount] : {std::pair("HEALTH", health), std::pair("LOAN", loan)}) {
            clsPRDeductionDetail taken;
            // An item that takes nothing may have no record at all, which counts as zero here.
            EXPECT_EQ(taken.Read("=", "1", Run.Process(), code) ? taken.TotalAmount() : Money(), amount)
                << code << ' ' << qPrintable(DateText(paid));
        }
        clsPRDeduction item;
        ASSERT_TRUE(item.Read("=", "LOAN"));
        // Asked before ConfirmChecks, so the amount of the current week is not in it yet.
        EXPECT_EQ(item.CountedForGood(QStringLiteral("1")), counted);
        ConfirmChecks();
    }
}

TEST_F(CalculationTest, ALongListOfEmployeesIsKeptWhole) {
    AddEmployee("108", "S", 1000_usd);
    AddEmployee("1083", "S", 1000_usd);
    // 42 times 6 characters and 7 more make 259. Cut off after 255, the list would end in 108, and
    // the wrong employee would be paid.
    Run.EmployeeParse = QStringLiteral("2000, ").repeated(42) + QStringLiteral("1083, 1");
    ASSERT_TRUE(Calculate());
    EXPECT_NE(NetPay("1083", 2), Money(-1));
    EXPECT_NE(NetPay("1", 2), Money(-1));
    EXPECT_EQ(NetPay("108", 2), Money(-1));
}

TEST_F(CalculationTest, WagesOfAnotherStateCountAgainstTheUnemploymentCutoff) {
    for (const auto& [code, rate] : {std::pair("TX", 2), {"NV", 4}}) {
        clsPRStateTax state;
        state.AddNew();
        state.State = code;
        state.SUTEmployerRate = rate;
        state.SUTEmployerCutoff = 1500_usd;
        state.SUTAccount = PayrollAccount;
        ASSERT_TRUE(state.Save());
    }
    ASSERT_TRUE(Calculate());
    ConfirmChecks();
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "1"));
    employee.WorkingState = "NV";
    ASSERT_TRUE(employee.Save());
    StartRun(QDate(2010, 9, 22));
    TypeTimeCard("1", {{"100", 40}});
    ASSERT_TRUE(Calculate());
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", Run.Process()));
    EXPECT_EQ(card.EmployersSUTA[ThisCard](), 20_usd); // on the 500.00 that are left
}

// A recalculation also has to remove cards: employee 2 no longer has hours, and employee 3 is no
// longer included. The run keeps its number 2.
TEST_F(CalculationTest, ARunFollowsWhatHasChanged) {
    AddEmployee("2", "H", 25_usd);
    AddEmployee("3", "S", 1000_usd);
    TypeTimeCard("2", {{"100", 40}});
    ASSERT_TRUE(Calculate());
    TypeTimeCard("1", {{"100", 20}});
    TypeTimeCard("2", {}); // has not worked after all
    Run.IncludeSalaried = false;
    ASSERT_TRUE(Calculate());
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", 2));
    EXPECT_EQ(card.TotalPay(), 500_usd);
    EXPECT_FALSE(card.Read("=", "2", 2));
    EXPECT_FALSE(card.Read("=", "3", 2));

    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET Type = 'I')"));
    User.Expect("There are no qualified employees in the range you specified.");
    EXPECT_FALSE(Calculate());
    // The refusal still takes the old card out of the run.
    EXPECT_FALSE(card.Read("=", "1", 2)); // so nobody prints it
}

// A check number without Posted means printed but not confirmed, and that blocks the whole run. A
// confirmed card doesn't: it stays as it is while the others are calculated.
TEST_F(CalculationTest, PrintedChecksStay) {
    ASSERT_TRUE(Calculate());
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", 2));
    card.Check = 5001;
    ASSERT_TRUE(card.Save());
    const QStringList printed = Stored();
    User.Expect("Checks of this payroll are printed but not confirmed.");
    EXPECT_FALSE(Calculate());
    EXPECT_EQ(Stored(), printed);

    // Confirmed, while another one is still to be paid by the run
    card.Posted = true;
    ASSERT_TRUE(card.Save());
    AddEmployee("2", "S", 1000_usd);
    TypeTimeCard("1", {{"100", 8}}); // of the next week
    ASSERT_TRUE(Calculate());
    EXPECT_EQ(NetPay("1", 2), 799.58_usd);
    EXPECT_EQ(NetPay("2", 2), 799.58_usd);
    // The new time card is not drawn into the run that has already paid this employee; it waits
    // for the next one.
    ASSERT_TRUE(card.Read("=", "1"));
    EXPECT_EQ(card.Process(), clsPRTimeCardHeader::Waiting);

    ConfirmChecks(); // by another user
    User.Expect("The checks of this payroll are already confirmed.");
    EXPECT_FALSE(Calculate());
}

TEST_F(CalculationTest, WhatIsMissingIsNamedAndNothingChanges) {
    TypeTimeCard("1", {{"100", -8}});
    User.Expect("The pay of Ann Miller 1 comes to -$200.00.");
    EXPECT_FALSE(Calculate());
    TypeTimeCard("1", {{"100", 40}});
    const QStringList before = Stored();
    // A refused calculation must leave the tables as they were and give the run no number.
    const auto refuses = [&](const char* reason) {
        User.Expect(reason);
        EXPECT_FALSE(Calculate());
        EXPECT_EQ(Stored(), before);
        EXPECT_EQ(Run.Process(), 0);
    };
    Run.PayrollFedWHAccount = 29999;
    refuses("Withheld, Federal tax: account 29999");
    // A new run gets valid accounts again. The faults in the employee's record below stay, so each
    // later reason has to be reported although the earlier ones still exist.
    StartRun(QDate(2010, 9, 15));
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET "Working state" = 'AL')"));
    refuses("Ann Miller 1 works in AL");
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET "Pay periods" = 0)"));
    refuses("Please enter the number of pay periods for Ann Miller 1.");
    Run.PostDate = QDate(2010, 8, 31);
    refuses("currently open month");
}
