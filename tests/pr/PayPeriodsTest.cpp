#include "pr/PayPeriods.h"
#include "Company.h"
#include "pr/HandwrittenCheck.h"
#include "pr/Payroll.h"
#include "pr/RemovePaidHistory.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"

TEST(PayPeriodTest, TheNextOneHasTheSameKind) {
    const struct {
        QDate Start, End, NextStart, NextEnd;
        int PayPeriods = 0; // in a year; not always known
    } cases[] = {
        // Weeks
        {{2010, 9, 4}, {2010, 9, 10}, {2010, 9, 11}, {2010, 9, 17}},
        {{2010, 10, 11}, {2010, 10, 15}, {2010, 10, 18}, {2010, 10, 22}},
        {{2010, 10, 4}, {2010, 10, 15}, {2010, 10, 18}, {2010, 10, 29}, 26},
        {{2010, 12, 19}, {2011, 1, 1}, {2011, 1, 2}, {2011, 1, 15}},
        {{2020, 2, 16}, {2020, 2, 29}, {2020, 3, 1}, {2020, 3, 14}, 26},
        {{2010, 2, 1}, {2010, 2, 28}, {2010, 3, 1}, {2010, 3, 28}, 13},
        // Months
        {{2011, 1, 1}, {2011, 1, 31}, {2011, 2, 1}, {2011, 2, 28}},
        {{2011, 2, 1}, {2011, 2, 28}, {2011, 3, 1}, {2011, 3, 31}},
        {{2010, 8, 26}, {2010, 9, 25}, {2010, 9, 26}, {2010, 10, 25}},
        {{2012, 1, 26}, {2012, 2, 25}, {2012, 2, 26}, {2012, 3, 25}, 12},
        // Halves of a month
        {{2010, 12, 1}, {2010, 12, 15}, {2010, 12, 16}, {2010, 12, 31}},
        {{2010, 12, 16}, {2010, 12, 31}, {2011, 1, 1}, {2011, 1, 15}},
        {{2012, 2, 1}, {2012, 2, 15}, {2012, 2, 16}, {2012, 2, 29}},
        {{2011, 2, 16}, {2011, 2, 28}, {2011, 3, 1}, {2011, 3, 15}, 24},
        {{2010, 10, 11}, {2010, 10, 25}, {2010, 10, 26}, {2010, 11, 10}},
        {{2011, 2, 26}, {2011, 3, 10}, {2011, 3, 11}, {2011, 3, 25}},
        // After a first period that was cut short
        {{2010, 9, 8}, {2010, 9, 10}, {2010, 9, 11}, {2010, 9, 13}},
        {{2010, 9, 8}, {2010, 9, 10}, {2010, 9, 11}, {2010, 9, 17}, 52},
        {{2010, 9, 8}, {2010, 9, 15}, {2010, 9, 16}, {2010, 9, 30}, 24},
        {{2010, 8, 26}, {2010, 9, 25}, {2010, 9, 26}, {2010, 10, 10}, 24},
        {{2011, 1, 26}, {2011, 2, 25}, {2011, 2, 26}, {2011, 3, 10}, 24},
        {{2010, 9, 8}, {2010, 9, 30}, {2010, 10, 1}, {2010, 10, 31}, 12},
        {{}, {2010, 9, 10}, {}, {2010, 9, 10}, 52},
    };
    for (const auto& [start, end, nextStart, nextEnd, payPeriods] : cases) {
        const PayPeriod next = PayPeriod{start, end}.Next(payPeriods);
        EXPECT_EQ(next.Start, nextStart) << qPrintable(end.toString());
        EXPECT_EQ(next.End, nextEnd) << qPrintable(end.toString());
    }
}

