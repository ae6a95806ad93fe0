/*
 * Checks that payrolls run one after another propose the right period and pay each employee once
 * for it. The fixture sets up the firm, and its helpers act as the clerk: Pay drives the
 * calculation window and then prints and confirms the checks, Write records a check by hand, and
 * Void takes one back. Each test is a story told in order, because the period proposed next
 * follows from what has been paid, voided or written before. The end date that Pay or Write
 * returns is compared at the steps, and Sum then adds up the posted cards to show that nobody was
 * paid twice or forgotten.
 */
#include "Reports.h"
#include "Windows.h"
#include "pr/HandwrittenCheck.h"
#include "pr/PRLibrary.h"
#include "pr/PayPeriods.h"
#include "pr/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRStateTax.h"
#include "pr/windows/frmPRCalculate.h"
#include <QLabel>

namespace {

// A firm that begins in September: a crew paid by the week, with a foreman who has a salary, and an office paid twice a
// month. All have a flat deduction and a flat pay.
class PayrollSeason : public WindowTest {
protected:
    // Starts each test with the same firm. The deductions must be saved before they are assigned,
    // and the employees must exist before their pay periods are changed.
    PayrollSeason() {
        AddPayrollAccount();
        clsPRStateTax state;
        state.AddNew();
        state.State = "TX";
        state.Save();
        // The first tuple fixes the element type, so the second can be a plain braced list and its
        // 15 becomes a double. The 42.50 is later summed as a deduction and the 15 as pay.
        for (const auto& [code, function, amount] : {std::tuple("HEALTH", "MD", 42.5), {"TOOLS", "MP", 15}}) {
            clsPRDeduction item;
            item.AddNew();
            item.Deduction = code;
            item.Func = function;
            item.Method = "F";
            item.Frequency = "EP";
            item.Amount = amount;
            item.Taxable = Taxes::All;
            item.CreditAccount = item.DebitAccount = PayrollAccount;
            EXPECT_TRUE(item.Save());
        }
        AddEmployee("11", "H", 20_usd);
        AddEmployee("12", "H", 25_usd);
        AddEmployee("13", "S", 1000_usd);
        AddEmployee("21", "S", 2000_usd);
        AddEmployee("22", "S", 2500_usd);
        for (const char* code : {"11", "12", "13", "21", "22"})
            clsPRDeduction().AssignDeduction(QString::fromLatin1(code), {"HEALTH", "TOOLS"});
        // Pay rates are stored in ten-thousandths of a dollar: 2000_usd is 20000000, so this
        // reaches 21 and 22, while the foreman's 1000_usd is 10000000 and stays below. Raising his
        // salary to 2000 would turn him into one of the office.
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "PR Employees" SET "Pay periods" = 24 WHERE "Pay rate" >= 20000000)"));
        // The first week to be paid is 9/4 to 9/10, which is why the first payroll of the crew, on
        // 9/17, is expected to end on 09/10/2010.
        SetPayrollPeriod(QDate(2010, 9, 10), QDate(2010, 9, 4), QDate(2010, 9, 10));
    }

    // Writes a check by hand for the period that is proposed, or for more days, and returns its end.
    static QString Write(const char* employee, const QDate& date, Money pay, Money health = {},
                         bool isSalary = true, bool toLedger = true, int moreDays = 0, Money gift = {}) {
        // The employee has to be read before the period is proposed, as the proposal depends on
        // whose check it is. The end is moved only afterwards, so moreDays counts from the
        // proposed end: with 7, a week that ends on 10/29 becomes two weeks that end on 11/05.
        HandwrittenCheck check;
        EXPECT_TRUE(check.Employee.Read("=", employee));
        check.ProposePeriod();
        check.Run.PayrollPeriodEndDate = check.Run.PayrollPeriodEndDate().addDays(moreDays);
        // Keeps a higher number that is already there, but never goes below 101.
        check.Card.Check = std::max(check.Card.Check(), 101);
        check.Card.CheckDate = date;
        check.Card.RegularPay[ThisCard] = pay;
        check.IsSalary = isSalary;
        // Only HEALTH and GIFT are filled in, and both are zero unless the caller gives an amount.
        // TOOLS is left as it is, which the totals by hand rely on. GIFT is compared without the
        // blanks that may follow a shorter code.
        for (HandwrittenCheck::PayItem& item : check.Items)
            if (item.Deduction == u"HEALTH")
                item.Amount = health;
            else if (item.Deduction.trimmed() == u"GIFT")
                item.Amount = gift;
        EXPECT_TRUE(check.Record(toLedger));
        EXPECT_TRUE(check.Confirm(toLedger));
        return DateText(check.Run.PayrollPeriodEndDate());
    }

