#include "Company.h"
#include "ap/APLibrary.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"

namespace {

class PRRecordsTest : public CompanyTest {
protected:
    static void AddLine(clsPRTimeCardHeader& card, const char* job, double hours) {
        clsPRTimeCardDetail& line = card.Detail.Add();
        line.Job = job;
        line.RegularHours = hours;
    }
    static void AddCard(int process, int check = 0, const QDate& date = {}, Money pay = {}) {
        clsPRTimeCardHeader card;
        card.Employee = "12";
        card.Process = process;
        card.Check = check;
        card.CheckDate = date;
        card.RegularPay[ThisCard] = pay;
        AddLine(card, "100", 8);
        ASSERT_TRUE(card.Save());
    }
    static int Count(const char* table) {
        return int(CompanyDatabase()
                       .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "%1")").arg(QLatin1String(table)))
                       .ToInt());
    }
    static void AddRun(int process, const QDate& date) {
        clsPRHistory run;
        run.Process = process;
        run.PostDate = date;
        ASSERT_TRUE(run.Save());
    }
    static void Take(int process, Money amount, const char* state = "") {
        clsPRDeductionDetail taken;
        taken.Employee = "12";
        taken.Process = process;
        taken.Deduction = "7";
        taken.State = state;
        taken.Amount[7] = amount;
        taken.Post(500, 200, amount, QStringLiteral("100"));
        ASSERT_TRUE(taken.Save());
    }
};

} // namespace

TEST_F(PRRecordsTest, ACardMovesToItsRunWithItsLines) {
    AddCard(0);
    AddCard(5);
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "12"));
    EXPECT_EQ(card.Process(), clsPRTimeCardHeader::Waiting);
    card.Process = 5; // before the lines are asked for
    AddLine(card, "200", 4);
    ASSERT_TRUE(card.Save());
    EXPECT_EQ(Count("PR Time card header"), 1);
    EXPECT_EQ(Count("PR Time Card Detail"), 2);

    // Corrected after a calculation, it leaves the run and what that had taken.
    Take(5, 10_usd);
    ASSERT_TRUE(card.Read("=", "12"));
    ASSERT_EQ(card.Process(), 5);
    card.Detail().pop_front();
    card.Process = clsPRTimeCardHeader::Waiting;
    ASSERT_TRUE(card.Save());
    EXPECT_EQ(Count("PR Time card header"), 1);
    EXPECT_EQ(Count("PR Time Card Detail"), 1);
    EXPECT_EQ(Count("PR Deduction postings"), 0);

    ASSERT_TRUE(card.Read("=", "12"));
    ASSERT_EQ(card.Detail().size(), 1);
    EXPECT_EQ(card.Detail().front().RegularHours(), 4);
    card.Detail().clear();
    ASSERT_TRUE(card.Save());
    EXPECT_EQ(Count("PR Time Card Detail"), 0);
    AddCard(6, 1001);
    EXPECT_TRUE(card.Delete("12", 1));
    EXPECT_FALSE(card.Read("=", "12")) << "the latest card has its check";
    EXPECT_TRUE(card.Delete("12", 6));
    EXPECT_EQ(Count("PR Time Card Detail"), 0);
}