TEST(PayPeriodTest, PeopleGetThoseOfTheirOwnLength) {
    const struct {
        QDate Start, End;
        QList<int> PayPeriods;
    } cases[] = {
        {{2010, 9, 4}, {2010, 9, 10}, {52}},  {{2010, 10, 11}, {2010, 10, 15}, {52}},
        {{2010, 9, 8}, {2010, 9, 10}, {}},    {{2010, 9, 5}, {2010, 9, 18}, {26}},
        {{2011, 2, 16}, {2011, 2, 28}, {24}}, {{2010, 12, 16}, {2010, 12, 31}, {24}},
        {{2011, 1, 31}, {2011, 2, 13}, {26}}, {{2010, 8, 26}, {2010, 9, 25}, {12}},
        {{2010, 9, 6}, {2010, 10, 3}, {13}},  {{2028, 2, 16}, {2028, 2, 29}, {24}},
        {{2028, 2, 20}, {2028, 3, 4}, {26}},  {{2010, 10, 16}, {2010, 10, 30}, {}},
    };
    for (const auto& [start, end, payPeriods] : cases) {
        QList<int> fitting;
        for (const int each : {12, 13, 24, 26, 52}) {
            const PayPeriod period{start, end};
            if (period.IsOneOf(each)) fitting << each;
            EXPECT_EQ(period.DistanceFrom(each) == 0, period.IsOneOf(each)) << qPrintable(end.toString());
        }
        EXPECT_EQ(fitting, payPeriods) << qPrintable(end.toString());
    }
}

namespace {

enum Kind { Payroll, Voided, ByHand };
struct Paid {
    QDate On;
    PayPeriod For;
    const char* Employees;
    Kind As = Payroll;
};

// All have salaries: 11 to 13 by the week, 21 and 22 twice a month, 31 each month.
class ProposedPeriodTest : public CompanyTest {
protected:
    ProposedPeriodTest() {
        AddPayrollAccount();
        for (const auto& [code, payPeriods] :
             {std::pair("11", 52), {"12", 52}, {"13", 52}, {"21", 24}, {"22", 24}, {"31", 12}}) {
            AddEmployee(code, "S", 1000_usd);
            CompanyDatabase().Execute(
                QStringLiteral(R"(UPDATE "PR Employees" SET "Pay periods" = ? WHERE Employee = ?)"),
                {payPeriods, EmployeeKey(QString::fromLatin1(code))});
        }
    }
    static void Pay(const Paid& paid) {
        clsPRHistory run;
        run.PostDate = paid.On;
        run.PayrollPeriodStartDate = paid.For.Start;
        run.PayrollPeriodEndDate = paid.For.End;
        run.IncludeSalaried = true;
        run.StartingCheck = run.EndingCheck = 100;
        run.EmployeeParse = paid.Employees;
        if (paid.As != ByHand) run.Calculated = paid.Employees;
        ASSERT_TRUE(run.Save());
        for (const QString& code : QString::fromLatin1(paid.Employees).split(u' ')) {
            clsPRTimeCardHeader card;
            card.Employee = code;
            card.Process = run.Process();
            card.Check = 100;
            card.Posted = paid.As != Voided;
            if (card.Posted()) card.RegularPay[ThisCard] = 1000_usd;
            ASSERT_TRUE(card.Save());
        }
    }
    static QString Text(const PayPeriod& period) {
        return DateText(period.Start) + QStringLiteral(" to ") + DateText(period.End);
    }
    // Without any, all are to be paid.
    static ProposedPeriod Propose(const QDate& date, const QString& employees) {
        clsPRHistory run;
        run.PostDate = date;
        run.IncludeSalaried = true;
        run.EmployeeParse = employees;
        return ProposePeriod(run);
    }
};

constexpr auto Crew = "11 12 13";
const PayPeriod First{{2010, 9, 4}, {2010, 9, 10}}, Second{{2010, 9, 11}, {2010, 9, 17}},
    Third{{2010, 9, 18}, {2010, 9, 24}}, October{{2010, 10, 1}, {2010, 10, 31}},
    November{{2010, 11, 1}, {2010, 11, 30}};

} // namespace