    // A question the window is expected to ask. Text is a part of the message, long enough to show
    // who is named in it, and the answer is No unless a test says otherwise.
    struct Question {
        QString Text;
        int Answer = AnswerNo;
    };
    // Calculates, prints and confirms a payroll; gives the period for which it was. A blank one is what is proposed.
    QString Pay(const QDate& date, const QString& employees, const PayPeriod& period = {},
                const QList<Question>& questions = {}) {
        // The payday and the employees are entered before the period, because the proposal follows
        // from both: for one payday the crew and the office get different dates. Dates typed last
        // replace the proposal.
        frmPRCalculate& window = OpenWindow<frmPRCalculate>();
        TypeIn(window, "ddDate0", DateText(date));
        Press(Qt::Key_Tab);
        Find<RangeButton>(window, "btnEmployees").SetList(employees);
        if (period.End.isValid()) {
            TypeIn(window, "ddDate1", DateText(period.Start));
            TypeIn(window, "ddDate2", DateText(period.End));
        }
        // The click on Calculate brings up the questions, so their answers have to be lined up
        // before it.
        for (const Question& question : questions) User.Expect(question.Text, question.Answer);
        Click(window, "btnCalculate");
        // The end and both notes are read while the window is still open. A hidden note counts as
        // empty, so a test can compare it with QString() to say that nobody was left out or passed
        // over.
        const QString end = Shown(window, "ddDate2");
        const QLabel& note = Find<QLabel>(window, "txtPassedOver");
        PassedOver = note.isVisible() ? note.text() : QString();
        if (!PassedOver.isEmpty()) Picture(window, "calculate-passed-over");
        const QLabel& leftOut = Find<QLabel>(window, "txtLeftOut");
        LeftOut = leftOut.isVisible() ? leftOut.text() : QString();
        if (!LeftOut.isEmpty()) Picture(window, "calculate-left-out");
        window.close();
        Settle();
        // The window only calculates. The run it leaves unprocessed is read back, must have no
        // check that would now come out differently, and is then printed and confirmed. Without
        // the confirmation the next payroll in a test would not start from a finished one.
        clsPRHistory run;
        EXPECT_TRUE(run.ReadUnprocessed());
        EXPECT_EQ(ChangedChecks(run), QStringList());
        int next = NextPayrollCheck(run);
        PrintPayrollChecks(run, next);
        EXPECT_TRUE(ConfirmPayrollChecks(run, next));
        return end;
    }
    // Gives both hourly employees 40 hours first, which makes $800 for 11 and $1,000 for 12. The
    // range 11-19 also takes in the foreman, who needs no card.
    QString PayCrew(const QDate& date, const PayPeriod& period = {}, const QList<Question>& questions = {}) {
        for (const char* code : {"11", "12"}) TypeTimeCard(code, {{"", 40}});
        return Pay(date, QStringLiteral("11-19"), period, questions);
    }

    // All with everything as the window opens. The questions are answered with No, their default.
    QString PayAll(const QDate& date, const QList<Question>& questions = {}) {
        for (const char* code : {"11", "12"}) TypeTimeCard(code, {{"", 40}});
        return Pay(date, {}, {}, questions);
    }

    // Voids the first check of this employee in the order ChecksToVoid gives them, and no other.
    // Returns false if he has none, so callers wrap it in EXPECT_TRUE.
    static bool Void(const char* employee, const QDate& date) {
        for (const PayrollCheck& check : ChecksToVoid())
            if (check.Employee.trimmed() == QLatin1String(employee)) return VoidPayrollChecks({check}, date);
        return false;
    }
    // Adds up one column of the employee's posted time cards. The column name can't be bound as a
    // parameter and is put into the text, so pass only fixed names here; the employee is bound.
    // Without any card the result is compared as zero.
    static Money Sum(const char* employee, const char* figure) {
        return CompanyDatabase()
            .QueryValue(
                QStringLiteral(R"(SELECT sum("%1") FROM "PR Time card header" WHERE Employee = ? AND Posted)")
                    .arg(QLatin1String(figure)),
                {EmployeeKey(QString::fromLatin1(employee))})
            .ToMoney();
    }