TEST_F(PRRecordsTest, CheckNumbers) {
    clsPRTimeCardHeader card;
    EXPECT_EQ(card.NextCheckNumber(), 0);
    AddCard(2, 2, {2010, 1, 1}, 50_usd);
    AddCard(3, 1001, {2010, 3, 1}, 100_usd);
    AddCard(4, 1002, {2010, 4, 1}); // voided
    EXPECT_EQ(card.NextCheckNumber(), 1003);
    EXPECT_EQ(card.NextCheckNumber(1001), 1002);
    EXPECT_EQ(card.List(), (QList{1001, 1002}));
    EXPECT_TRUE(card.CheckExists(1002));
    EXPECT_FALSE(card.CheckExists(1002, true));
    EXPECT_TRUE(card.CheckExists(1001, true));
    // Payables draw on the same numbers, unless payroll has its own.
    EXPECT_EQ(FreeCheckNumber(1001, false), 1003);
    EXPECT_EQ(FreeCheckNumber(1001, true), 1002);
    EXPECT_EQ(HighestCheckNumber(), 1002);
    ControlInfo().SeparatePRCheckNumbers = true;
    EXPECT_EQ(FreeCheckNumber(1001, false), 1001);
    EXPECT_EQ(HighestCheckNumber(), 0);
    EXPECT_FALSE(card.ReadByCheck("=", 2));
    ASSERT_TRUE(card.ReadByCheck("=", 1001));
    EXPECT_EQ(card.LastProcessOfTheYear(2010), 3);
    EXPECT_EQ(card.FirstProcessOfTheYear(2009), 0);
    EXPECT_EQ(card.LastCheckDate(), QDate(2010, 4, 1));
}

TEST_F(PRRecordsTest, RunsNeverRepeatANumber) {
    clsPRHistory run;
    EXPECT_EQ(run.NextProcess(), 2) << "1 is that of cards that wait";
    AddCard(7, 1001, {2010, 1, 1});
    EXPECT_FALSE(run.ReadUnprocessed());
    EXPECT_TRUE(run.IncludeSalaried());
    run.PostDate = QDate(2010, 8, 15);
    {
        const Transaction undone(CompanyDatabase());
        ASSERT_TRUE(run.Save());
    }
    EXPECT_EQ(run.Process(), 0) << "a colleague's run may take the number";
    ASSERT_TRUE(run.Save());
    EXPECT_EQ(run.Process(), 8);
    EXPECT_TRUE(run.ReadUnprocessed());
    EXPECT_EQ(run.PostDate(), ControlInfo().SysDate()); // it was never calculated
    AddCard(8);
    EXPECT_TRUE(run.ReadUnprocessed());
    EXPECT_EQ(run.PostDate(), QDate(2010, 8, 15));
    EXPECT_EQ(run.FirstProcessOfTheQuarter(), 8);
    EXPECT_EQ(run.FindProcess({2010, 9, 1}), 9);
    run.StartingCheck = 1002;
    ASSERT_TRUE(run.Save());
    EXPECT_FALSE(run.ReadUnprocessed());
    EXPECT_EQ(run.Process(), 0);
}

TEST_F(PRRecordsTest, WhomARunPays) {
    for (const auto& [code, type] : QList<std::pair<const char*, const char*>>{
             {"11", "S"}, {"12", "H"}, {"13", "H"}, {"14", "I"}, {"40", "S"}}) {
        clsPREmployee employee;
        employee.Employee = code;
        employee.EmployeeType = type;
        ASSERT_TRUE(employee.Save());
    }
    AddCard(5);
    clsPRHistory run;
    run.Process = 5;
    run.EmployeeParse = "11-20";
    run.IncludeHourly = run.IncludeSalaried = true;
    const auto codes = [&run](bool onlyProcessed, bool force = false) {
        return run.Employees(onlyProcessed, force).join(u' ').simplified();
    };
    EXPECT_EQ(codes(false), QStringLiteral("11 12")) << "calculated again";
    EXPECT_EQ(codes(true), QStringLiteral("11 12"));
    EXPECT_EQ(codes(true, true), QStringLiteral("11 12 13 14"));
    AddCard(1);
    run.IncludeSalaried = false;
    EXPECT_EQ(codes(false), QStringLiteral("12"));
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Delete("12", 1));
    ASSERT_TRUE(card.Read("=", "12"));
    card.Check = 1001;
    ASSERT_TRUE(card.Save());
    EXPECT_EQ(codes(false), QString()) << "paid";
}