TEST_F(ProposedPeriodTest, IsTheOneWhosePaydayIsNearest) {
    const struct {
        const char* What;
        QList<Paid> Before;
        QDate On;
        const char* Employees;
        PayPeriod Next;
        bool PassedOver = false;
    } cases[] = {
        {"Payday", {{{2010, 9, 17}, First, Crew}}, {2010, 9, 24}, "11-13", Second},
        {"Forgotten hours", {{{2010, 9, 17}, First, Crew}}, {2010, 9, 20}, "11", First},
        {"Before a holiday", {{{2010, 9, 17}, First, Crew}}, {2010, 9, 22}, "", Second},
        {"Two weeks without work",
         {{{2010, 9, 17}, First, Crew}},
         {2010, 10, 8},
         "",
         {{2010, 9, 25}, {2010, 10, 1}},
         true},
        {"No payroll on New Year's Eve",
         {{{2010, 12, 24}, {{2010, 12, 13}, {2010, 12, 19}}, Crew}},
         {2011, 1, 7},
         "",
         {{2010, 12, 27}, {2011, 1, 2}},
         true},
        {"The week that was passed over is paid on the same day",
         {{{2010, 12, 24}, {{2010, 12, 13}, {2010, 12, 19}}, Crew},
          {{2011, 1, 7}, {{2010, 12, 20}, {2010, 12, 26}}, Crew}},
         {2011, 1, 7},
         "",
         {{2010, 12, 27}, {2011, 1, 2}}},
        {"After a payday that was put off to Monday",
         {{{2010, 9, 17}, First, Crew}, {{2010, 9, 27}, Second, Crew}},
         {2010, 10, 1},
         "",
         Third},
        {"A week ahead",
         {{{2010, 9, 17}, First, Crew}, {{2010, 9, 17}, Second, "13"}},
         {2010, 9, 24},
         "",
         Second},
        {"A week ahead, of two",
         {{{2010, 9, 17}, First, "11 13"}, {{2010, 9, 17}, Second, "13"}, {{2010, 9, 24}, Second, "11"}},
         {2010, 10, 1},
         "11,13",
         Third},
        {"Half a month ahead, of two who began",
         {{{2010, 9, 17}, {{2010, 9, 16}, {2010, 9, 30}}, "21"},
          {{2010, 9, 30}, {{2010, 9, 16}, {2010, 9, 30}}, "22"}},
         {2010, 10, 15},
         "21-22",
         {{2010, 10, 1}, {2010, 10, 15}}},
        {"A month ahead, of one",
         {{{2010, 10, 29}, October, "31"}, {{2010, 11, 3}, November, "31"}},
         {2010, 11, 30},
         "31",
         November},
        {"Back from vacation",
         {{{2010, 9, 17}, First, Crew}, {{2010, 9, 17}, Second, "13"}, {{2010, 9, 24}, Second, "11 12"}},
         {2010, 10, 1},
         "13",
         Third},
        {"Back from two weeks of vacation, paid ahead",
         {{{2010, 9, 17}, First, "13"}, {{2010, 9, 17}, Second, "13"}, {{2010, 9, 17}, Third, "13"}},
         {2010, 10, 8},
         "13",
         {{2010, 9, 25}, {2010, 10, 1}}},
        {"A card that was forgotten whole",
         {{{2010, 9, 17}, First, "11"}, {{2010, 9, 20}, First, "12"}},
         {2010, 9, 24},
         "12",
         Second},
        {"Hours of an earlier week",
         {{{2010, 9, 17}, First, "11"}, {{2010, 9, 24}, Second, Crew}, {{2010, 9, 27}, First, "12"}},
         {2010, 10, 1},
         "12",
         Third},
        {"A voided check", {{{2010, 9, 17}, First, Crew, Voided}}, {2010, 9, 24}, "13", First},
        {"One voided check of two",
         {{{2010, 9, 17}, First, "11"}, {{2010, 9, 17}, First, "13", Voided}},
         {2010, 9, 24},
         "11,13",
         Second},
        {"Lost twice",
         {{{2010, 9, 17}, First, "13", Voided},
          {{2010, 9, 20}, First, "13", Voided},
          {{2010, 9, 21}, First, "13"}},
         {2010, 9, 24},
         "13",
         Second},
        {"Written anew by the next payday",
         {{{2010, 10, 29}, October, "31", Voided}, {{2010, 11, 29}, October, "31"}},
         {2010, 11, 30},
         "31",
         November},
        {"Written anew by hand",
         {{{2010, 9, 17}, First, Crew, Voided}, {{2010, 9, 20}, First, "13", ByHand}},
         {2010, 9, 24},
         "13",
         Second},
        {"Voided for a wrong period",
         {{{2010, 9, 17}, {{2011, 9, 4}, {2011, 9, 10}}, Crew, Voided}, {{2010, 9, 17}, First, Crew}},
         {2010, 9, 24},
         "",
         Second},
        {"A wrong period that stands",
         {{{2010, 9, 17}, {{2010, 10, 4}, {2010, 10, 10}}, Crew}, {{2010, 9, 24}, Second, Crew}},
         {2010, 10, 1},
         "",
         Third},
        {"An end date that is a day off",
         {{{2010, 9, 17}, First, Crew}, {{2010, 9, 24}, {{2010, 9, 11}, {2010, 9, 18}}, Crew}},
         {2010, 10, 1},
         "",
         Third},
        {"One that is a day short",
         {{{2010, 9, 17}, First, Crew},
          {{2010, 9, 24}, {{2010, 9, 11}, {2010, 9, 16}}, "11 12"},
          {{2010, 9, 27}, {{2010, 9, 11}, {2010, 9, 16}}, "13"}},
         {2010, 10, 1},
         "",
         Third},
        {"One that is three days off",
         {{{2010, 9, 17}, First, Crew}, {{2010, 9, 24}, {{2010, 9, 11}, {2010, 9, 14}}, Crew}},
         {2010, 10, 1},
         "",
         Third},
        {"First three days",
         {{{2010, 9, 17}, {{2010, 9, 8}, {2010, 9, 10}}, Crew}},
         {2010, 9, 24},
         "",
         Second},
        {"Twice a month, and each week",
         {{{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "21 22"}, {{2010, 9, 17}, First, Crew}},
         {2010, 9, 24},
         "",
         Second},
        {"One of the office is paid ahead, and the crew late",
         {{{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "21 22"},
          {{2010, 9, 17}, {{2010, 9, 16}, {2010, 9, 30}}, "21"},
          {{2010, 9, 17}, First, Crew}},
         {2010, 9, 27},
         "",
         Second},
        {"The office's payday after one of the crew was left out",
         {{{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "21 22"},
          {{2010, 9, 21}, First, Crew},
          {{2010, 9, 28}, Second, "11 12"}},
         {2010, 9, 30},
         "",
         {{2010, 9, 16}, {2010, 9, 30}}},
        {"Crew and office on one payday",
         {{{2010, 10, 29}, October, "31"}, {{2010, 10, 29}, {{2010, 10, 16}, {2010, 10, 22}}, Crew}},
         {2010, 11, 19},
         "",
         {{2010, 11, 6}, {2010, 11, 12}},
         true},
        {"The crew is paid",
         {{{2010, 10, 29}, October, "31"}, {{2010, 11, 19}, {{2010, 11, 6}, {2010, 11, 12}}, Crew}},
         {2010, 11, 22},
         "",
         November},
        {"The month is over too",
         {{{2010, 10, 29}, October, "31"}, {{2010, 11, 26}, {{2010, 11, 13}, {2010, 11, 19}}, Crew}},
         {2010, 11, 26},
         "",
         November},
        {"Paid by hand, so that no payroll was needed",
         {{{2010, 10, 29}, October, "31"}, {{2010, 11, 30}, November, "31", ByHand}},
         {2010, 12, 31},
         "31",
         {{2010, 12, 1}, {2010, 12, 31}}},
        {"The office is paid by hand",
         {{{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "21"},
          {{2010, 9, 24}, Second, Crew},
          {{2010, 9, 30}, {{2010, 9, 16}, {2010, 9, 30}}, "21", ByHand}},
         {2010, 10, 1},
         "11-21",
         Third},
        {"Paid with the crew once",
         {{{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "21"}, {{2010, 9, 24}, Second, "11 12 13 21"}},
         {2010, 9, 30},
         "21",
         {{2010, 9, 16}, {2010, 9, 30}}},
        {"Never paid", {{{2010, 9, 17}, First, "11 12"}}, {2010, 9, 24}, "13", Second, true},
        {"The day before Thanksgiving in place of Friday",
         {{{2010, 11, 15}, {{2010, 11, 1}, {2010, 11, 15}}, "21 22"},
          {{2010, 11, 19}, {{2010, 11, 6}, {2010, 11, 12}}, Crew}},
         {2010, 11, 24},
         "",
         {{2010, 11, 13}, {2010, 11, 19}}},
        {"Who follows the only one of the office, on the crew's payday",
         {{{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "22"}, {{2010, 9, 17}, First, Crew}},
         {2010, 9, 24},
         "11-21",
         Second},
        {"The first payroll of new books on Monday",
         {{{2010, 9, 13}, First, Crew}, {{2010, 9, 24}, Second, Crew}},
         {2010, 10, 1},
         "",
         Third},
        {"The office's payday after one of a crew of two was ill",
         {{{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "21 22"},
          {{2010, 9, 17}, First, "11 12"},
          {{2010, 9, 24}, Second, "12"}},
         {2010, 9, 30},
         "11-12,21-22",
         {{2010, 9, 16}, {2010, 9, 30}}},
        {"Paid by the week before",
         {{{2010, 9, 24}, Third, Crew}, {{2010, 9, 24}, Third, "21"}, {{2010, 9, 15}, First, "22"}},
         {2010, 10, 8},
         "21",
         {{2010, 9, 25}, {2010, 10, 9}}},
    };
    for (const auto& [what, before, on, employees, next, passedOver] : cases) {
        CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "PR Time card header")"));
        CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "PR History")"));
        for (const Paid& paid : before) Pay(paid);
        const ProposedPeriod proposed = Propose(on, QString::fromLatin1(employees));
        EXPECT_EQ(Text(proposed.Period), Text(next)) << what;
        EXPECT_EQ(proposed.PassedOver.has_value(), passedOver) << what;
    }
}

// The crew's first week, when its period before that is still proposed
TEST_F(ProposedPeriodTest, WhomItDoesNotFitIsPaidOnlyWhenChosen) {
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Employees" SET "Employment date" = ? WHERE "Pay periods" = 52)"),
        {Second.Start});
    AddEmployee("41", "S", 1000_usd); // without pay periods, for which the calculation asks
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Employees" SET "Pay periods" = 0 WHERE Employee = ?)"),
        {EmployeeKey(QStringLiteral("41"))});
    const PayPeriod threeDays{{2010, 9, 8}, {2010, 9, 10}};
    const struct {
        PayPeriod Period;
        const char *Employees, *LeftOut;
    } cases[] = {
        {First, "", "11 12 13 21 22 31"},
        {First, "11-21", "11 12 13 21"},
        {First, "11", ""},
        {First, "21", ""},
        {Second, "", "21 22 31"},
        {{Second.Start, Second.End.addDays(1)}, "", "21 22 31"},
        {{Second.Start, Second.End.addDays(1)}, "21-31", "31"},
        {threeDays, "", "11 12 13 21 22 31"},
        {{}, "", ""}, // not entered yet
    };
    for (const auto& [period, employees, leftOut] : cases) {
        clsPRHistory run;
        run.IncludeSalaried = true;
        run.EmployeeParse = employees;
        run.PayrollPeriodStartDate = period.Start;
        run.PayrollPeriodEndDate = period.End;
        QStringList codes;
        for (const NamedEmployee& each : WhoIsLeftOut(run)) codes << each.Employee.trimmed();
        EXPECT_EQ(codes.join(u' '), leftOut) << qPrintable(Text(period)) << " of " << employees;
    }
}

TEST_F(ProposedPeriodTest, WhoHasLeftCountsAsPaidUntilHeIsHiredAgain) {
    clsPREmployee foreman;
    ASSERT_TRUE(foreman.Read("=", "13"));
    foreman.EmploymentDate = QDate(2009, 5, 4);
    foreman.TerminationDate = First.End;
    ASSERT_TRUE(foreman.Save());
    Pay({{2010, 9, 15}, {{2010, 9, 1}, {2010, 9, 15}}, "21 22"});
    Pay({{2010, 9, 17}, First, Crew});
    Pay({{2010, 9, 24}, Second, "11 12"});
    const QDate monday(2010, 9, 27);
    EXPECT_EQ(Text(Propose(monday, {}).Period), "09/16/2010 to 09/30/2010"); // the office's
    EXPECT_EQ(Text(ProposePeriod(foreman, monday)), Text(Second));
    EXPECT_EQ(Text(ProposePeriod(foreman, {2010, 9, 17})), Text(First));
    EXPECT_TRUE(Propose({2010, 10, 8}, QStringLiteral("11-13")).PassedOver); // the others wait for it
    EXPECT_FALSE(Propose({2010, 10, 8}, QStringLiteral("13")).PassedOver);
    foreman.EmploymentDate = Second.Start;
    ASSERT_TRUE(foreman.Save());
    EXPECT_EQ(Text(Propose(monday, {}).Period), Text(Second));
    foreman.EmploymentDate = QDate();
    ASSERT_TRUE(foreman.Save());
    Pay({{2010, 10, 1}, Third, "11 12", Voided});
    EXPECT_EQ(Text(Propose({2010, 10, 6}, QStringLiteral("11-13")).Period), Text(Third));
}

TEST_F(ProposedPeriodTest, AVoidedCheckOfWhoHasLeftDoesNotHoldUpThoseWhoCameAfterHim) {
    Pay({{2010, 9, 17}, First, "13", Voided});
    for (const char* code : {"11", "12"}) {
        clsPREmployee successor;
        ASSERT_TRUE(successor.Read("=", code));
        successor.EmploymentDate = Second.Start;
        ASSERT_TRUE(successor.Save());
    }
    EXPECT_EQ(Text(Propose({2010, 9, 24}, QStringLiteral("11-13")).Period), Text(First));
    Pay({{2010, 9, 24}, Second, "11 12"});
    EXPECT_EQ(Text(Propose({2010, 10, 1}, QStringLiteral("11-13")).Period), Text(Third));
}

TEST_F(ProposedPeriodTest, OneInControlInformationStandsUntilAllHaveGotIt) {
    const PayPeriod fourDays{{2010, 9, 7}, {2010, 9, 10}};
    ControlInfo().PayrollPeriodStartDate = fourDays.Start;
    ControlInfo().PayrollPeriodEndDate = fourDays.End;
    ControlInfo().Save();
    const auto next = [] { return Text(Propose({2010, 9, 24}, QStringLiteral("11-12")).Period); };
    EXPECT_EQ(next(), Text(fourDays));
    Pay({{2010, 9, 17}, fourDays, "11", ByHand});
    EXPECT_EQ(next(), Text(fourDays));
    Pay({{2010, 9, 17}, fourDays, "12", ByHand});
    EXPECT_EQ(next(), Text(Second));
    Pay({{2010, 9, 24}, Second, "11 12"});
    EXPECT_EQ(next(), Text(Second));
}

// Over New Year, when the crew's payday came forward by a day, and the office was paid once more for its last period.
TEST_F(ProposedPeriodTest, IsTheSameAfterOldChecksAreRemoved) {
    PayPeriod week{{2010, 9, 11}, {2010, 9, 17}}, half{{2010, 11, 16}, {2010, 11, 30}};
    for (QDate payday(2010, 9, 24); payday < QDate(2010, 12, 30);
         payday = payday.addDays(7), week = week.Next())
        Pay({payday, week, Crew});
    Pay({{2010, 12, 30}, week, "11 12"});
    Pay({{2010, 12, 30}, week, "13", Voided});
    for (const PayPeriod& ahead : {week.Next(), week.Next().Next()})
        Pay({{2010, 12, 30}, ahead, "12"}); // vacation
    Pay({{2010, 11, 30}, half, "21 22"});
    for (int times = 0; times < 2; ++times) Pay({{2010, 12, 15 + times}, half.Next(), "21 22"});
    Pay({{2010, 12, 31}, half.Next().Next(), "22", ByHand});
    for (const PayPeriod& month : {October, November}) Pay({month.End, month, "31", ByHand});
    AddEmployee("14", "S", 1000_usd);
    Pay({{2010, 12, 31}, {{2010, 12, 25}, {2010, 12, 31}}, "14"}); // on leaving
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET Type = 'I' WHERE Employee = ?)"),
                              {EmployeeKey(QStringLiteral("14"))});
    ControlInfo().PayrollPeriodStartDate = QDate(2010, 12, 25);
    ControlInfo().PayrollPeriodEndDate = QDate(2010, 12, 31);
    ControlInfo().Save();

    const auto proposed = [] {
        QStringList periods{QString::number(HandwrittenCheck().Card.Check())};
        for (QDate date(2011, 1, 3); date < QDate(2011, 1, 15); date = date.addDays(1))
            for (const char* employees : {"", "11-12", "13", "21-22", "31"}) {
                clsPRHistory run;
                run.PostDate = date;
                run.IncludeSalaried = true;
                run.EmployeeParse = employees;
                const ProposedPeriod next = ProposePeriod(run);
                run.PayrollPeriodStartDate = next.Period.Start;
                run.PayrollPeriodEndDate = next.Period.End;
                periods << QStringLiteral("%1 %2: %3 %4 %5")
                               .arg(DateText(date), QLatin1String(employees), Text(next.Period))
                               .arg(next.PassedOver.has_value())
                               .arg(PaidSalaries(run).size());
            }
        return periods.join(u'\n');
    };
    const QString before = proposed();
    const auto count = [] {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "PR Time card header")"))
            .ToInt();
    };
    EXPECT_EQ(count(), 57);
    for (int times = 0; times < 2; ++times) EXPECT_GE(RemovePaidHistory({2010, 12, 31}), 0);
    EXPECT_EQ(count(), 40); // the last ten of the crew and of who was paid ahead, and all of the others
    EXPECT_EQ(proposed(), before);
}