    ReportTray Paper;
    QString PassedOver, LeftOut; // the notes of the last payroll
};

} // namespace

// Runs the whole season from September to the end of November, with lost checks, checks by hand
// and forgotten hours in between, and compares the sums at the end.
TEST_F(PayrollSeason, EverybodyGetsEachPeriodOnce) {
    // The pay of the earlier quarters, recorded without the ledger. It must not move the first
    // period from 9/10, and the 26,000 for each employee must not turn up in the totals below.
    for (const char* code : {"11", "12", "13", "21", "22"}) // as the help says
        for (const QDate& payday : {QDate(2010, 3, 31), QDate(2010, 6, 30)})
            Write(code, payday, 13000_usd, 300_usd, true, false);
    EXPECT_EQ(PayCrew({2010, 9, 17}), "09/10/2010");

    // Forgotten hours three days later
    TypeTimeCard("11", {{"", 4}});
    // Only the 4 hours are to be paid. Answering No keeps the foreman from a second salary and 11
    // from a second deduction and flat pay for the same week.
    EXPECT_EQ(Pay({2010, 9, 20}, QStringLiteral("11-19"), {},
                  {{"been paid their salary:\n\nAnn Miller 13\n\n"},
                   {"had their flat deductions, pays and contributions:\n\nAnn Miller 11\n\n"}}),
              "09/10/2010");
    EXPECT_EQ(PayCrew({2010, 9, 24}), "09/17/2010");
    EXPECT_EQ(Pay({2010, 9, 30}, QStringLiteral("21-29"), {{2010, 9, 16}, {2010, 9, 30}}), "09/30/2010");
    EXPECT_EQ(PayCrew({2010, 10, 1}, {{2010, 9, 18}, {2010, 9, 24}}), "09/24/2010");

    // The foreman's check is lost and written anew, and his next salary is written ahead.
    EXPECT_TRUE(Void("13", {2010, 10, 4}));
    // The voided check frees his week again, so the proposal goes back to 9/24. The second check,
    // of 10/12, is ahead of the crew: their payroll of 10/15 finds 10/08 paid for him and asks.
    EXPECT_EQ(Write("13", {2010, 10, 4}, 1000_usd, 42.5_usd), "09/24/2010");
    EXPECT_EQ(PayCrew({2010, 10, 8}), "10/01/2010");
    EXPECT_EQ(Write("13", {2010, 10, 12}, 1000_usd, 42.5_usd), "10/08/2010");
    const Question ahead{"been paid their salary:\n\nAnn Miller 13: check "};
    EXPECT_EQ(PayCrew({2010, 10, 15}, {}, {ahead}), "10/08/2010");

    // An advance and a bonus that is as high as a salary
    Write("21", {2010, 10, 14}, 300_usd);
    Write("22", {2010, 10, 14}, 2500_usd, {}, false);
    EXPECT_EQ(Pay({2010, 10, 15}, QStringLiteral("21-29"), {{2010, 10, 1}, {2010, 10, 15}}), "10/15/2010");
    EXPECT_EQ(PayCrew({2010, 10, 22}, {{2010, 10, 9}, {2010, 10, 15}}), "10/15/2010");
    EXPECT_EQ(PayCrew({2010, 10, 29}), "10/22/2010");
    EXPECT_TRUE(Void("21", {2010, 10, 29})); // the last period is that of the crew
    EXPECT_EQ(Write("21", {2010, 10, 29}, 2000_usd, 42.5_usd), "10/15/2010");
    EXPECT_EQ(Pay({2010, 10, 29}, QStringLiteral("21-29"), {{2010, 10, 16}, {2010, 10, 31}}), "10/31/2010");

    // Two weeks of vacation, paid before
    EXPECT_EQ(Write("13", {2010, 11, 1}, 2000_usd, 85_usd, true, true, 7), "11/05/2010");
    EXPECT_EQ(PayCrew({2010, 11, 5}, {{2010, 10, 23}, {2010, 10, 29}}, {ahead}), "10/29/2010");
    EXPECT_EQ(PayCrew({2010, 11, 12}, {}, {ahead}), "11/05/2010");
    EXPECT_EQ(PayCrew({2010, 11, 19}), "11/12/2010");
    EXPECT_EQ(PayCrew({2010, 11, 24}), "11/19/2010"); // before a holiday
    TypeTimeCard("11", {{"", 4}});                    // forgotten two weeks ago
    Pay({2010, 11, 29}, QStringLiteral("11"), {{2010, 11, 6}, {2010, 11, 12}},
        {{"contributions:\n\nAnn Miller 11\n\n"}});
    EXPECT_EQ(PayCrew({2010, 12, 3}), "11/26/2010");

    // 12 weeks, 3 halves of a month
    const struct {
        const char* Employee;
        Money Pay, Health, Tools;
    } totals[] = {
        {"11", 9600_usd + 160_usd, 510_usd, 180_usd},  {"12", 12000_usd, 510_usd, 180_usd},
        {"13", 12000_usd, 510_usd, 120_usd}, // the checks by hand have none
        {"21", 6000_usd + 300_usd, 127.5_usd, 30_usd}, {"22", 7500_usd + 2500_usd, 127.5_usd, 45_usd},
    };
    for (const auto& [employee, pay, health, tools] : totals) {
        EXPECT_EQ(Sum(employee, "Regular pay"), pay) << employee;
        EXPECT_EQ(Sum(employee, "Taxable other deductions"), health) << employee;
        EXPECT_EQ(Sum(employee, "Taxable other pay"), tools) << employee;
    }
}