TEST_F(PRRecordsTest, TheDayOfALineAsTyped) {
    clsPRTimeCardDetail line;
    const QList<std::pair<const char*, int>> cases{{"mo", 2}, {"S", 2}, {"Thursday", 5},
                                                   {"", 0},   {"7", 7}, {"X", 7}};
    for (const auto& [typed, day] : cases) {
        line.Day.SetText(QString::fromLatin1(typed));
        EXPECT_EQ(line.Day(), day) << typed;
    }
}

TEST_F(PRRecordsTest, WhenAnItemIsTaken) {
    clsPRDeduction item;
    item.Deduction = "7";
    item.Func = "MD";
    item.Frequency = "EP";
    item.Taxable = -1;
    item.Cutoff = 100_usd;
    item.Reset = "Q";
    ASSERT_TRUE(item.Save());
    EXPECT_EQ(CompanyDatabase().QueryValue(QStringLiteral(R"(SELECT State FROM "PR Deductions")")).ToText(),
              QStringLiteral("*"));
    ASSERT_TRUE(item.Read("=", "7"));
    EXPECT_EQ(item.State(), QString());

    const QString employee = QStringLiteral("12");
    const clsPRDeductionDetail none;
    AddRun(2, {2010, 3, 31});
    AddRun(3, {2010, 4, 1});
    AddRun(4, {2010, 5, 1});
    AddCard(2, 1001, {2010, 3, 31});
    AddCard(3, 1002, {2010, 4, 1});
    Take(2, 90_usd);
    Take(3, Money(99.99));
    clsPRHistory run;
    ASSERT_TRUE(run.Read("=", 4));
    EXPECT_EQ(item.AmountToDate(run, employee, none), Money(99.99));
    EXPECT_TRUE(item.IsTimeToPay(run, employee, false, none));
    EXPECT_FALSE(item.IsTimeToPay(run, employee, true, none)) << "it lowers no wages";
    item.Reset = "A";
    EXPECT_FALSE(item.IsTimeToPay(run, employee, false, none));
    item.Cutoff = Money();
    item.Taxable = Taxes::FICA | Taxes::Medicare;
    EXPECT_TRUE(item.IsTimeToPay(run, employee, true, none));
    item.Frequency = "SA";
    EXPECT_FALSE(item.IsTimeToPay(run, employee, true, none));
    EXPECT_TRUE(item.TakenThisYear(2010));
    EXPECT_FALSE(item.TakenThisYear(2009));

    clsPRTimeCardDetail line;
    line.Job = "150";
    line.Craft = "CARP";
    item.CraftParse = "CARP";
    EXPECT_FALSE(item.IsTimeToPayDetail(line)) << "only jobs, categories and classes make it one for lines";
    item.JobParse = "100-199";
    EXPECT_TRUE(item.IsTimeToPayDetail(line));
    line.Craft = "MASN";
    EXPECT_FALSE(item.IsTimeToPayDetail(line));

    clsPRDeductionDetail taken;
    taken.ClearPayroll(3);
    EXPECT_TRUE(taken.Read("=", "12", 3, "7")) << "its check is printed";
    taken.Post(500, 200, 1_usd, QStringLiteral("100"));
    EXPECT_EQ(taken.Postings().size(), 1);
    EXPECT_EQ(taken.Postings().front().Amount(), Money(100.99));
}

TEST_F(PRRecordsTest, ItemsAreAssignedInOrder) {
    clsPRDeduction item;
    for (const char* code : {"7", "8"}) {
        item.AddNew();
        item.Deduction = code;
        item.Name = code;
        ASSERT_TRUE(item.Save());
    }
    const QString employee = QStringLiteral("12");
    item.AssignDeduction(employee, {QStringLiteral("7")});
    item.AssignDeduction(employee, {QStringLiteral("8"), QString(), QStringLiteral("7")});
    const CodeList assigned = item.DeductionList(employee);
    ASSERT_EQ(assigned.size(), 2);
    EXPECT_EQ(assigned[0].Name, QStringLiteral("8"));
    EXPECT_EQ(assigned[1].Name, QStringLiteral("7"));
}