// What the others have got for its period tells that a bonus that comes in January isn't for that one.
TEST_F(ProposedPeriodTest, AVoidedCheckOfTheOldYearMayBeWrittenAnewWithABonus) {
    Pay({{2010, 12, 24}, {{2010, 12, 11}, {2010, 12, 17}}, "11 12"});
    Pay({{2010, 12, 24}, {{2010, 12, 11}, {2010, 12, 17}}, "13", Voided});
    Pay({{2010, 12, 31}, {{2010, 12, 18}, {2010, 12, 24}}, "11 12"});
    EXPECT_EQ(RemovePaidHistory({2010, 12, 31}), 0);
    clsPRDeduction bonus;
    bonus.Deduction = "BONUS";
    bonus.Func = "MP";
    bonus.Frequency = "OT";
    ASSERT_TRUE(bonus.Save());
    Pay({{2011, 1, 3}, {{2010, 12, 11}, {2010, 12, 17}}, "13"});
    clsPRHistory run;
    ASSERT_TRUE(run.MoveLast());
    clsPRDeductionDetail given;
    given.Employee = "13";
    given.Process = run.Process();
    given.Deduction = "BONUS";
    ASSERT_TRUE(given.Save());
    bonus.Frequency = "OP";

    run.AddNew();
    run.Process = run.NextProcess();
    run.PayrollPeriodStartDate = QDate(2010, 12, 25);
    run.PayrollPeriodEndDate = QDate(2010, 12, 31);
    EXPECT_TRUE(bonus.IsInUse(run, QStringLiteral("11")));
    EXPECT_FALSE(bonus.IsInUse(run, QStringLiteral("13")));
}