// The office has been paid up to 9/15 in the meantime. The proposal for the foreman must still be
// the crew's week, first the voided one and then the one after it, and not a period that follows
// the office's.
TEST_F(PayrollSeason, WhoIsPaidByHandOnlyFollowsThoseWhoArePaidAsOften) {
    PayCrew({2010, 9, 17});
    Pay({2010, 9, 17}, QStringLiteral("21-29"), {{2010, 9, 1}, {2010, 9, 15}});
    EXPECT_TRUE(Void("13", {2010, 9, 18}));
    EXPECT_EQ(Write("13", {2010, 9, 18}, 1000_usd), "09/10/2010");
    EXPECT_EQ(Write("13", {2010, 9, 21}, 1000_usd), "09/17/2010");
}

// As a clerk does who leaves all as it is proposed
TEST_F(PayrollSeason, APeriodBelongsToThePeopleItPays) {
    Pay({2010, 9, 15}, QStringLiteral("21-29"), {{2010, 9, 1}, {2010, 9, 15}});
    PayCrew({2010, 9, 17}, {{2010, 9, 4}, {2010, 9, 10}});
    // With everybody selected, the crew's week is proposed on this payday. The office is named in
    // the note instead of getting a half month's salary for a week.
    EXPECT_EQ(PayAll({2010, 9, 24}), "09/17/2010");
    EXPECT_TRUE(LeftOut.startsWith(
        u"Left out, since this isn't their pay period: Ann Miller 21, Ann Miller 22.  To pay them"));

    // The foreman gets the next week before his vacation.
    Pay({2010, 9, 24}, QStringLiteral("13"), {{2010, 9, 18}, {2010, 9, 24}});
    {
        // Looks at the proposals alone; the window is closed without a calculation. On 9/30 the
        // office's half month from 9/16 comes first, and a click on the salaried box changes it to
        // the crew's week from 9/18.
        TypeTimeCard("11", {{"", 40}});
        frmPRCalculate& window = OpenWindow<frmPRCalculate>();
        TypeIn(window, "ddDate0", "9/30/2010"); // the office's payday
        Press(Qt::Key_Tab);
        EXPECT_EQ(Shown(window, "ddDate1"), "09/16/2010");
        Click(window, "chkSalaried");
        EXPECT_EQ(Shown(window, "ddDate1"), "09/18/2010");
        // Once an end has been typed, another click on the box must not put the proposal back: the
        // start stays at 9/18 instead of returning to 9/16.
        TypeIn(window, "ddDate2", "9/23/2010");
        Click(window, "chkSalaried");
        EXPECT_EQ(Shown(window, "ddDate1"), "09/18/2010");
        window.close();
        Settle();
    }
    // The range includes the foreman, but the half month isn't his period. His sum at the end
    // shows that he got nothing from this payroll.
    EXPECT_EQ(Pay({2010, 9, 30}, QStringLiteral("13-29")), "09/30/2010");
    EXPECT_EQ(PayAll({2010, 10, 1}, {{"been paid their salary:\n\nAnn Miller 13\n\n"}}), "09/24/2010");

    // The week of the voided check is proposed to 12 again, although the others are done with it,
    // and the next payroll for everybody goes on with 10/01 as if nothing had happened.
    EXPECT_TRUE(Void("12", {2010, 10, 4}));
    TypeTimeCard("12", {{"", 40}});
    EXPECT_EQ(Pay({2010, 10, 5}, QStringLiteral("12")), "09/24/2010");
    EXPECT_EQ(PayAll({2010, 10, 8}), "10/01/2010");

    // A colleague is paid ahead, and the foreman's check is written anew.
    TypeTimeCard("11", {{"", 40}});
    Pay({2010, 10, 8}, QStringLiteral("11"), {{2010, 10, 2}, {2010, 10, 8}});
    EXPECT_TRUE(Void("13", {2010, 10, 11}));
    EXPECT_EQ(Write("13", {2010, 10, 11}, 1000_usd, 42.5_usd), "10/01/2010");
    EXPECT_EQ(PayAll({2010, 10, 15}, {{"contributions:\n\nAnn Miller 11\n\n"}}), "10/08/2010");
    // Five weeks each for 12 and 13, to 10/08, whether by payroll, ahead or by hand, and two
    // halves of a month for 21.
    EXPECT_EQ(Sum("12", "Regular pay"), 5000_usd);
    EXPECT_EQ(Sum("13", "Regular pay"), 5000_usd);
    EXPECT_EQ(Sum("21", "Regular pay"), 4000_usd);
}

// Follows a second foreman whose employment date lies one day after the period, then one whose
// dates change between the calculation and the printing.
TEST_F(PayrollSeason, WhoHasASalaryIsNotPaidForAPeriodBeforeHeCame) {
    PayCrew({2010, 10, 15}, {{2010, 10, 4}, {2010, 10, 10}});
    AddEmployee("14", "S", 1000_usd);
    clsPREmployee foreman;
    ASSERT_TRUE(foreman.Read("=", "14"));
    foreman.EmploymentDate = QDate(2010, 10, 18);
    ASSERT_TRUE(foreman.Save());
    EXPECT_EQ(PayAll({2010, 10, 22}), "10/17/2010");
    // He starts on 10/18 and the week ends on 10/17. The note gives his date as the reason, so
    // that a clerk can see a mistyped one, while the office is listed without a date.
    EXPECT_TRUE(
        LeftOut.contains(u": Ann Miller 14 (employment date 10/18/2010), Ann Miller 21, Ann Miller 22."));
    EXPECT_EQ(Sum("14", "Regular pay"), 0_usd);
    EXPECT_EQ(Sum("13", "Regular pay"), 2000_usd);
    {
        frmPRCalculate& window = OpenWindow<frmPRCalculate>();
        TypeIn(window, "ddDate1", "10/11/2010");
        TypeIn(window, "ddDate2", "10/17/2010");
        Press(Qt::Key_Tab);
        EXPECT_EQ(Shown(window, "txtPaid"), u"The payroll of 10/22/2010 has already paid this period.");
        window.close();
        Settle();
    }

    // Whoever has left before the period, as is entered after the calculation, gets none.
    clsPRHistory run;
    // Calculates without the window, so the run stays unprinted and the employee's dates can be
    // changed under it.
    run.Begin();
    run.PostDate = QDate(2010, 10, 29);
    run.PayrollPeriodStartDate = QDate(2010, 10, 18);
    run.PayrollPeriodEndDate = QDate(2010, 10, 24);
    run.EmployeeParse = "13-14";
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
    EXPECT_EQ(ChangedChecks(run), QStringList());
    // With these dates he had left before 10/18, so his check of $799.58 should now be zero.
    // ChangedChecks compares the stored run with the present data, which is why it was empty just
    // before.
    foreman.TerminationDate = QDate(2010, 10, 15);
    foreman.EmploymentDate = QDate(2010, 10, 1);
    ASSERT_TRUE(foreman.Save());
    EXPECT_EQ(ChangedChecks(run), QStringList{"Ann Miller 14: $799.58 instead of $0.00"});
    User.Expect("Take it back?", AnswerYes);
    ASSERT_TRUE(HandwrittenCheck::TakeBackPayroll());
    // Puts his dates back and removes the history rows that have no starting check, so that the
    // payroll below starts from runs that were really printed.
    foreman.TerminationDate = QDate();
    foreman.EmploymentDate = QDate(2010, 10, 18);
    ASSERT_TRUE(foreman.Save());
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "PR History" WHERE "Starting check" = 0)"));

    // The date is mistyped.
    EXPECT_EQ(Pay({2010, 10, 22}, QStringLiteral("14"), {{2010, 10, 11}, {2010, 10, 17}}), "10/17/2010");
    EXPECT_EQ(LeftOut, QString());
    EXPECT_EQ(Sum("14", "Regular pay"), 1000_usd);
}