TEST_F(ProposedPeriodTest, ACrewThatWasLaidOffForTheWinterComesBackToItsWeeks) {
    Pay({{2010, 12, 10}, {{2010, 11, 27}, {2010, 12, 3}}, Crew});
    Pay({{2010, 12, 17}, {{2010, 12, 4}, {2010, 12, 10}}, Crew});
    Pay({{2010, 12, 22}, {{2010, 12, 11}, {2010, 12, 17}}, Crew}); // before Christmas
    Pay({{2010, 12, 31}, {{2010, 12, 16}, {2010, 12, 31}}, "21 22"});
    Pay({{2011, 1, 4}, {{2010, 12, 11}, {2010, 12, 17}}, "11"}); // forgotten hours
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Employees" SET Type = 'I' WHERE "Pay periods" = 52)"));
    AddEmployee("14", "S", 1000_usd); // who follows them
    const auto followed = [] { return Text(Propose({2011, 3, 8}, QStringLiteral("14")).Period); };
    EXPECT_EQ(followed(), "02/19/2011 to 02/25/2011");
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET Type = 'S')"));
    EXPECT_EQ(Text(Propose({2011, 3, 11}, QStringLiteral("11-13")).Period), "02/26/2011 to 03/04/2011");
}

TEST_F(ProposedPeriodTest, ACheckByHandIsForWhatTheEmployeeHasNotGot) {
    Pay({{2010, 9, 17}, First, "11 12"});
    Pay({{2010, 9, 17}, First, "13", Voided});
    Pay({{2010, 9, 17}, Second, "12"}); // before his vacation
    const auto propose = [](const char* code, const QDate& date) {
        clsPREmployee employee;
        employee.Read("=", code);
        return Text(ProposePeriod(employee, date));
    };
    EXPECT_EQ(propose("11", {2010, 9, 20}), Text(Second));
    EXPECT_EQ(propose("12", {2010, 9, 20}), Text(Third));
    EXPECT_EQ(propose("13", {2010, 9, 20}), Text(First));
    Pay({{2010, 9, 20}, First, "13", ByHand});
    EXPECT_EQ(propose("13", {2010, 9, 20}), Text(Second));

    // Who is paid by the hour gets some hours ahead, and his week when he quits.
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET Type = 'H' WHERE Employee = ?)"),
                              {EmployeeKey(QStringLiteral("11"))});
    for (const auto& [hours, next] : {std::pair(8, Second), {40, Third}}) {
        Pay({{2010, 9, 20}, Second, "11", ByHand});
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "PR Time card header" SET "Regular hours" = ? )"
                           R"(WHERE Process = (SELECT max(Process) FROM "PR Time card header"))"),
            {double(hours)});
        EXPECT_EQ(propose("11", {2010, 9, 20}), Text(next)) << hours;
    }

    AddEmployee("14", "S", 1000_usd);
    clsPREmployee added;
    ASSERT_TRUE(added.Read("=", "14"));
    added.EmploymentDate = QDate(2010, 9, 13);
    ASSERT_TRUE(added.Save());
    EXPECT_EQ(Text(ProposePeriod(added, {2010, 9, 20})), Text(Second));

    // Who follows the only one that was paid each month
    Pay({{2010, 10, 29}, October, "31"});
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Employees" SET Type = 'I' WHERE "Pay periods" = 12)"));
    added.PayPeriods = 12;
    added.EmploymentDate = QDate(2010, 12, 1);
    ASSERT_TRUE(added.Save());
    EXPECT_EQ(Text(ProposePeriod(added, {2010, 12, 31})), "12/01/2010 to 12/31/2010");
}