// Both 12 and 13 left on 10/08. The salary stops with that date, but hours on a time card are
// still paid: 12 gets the second week (2 x 1,000) and the foreman only the first.
TEST_F(PayrollSeason, WhoHasASalaryIsNotPaidAfterHeHasLeft) {
    PayCrew({2010, 10, 15}, {{2010, 10, 2}, {2010, 10, 8}});
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Employees" SET "Termination date" = ? WHERE Employee IN (?, ?))"),
        {QDate(2010, 10, 8), EmployeeKey(QStringLiteral("12")), EmployeeKey(QStringLiteral("13"))});
    EXPECT_EQ(PayAll({2010, 10, 22}), "10/15/2010");
    // The colon right before the foreman's name shows that 12, who would be listed ahead of him,
    // isn't among those left out.
    EXPECT_TRUE(LeftOut.contains(u": Ann Miller 13 (termination date 10/08/2010), Ann Miller 21, Ann"));
    EXPECT_EQ(Sum("12", "Regular pay"), 2000_usd);
    EXPECT_EQ(Sum("13", "Regular pay"), 1000_usd);
}

// The first week of new books has three days, and a later one is typed a day too long.
TEST_F(PayrollSeason, APeriodThatFitsNobodyIsTheCrewsAndIsPaidOnce) {
    // Three days match neither a week nor a half month. They are treated as the crew's, the
    // foreman gets his full salary for them, and the office is left out.
    SetPayrollPeriod({2010, 9, 10}, {2010, 9, 8}, {2010, 9, 10});
    EXPECT_EQ(PayAll({2010, 9, 17}), "09/10/2010");
    EXPECT_TRUE(LeftOut.contains(u": Ann Miller 21, Ann Miller 22."));
    Pay({2010, 9, 17}, QStringLiteral("21-29"), {{2010, 9, 1}, {2010, 9, 15}});
    EXPECT_EQ(PayAll({2010, 9, 24}), "09/17/2010");
    TypeTimeCard("12", {{"", 40}});
    // These are eight days. The following week must still end on 10/01 and not a day late, and no
    // period may count as passed over.
    Pay({2010, 10, 1}, {}, {{2010, 9, 18}, {2010, 9, 25}});
    EXPECT_EQ(PayAll({2010, 10, 8}), "10/01/2010");
    EXPECT_EQ(PassedOver, QString());
    TypeTimeCard("11", {{"", 40}}); // forgotten a week ago, and the true dates are entered
    // The true week lies within the one that was a day too long, so the foreman counts as paid for
    // it although the dates differ. In the end 11 has four weeks (4 x 800), the foreman four
    // salaries and 21 one half month.
    Pay({2010, 10, 8}, {}, {{2010, 9, 18}, {2010, 9, 24}},
        {{"been paid their salary:\n\nAnn Miller 13\n\n"}});
    EXPECT_EQ(Sum("11", "Regular pay"), 3200_usd);
    EXPECT_EQ(Sum("13", "Regular pay"), 4000_usd);
    EXPECT_EQ(Sum("21", "Regular pay"), 2000_usd);
}

// A month that ends on 10/31 has been paid after the crew's week to 10/22. The weeks must go on
// from 10/22 and not from the later end of the month.
TEST_F(PayrollSeason, AMonthlyOfficeLeavesTheCrewItsWeeks) {
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Employees" SET "Pay periods" = 12 WHERE "Pay periods" = 24)"));
    PayCrew({2010, 10, 29}, {{2010, 10, 16}, {2010, 10, 22}});
    Pay({2010, 10, 29}, QStringLiteral("21-29"), {{2010, 10, 1}, {2010, 10, 31}});
    EXPECT_EQ(PayAll({2010, 11, 5}), "10/29/2010");
    EXPECT_EQ(PayAll({2010, 11, 12}), "11/05/2010");
    EXPECT_EQ(PayAll({2010, 11, 19}), "11/12/2010");
    EXPECT_EQ(PayAll({2010, 11, 26}), "11/19/2010");
    // The crew has already been paid on this payday, so with nothing typed the office's November
    // is proposed. That makes two months for 21 (2 x 2,000) and five weeks for the crew (5 x 42.50
    // = 212.50).
    EXPECT_EQ(Pay({2010, 11, 26}, {}, {}), "11/30/2010");
    EXPECT_EQ(Sum("12", "Taxable other deductions"), 212.5_usd);
    EXPECT_EQ(Sum("13", "Regular pay"), 5000_usd);
    EXPECT_EQ(Sum("21", "Regular pay"), 4000_usd);
}

// Periods that aren't seven days or calendar months keep their shape: Monday to Friday is followed
// by the next Friday, and a month to the 25th by the next 25th.
TEST_F(PayrollSeason, WorkingDaysMonthsAndANewYear) {
    PayCrew({2010, 10, 22}, {{2010, 10, 11}, {2010, 10, 15}});
    EXPECT_EQ(PayCrew({2010, 10, 29}), "10/22/2010");
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Employees" SET "Pay periods" = 12 WHERE "Pay periods" = 24)"));
    Pay({2010, 9, 30}, QStringLiteral("21-29"), {{2010, 8, 26}, {2010, 9, 25}});
    EXPECT_EQ(Pay({2010, 10, 29}, QStringLiteral("21-29")), "10/25/2010");

    PayCrew({2010, 12, 24}, {{2010, 12, 13}, {2010, 12, 19}});
    // This payday is two weeks after the last one, so the proposed end also moves by two weeks,
    // from 12/19 to 1/02. The week in between is skipped, and the note has to say so.
    EXPECT_EQ(PayCrew({2011, 1, 7}), "01/02/2011");
    EXPECT_TRUE(PassedOver.startsWith(u"These employees have not been paid for 12/20/2010 to 12/26/2010."));
    EXPECT_EQ(PayCrew({2011, 1, 14}), "01/09/2011");
}

// A bonus is chosen for one payroll, but the crew and the office are paid on different days and
// some by hand. Each employee must get it with his next check and not a second time, however the
// runs are ordered.
TEST_F(PayrollSeason, ABonusReachesEachEmployeeOnce) {
    clsPRDeduction gift;
    gift.AddNew();
    gift.Deduction = "GIFT";
    gift.Func = "MP";
    gift.DebitAccount = PayrollAccount;
    // Chooses the bonus anew. A payroll changes the stored frequency from OT to SA, so each new
    // round has to set OT again.
    const auto choose = [&gift](const char* method, double amount, const char* frequency = "OT") {
        gift.Method = method;
        gift.Amount = amount;
        gift.Frequency = frequency;
        EXPECT_TRUE(gift.Save());
    };
    // The bonus each employee has got so far, in the order of their codes. Who has none is missing
    // from the list and isn't shown as 0, so "50 200 250" stands for 12, 21 and 22.
    const auto given = [] {
        QStringList amounts;
        for (const Values& row : CompanyDatabase().Query(
                 QStringLiteral(
                     R"(SELECT sum("Amount 1") )"
                     R"(FROM "PR Deduction detail" WHERE Deduction = ? GROUP BY Employee ORDER BY Employee)"),
                 {DeductionKey(QStringLiteral("GIFT"))}))
            amounts << QString::number(row[0].ToMoney().ToDouble());
        return amounts.join(u' ');
    };
    PayCrew({2010, 11, 26}, {{2010, 11, 13}, {2010, 11, 19}});
    Pay({2010, 11, 15}, QStringLiteral("21-29"), {{2010, 11, 1}, {2010, 11, 15}});
    for (const char* code : {"11", "12", "13", "21", "22"})
        clsPRDeduction().AssignDeduction(QString::fromLatin1(code), {"GIFT"});

    // Ten percent: one of the crew has it by hand, and the office is paid before the others.
    choose("P", 10);
    // 12 gets 50 by hand, ten percent of 500. The crew's payroll must then add 80 for 11 and 100
    // for the foreman but nothing for 12, and the two payrolls after it must leave the amounts as
    // they are.
    Write("12", {2010, 11, 29}, 500_usd, {}, false, true, 0, 50_usd);
    Pay({2010, 11, 30}, QStringLiteral("21-29"));
    EXPECT_EQ(given(), "50 200 250");
    PayCrew({2010, 12, 3});
    EXPECT_EQ(given(), "80 50 100 200 250");
    PayCrew({2010, 12, 10});
    Pay({2010, 12, 15}, QStringLiteral("21-29"));
    EXPECT_EQ(given(), "80 50 100 200 250");

    // A flat one: the foreman has it with his salary, and no payroll follows for that week.
    ASSERT_TRUE(gift.Read("=", "GIFT"));
    EXPECT_EQ(gift.Frequency(), "SA");
    choose("F", 100);
    // His check is for the week to 12/10, and the next payroll is for the one to 12/17. It must
    // see the 100 he got with the earlier week, so he stands at 200 and not at 300.
    EXPECT_EQ(Write("13", {2010, 12, 16}, 1000_usd, {}, true, true, 0, 100_usd), "12/10/2010");
    PayCrew({2010, 12, 24}, {{2010, 12, 11}, {2010, 12, 17}});
    EXPECT_EQ(given(), "180 150 200 200 250");
    PayCrew({2010, 12, 31});
    Pay({2010, 12, 31}, QStringLiteral("21-29"));
    EXPECT_EQ(given(), "180 150 200 300 350");
    ASSERT_TRUE(gift.Read("=", "GIFT"));
    EXPECT_EQ(gift.Frequency(), "SA");

    // One gets it with a lost check of the week before.
    choose("F", 100);
    EXPECT_TRUE(Void("12", {2011, 1, 3}));
    TypeTimeCard("12", {{"", 40}});
    // The new check is for an older week than the crew's next payroll, yet it already carries the
    // bonus. The payroll of 1/07 therefore adds 100 for 11 and the foreman only.
    EXPECT_EQ(Pay({2011, 1, 3}, QStringLiteral("12")), "12/24/2010");
    PayCrew({2011, 1, 7});
    EXPECT_EQ(given(), "280 250 300 300 350");

    // Another one loses the check with it, and it is chosen again for him.
    choose("F", 100, "SA");
    User.Expect("will be left out:\n\nGIFT of Ann Miller 11: $100.00");
    EXPECT_TRUE(Void("11", {2011, 1, 10}));
    choose("F", 100);
    TypeTimeCard("11", {{"", 40}});
    EXPECT_EQ(Pay({2011, 1, 10}, QStringLiteral("11")), "12/31/2010");
    PayCrew({2011, 1, 14});
    EXPECT_EQ(given(), "280 250 300 300 350");

    // The foreman has got a later week before one is chosen, and a card is forgotten.
    Pay({2011, 1, 14}, QStringLiteral("13"), {{2011, 1, 15}, {2011, 1, 21}});
    choose("F", 100);
    for (const char* code : {"11", "12"}) {
        TypeTimeCard(code, {{"", 40}});
        EXPECT_EQ(Pay({2011, 1, 21}, QString::fromLatin1(code)), "01/14/2011");
    }
    EXPECT_EQ(given(), "380 350 300 300 350");
}
