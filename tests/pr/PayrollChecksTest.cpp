#include "pr/PayrollChecks.h"
#include "Reports.h"
#include "ap/clsAPCheck.h"
#include "gl/clsGLPosting.h"
#include "jc/JobUse.h"
#include "pr/HandwrittenCheck.h"
#include "pr/PayrollBooks.h"
#include "pr/PrintPayrollCheck.h"
#include "pr/TaxableWages.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRStateTax.h"
#include <QTemporaryDir>
#include <random>

namespace {

// Prints so many sheets, then it jams.
class Printer : public ReportTray {
public:
    bool Print(const std::shared_ptr<const ReportPages>& report, bool ask) override {
        return Sheets-- > 0 && ReportTray::Print(report, ask);
    }
    bool HasPrinter() const override { return Sheets >= 0; }
    int Sheets = 1000;
};

class PayrollChecksTest : public PayrollBooks {
protected:
    PayrollChecksTest() {
        ControlInfo().NextCheckNumber = 1001;
        ControlInfo().Save();
        AddEmployee("2", "S", 1000_usd);
        AddEmployee("3", "S", 800_usd);
        Work("1", {{"200", 40}});
    }
    bool Calculate() { return clsPRCalculation().CalculatePayroll(Run); }
    QList<int> Numbers() const {
        QList<int> numbers;
        for (const PayrollCheck& check : ChecksOfPayroll(Run)) numbers << check.Number;
        return numbers;
    }
    void Reopen() { // after a crash
        EXPECT_TRUE(Run.ReadUnprocessed());
        Next = NextPayrollCheck(Run);
    }

    Printer Paper;
    int Next = 1001;
};

} // namespace

TEST_F(PayrollChecksTest, AJammedPrinterPaysEverybodyOnce) {
    ASSERT_TRUE(Calculate());
    Paper.Sheets = -1;
    User.Expect("Failed to print check 1001.\n\nThis computer has no printer.");
    PrintPayrollChecks(Run, Next);
    Paper.Sheets = 1;
    User.Expect("Failed to print check 1002.");
    PrintPayrollChecks(Run, Next);
    EXPECT_EQ(Numbers(), (QList<int>{1001, 0, 0}));
    User.Expect("has not received a check.");
    EXPECT_FALSE(ConfirmPayrollChecks(Run, Next));
    Reopen();
    EXPECT_EQ(Next, 1002);
    User.Expect("printed but not confirmed");
    EXPECT_FALSE(Calculate());

    clsAPCheck payables; // has taken a number meanwhile
    payables.AddNew();
    payables.Check = 1003;
    payables.Vendor = "ACE";
    payables.Save();
    Paper.Sheets = 1000;
    User.Expect("Check 1003 has already been issued.\nAnn Miller 3 has not received a check.");
    PrintPayrollChecks(Run, Next);
    Reopen();
    EXPECT_EQ(Next, 1004);
    PrintPayrollChecks(Run, Next);
    EXPECT_EQ(Numbers(), (QList<int>{1001, 1002, 1004}));
    TakeBackPayrollChecks(Run, 1002); // smudged
    PrintPayrollChecks(Run, Next);
    EXPECT_EQ(Numbers(), (QList<int>{1001, 1005, 1006}));
    ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    EXPECT_EQ(Posted(Cash), -(799.58_usd + 799.58_usd + 661.52_usd));
    EXPECT_EQ(Run.StartingCheck(), 1001);
    EXPECT_EQ(Run.EndingCheck(), 1006);
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1007);
    User.Expect("already confirmed or cancelled");
    EXPECT_FALSE(ConfirmPayrollChecks(Run, Next));
}

TEST_F(PayrollChecksTest, HoursThatWereTypedAfterThePrintingReplaceOthersOnlyWhenWanted) {
    ASSERT_TRUE(Calculate());
    PrintPayrollChecks(Run, Next);
    for (const char* employee : {"1", "2"}) Work(employee, {{"200", 8}});
    CancelPayrollChecks(Run);
    const auto pay = [this] { return ChecksOfPayroll(Run).first().NetPay; };
    for (const int answer : {AnswerNo, AnswerYes}) {
        EXPECT_EQ(pay(), 799.58_usd);
        User.Expect("Ann Miller 1: 8.00 hours in place of 40.00\nAnn Miller 2: 8.00 hours in place of 0.00\n",
                    answer);
        EXPECT_EQ(Calculate(), answer == AnswerYes);
    }
    EXPECT_LT(pay(), 200_usd);
    EXPECT_TRUE(Calculate());
}

namespace {

// Another user is at work while the first check is on its way to the printer.
class Colleague : public Consenting {
public:
    explicit Colleague(std::function<void()> work) : work(std::move(work)) {}

private:
    void ProgressReached(const QString&) override {
        if (const auto once = std::exchange(work, {})) once();
    }
    std::function<void()> work;
};

} // namespace

TEST_F(PayrollChecksTest, ChecksPayWhatWasCalculatedLast) {
    ASSERT_TRUE(Calculate());
    Colleague other([this] {
        SetUserInterface(&User);
        clsPRHistory run;
        ASSERT_TRUE(run.ReadUnprocessed());
        run.PostDate = QDate(2010, 9, 22);
        Work("1", {{"200", 8}});
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
    });
    SetUserInterface(&other);
    PrintPayrollChecks(Run, Next);
    SetUserInterface(&User);
    ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", Run.Process()));
    EXPECT_EQ(card.CheckDate(), QDate(2010, 9, 22));
    EXPECT_EQ(Posted(Wages), 200_usd);
    EXPECT_TRUE(Paper.Printed.value(0).contains(QStringLiteral("09/22/2010")));

    User.Expect("already confirmed or cancelled"); // in a window that was left open
    TakeBackPayrollChecks(Run, 0);
    EXPECT_EQ(Numbers(), (QList<int>{1001, 1002, 1003}));
}

TEST_F(PayrollChecksTest, AVoidedCheckCountsForNothing) {
    Run.SaveInControlInformation();
    Assign("1", "DUES", "MD", 30, Taxes::All);
    clsPRDeduction item;
    ASSERT_TRUE(item.Read("=", "DUES"));
    item.Cutoff = 50_usd;
    item.Reset = "A";
    item.Save();
    const auto pay = [this] {
        Run.ReadUnprocessed();
        Work("1", {{"200", 24}, {"", 16}});
        ASSERT_TRUE(Calculate());
        Next = NextPayrollCheck(Run);
        PrintPayrollChecks(Run, Next);
        ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    };
    pay();
    pay();
    clsPRTimeCardHeader second, again;
    ASSERT_TRUE(second.Read("=", "1", Run.Process()));
    EXPECT_EQ(second.NontaxableOtherDeductions[ThisCard]() + second.TaxableOtherDeductions[ThisCard](),
              20_usd);
    QList<clsPRDistribution::VoidedCost> costs;
    ASSERT_TRUE(VoidPayrollChecks(ChecksToVoid(), QDate(2010, 9, 30), &costs));
    {
        const QTemporaryDir archives;
        Session().DataPath = archives.path();
        ReportTray paper; // the job keeps the cost of the first check; the report shows that of the second
        clsPRDistribution::PrintVoided(Run, costs);
        EXPECT_TRUE(paper.Printed.value(0).contains(u"600.00")) << qPrintable(paper.Printed.value(0));
        EXPECT_FALSE(paper.Printed.value(0).contains(u"1,200.00"));
    }
    pay();
    ASSERT_TRUE(again.Read("=", "1", Run.Process()));
    for (const Period period : {ThisCard, QuarterToDate, YearToDate}) {
        for (int i = 0; i < second.SummedAmounts().size(); ++i)
            EXPECT_EQ((*again.SummedAmounts()[i])[period](), (*second.SummedAmounts()[i])[period]())
                << (*again.SummedAmounts()[i])[period].Name();
        EXPECT_EQ(again.RegularHours[period](), second.RegularHours[period]());
    }
}

TEST_F(PayrollChecksTest, WagesToldAnewAreNotTaxedAnew) {
    Run.SaveInControlInformation();
    clsPRStateTax state;
    state.AddNew();
    state.State = "TX";
    state.SUTAccount = PayrollAccount;
    state.SUTEmployerRate = 2.7;
    state.SUTEmployerCutoff = 9000_usd;
    ASSERT_TRUE(state.Save());
    Assign("2", "HEALTH", "MD", 100, Taxes::All);
    Assign("3", "CAFE", "MD", 100, 0);
    for (int week = 0; week < 14; ++week) {
        Run.ReadUnprocessed();
        ASSERT_TRUE(Calculate());
        if (week == 7) // both were set up wrongly
            for (const auto& [code, taxable] : {std::pair("HEALTH", 0), {"CAFE", int(Taxes::All)}}) {
                clsPRDeduction item;
                ASSERT_TRUE(item.Read("=", code));
                item.Taxable = taxable;
                item.CorrectWages(QDate(2010, 1, 1));
                ASSERT_TRUE(item.Save());
            }
        PrintPayrollChecks(Run, Next);
        ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    }
    for (const auto& [employee, told] : {std::pair("2", 900_usd), {"3", 800_usd}}) {
        for (const PaidCheck& check : PaidChecks({2010, 1, 1}, {2010, 12, 31}, QString::fromLatin1(employee)))
            EXPECT_EQ(check.Wages.Of(Taxes::SUTA), told) << check.Number; // that of the waiting payroll too
        clsPRTimeCardHeader last;
        ASSERT_TRUE(last.Read("=", employee, Run.Process()));
        EXPECT_EQ(last.EmployersSUTA[YearToDate](), 243_usd) << employee;
    }
}

TEST_F(PayrollChecksTest, ACancelledPayrollWaitsAndACheckByHandGoes) {
    ASSERT_TRUE(Calculate());
    PrintPayrollChecks(Run, Next);
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Time card header" SET Cleared = 1)"));
    CancelPayrollChecks(Run);
    EXPECT_EQ(Numbers(), (QList<int>{0, 0, 0}));
    clsPRTimeCardHeader card; // the next check is outstanding again
    EXPECT_TRUE(card.MoveFirst() && !card.Cleared());
    EXPECT_EQ(NextPayrollCheck(Run), 1001);
    ASSERT_TRUE(Calculate());
    Run.EndingCheck = 77; // as if it had been written by hand
    Run.Save();
    CancelPayrollChecks(Run);
    EXPECT_FALSE(Run.ReadUnprocessed());
    EXPECT_EQ(clsPRTimeCardHeader().RecordCount(), 0);
}

TEST_F(PayrollChecksTest, AJobIsInUseUntilItsHoursArePosted) {
    const auto isWaiting = [] {
        return JobUse(QStringLiteral("200")).endsWith(u"\nWaiting entries: time card of 1");
    };
    EXPECT_TRUE(isWaiting());
    ASSERT_TRUE(Calculate());
    EXPECT_TRUE(isWaiting());
    PrintPayrollChecks(Run, Next);
    EXPECT_TRUE(isWaiting());
    ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    EXPECT_EQ(JobUse(QStringLiteral("200")), u"");
}

TEST_F(PayrollChecksTest, AnotherBanksNumbersLeaveTheNextOne) {
    Run.SaveInControlInformation();
    for (const int next : {1001, 5001}) { // the company's, and payroll's own one
        ControlInfo().Update([&](clsControlInfo& company) {
            company.SeparatePRCheckNumbers = next == 5001;
            company.PayrollCheckNumber = 5001;
        });
        for (const auto& [account, first, moves] :
             {std::tuple{Bonus, next - 700, false}, {Bonus, next, true}, {Cash, next + 700, true}}) {
            const int before = ControlInfo().NextPayrollCheck()();
            Run.Begin();
            Run.PayrollCashAccount = account;
            ASSERT_TRUE(Calculate());
            Next = first;
            PrintPayrollChecks(Run, Next);
            ASSERT_GT(Next, first);
            ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
            EXPECT_EQ(ControlInfo().NextPayrollCheck()(), moves ? Next : before) << first;
        }
    }
}

TEST_F(PayrollChecksTest, AVoidedCheckLeavesItsNumber) {
    ASSERT_TRUE(Calculate());
    PrintPayrollChecks(Run, Next);
    EXPECT_TRUE(ChecksToVoid().isEmpty());
    ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    Run.ReadUnprocessed();
    Run.PostDate = QDate(2010, 9, 22);
    Work("1", {{"200", 8}});
    ASSERT_TRUE(Calculate());
    Work("3", {{"200", 4}}); // still waits, and stays
    QList<PayrollCheck> checks = ChecksToVoid();
    ASSERT_EQ(checks.size(), 3);
    EXPECT_EQ(checks[0].Number, 1001);
    EXPECT_EQ(checks[0].NetPay, 799.58_usd);
    User.Expect("Void the check and the time card?", AnswerNo);
    EXPECT_FALSE(VoidPayrollChecks(checks.mid(0, 1), QDate(2010, 9, 30)));
    User.Expect("You have entered a time card for Ann Miller 1 since writing check 1001.", AnswerYes);
    User.Expect("You have entered a time card for Ann Miller 2 since writing check 1002.", AnswerNo);
    ASSERT_TRUE(VoidPayrollChecks(checks, QDate(2010, 9, 30)));
    EXPECT_EQ(Posted(Cash), -799.58_usd);
    EXPECT_EQ(Actual(), 0_usd);
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", 2));
    EXPECT_EQ(card.Check(), 1001);
    EXPECT_EQ(card.CheckDate(), QDate(2010, 9, 15));
    EXPECT_TRUE(card.Detail().empty());
    EXPECT_FALSE(card.Read("=", "1", 3));
    EXPECT_TRUE(CheckNumberUsed(1001));
    User.Expect("Check 1001 has changed, so nothing was voided.");
    EXPECT_FALSE(VoidPayrollChecks(checks, QDate(2010, 9, 30)));

    checks = ChecksToVoid();
    ASSERT_EQ(checks.size(), 1);
    ASSERT_TRUE(card.Read("=", "2", 2));
    card.Cleared = true;
    card.Save();
    User.Expect("The bank has cleared it.");
    EXPECT_FALSE(VoidPayrollChecks(checks, QDate(2010, 9, 30)));
}

TEST_F(PayrollChecksTest, AnItemForThisPeriodReachesEachEmployeeOnce) {
    Assign("1", "GIFT", "MP", 100, 0, "OT");
    for (const char* code : {"2", "3"}) clsPRDeduction().AssignDeduction(QString::fromLatin1(code), {"GIFT"});
    const auto run = [this](int lastDay, bool hourly, bool salaried) {
        Run.ReadUnprocessed();
        SetAccounts();
        Run.PayrollPeriodEndDate = QDate(2010, 9, lastDay);
        Run.PostDate = QDate(2010, 9, lastDay);
        Run.IncludeHourly = hourly;
        Run.IncludeSalaried = salaried;
        Run.EmployeeParse = salaried && !hourly ? "1-2" : "";
        Work("1", {{"200", 40}});
        ASSERT_TRUE(Calculate());
        ASSERT_TRUE(Calculate());
        PrintPayrollChecks(Run, Next);
        ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    };
    Money given;
    for (const auto& [lastDay, hourly, salaried, gifts] : {std::tuple(10, true, false, true),
                                                           {10, false, true, true},
                                                           {10, true, true, true},
                                                           {17, true, true, false}}) {
        run(lastDay, hourly, salaried);
        if (gifts) given += 100_usd;
        EXPECT_EQ(Posted(Bonus), given) << lastDay << hourly << salaried;
    }

    // One that somebody has not got in his period is over with it.
    clsPRDeduction item;
    ASSERT_TRUE(item.Read("=", "GIFT"));
    item.Frequency = "OT";
    ASSERT_TRUE(item.Save());
    run(24, true, false);
    User.Expect("missed an item that was for one period only:\n\nGIFT of 09/24/2010: Ann Miller 2\nGIFT of "
                "09/24/2010: Ann Miller "
                "3\n\nTo include");
    run(30, true, true);
    EXPECT_EQ(Posted(Bonus), given + 100_usd);
    ASSERT_TRUE(item.Read("=", "GIFT"));
    EXPECT_EQ(item.Frequency(), QStringLiteral("SA"));
}

TEST_F(PayrollChecksTest, AVoidNamesTheItemsThatANewCalculationLeavesOut) {
    Assign("1", "GIFT", "MP", 100, 0, "OT");
    for (const char* code : {"2", "3"}) clsPRDeduction().AssignDeduction(QString::fromLatin1(code), {"GIFT"});
    const auto pay = [this](const char* employees) {
        Run.ReadUnprocessed();
        SetAccounts();
        Run.PostDate = Run.PayrollPeriodEndDate = QDate(2010, 9, 15);
        Run.EmployeeParse = employees;
        ASSERT_TRUE(Calculate());
        PrintPayrollChecks(Run, Next);
        ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    };
    const auto voidLast = [](int employee) {
        for (const PayrollCheck& check : ChecksToVoid())
            if (check.Employee.trimmed().toInt() == employee) VoidPayrollChecks({check}, QDate(2010, 9, 30));
    };
    pay("1-2"); // the third one is still to get it
    voidLast(2);
    pay("2");
    EXPECT_EQ(Posted(Bonus), 200_usd);
    pay("3");
    User.Expect("will be left out:\n\nGIFT of Ann Miller 3: $100.00\n\nTo include them, see \"Somebody "
                "missed a bonus\"");
    voidLast(3);
    pay("3");
    EXPECT_EQ(Posted(Bonus), 200_usd);

    clsPRDeduction item; // as the message says
    ASSERT_TRUE(item.Read("=", "GIFT"));
    item.Frequency = "OT";
    ASSERT_TRUE(item.Save());
    voidLast(3);
    pay("3");
    EXPECT_EQ(Posted(Bonus), 300_usd);

    ASSERT_TRUE(item.Read("=", "GIFT"));
    item.Frequency = "OT";
    ASSERT_TRUE(item.Save());
    // The first employee still waits for it, so that its period stays open.
    for (const Money given : {500_usd, 500_usd}) {
        Run.ReadUnprocessed();
        Run.PayrollPeriodEndDate = QDate(2010, 9, 22);
        Run.EmployeeParse = "2-3";
        ASSERT_TRUE(Calculate());
        PrintPayrollChecks(Run, Next);
        ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
        EXPECT_EQ(Posted(Bonus), given);
        VoidPayrollChecks(ChecksToVoid().mid(1), QDate(2010, 9, 30));
    }
}

TEST_F(PayrollChecksTest, ChecksBeginAfterTheNumbersOfOldBalances) {
    ControlInfo().NextCheckNumber = 1;
    ControlInfo().Save();
    EXPECT_EQ(NextPayrollCheck(Run), 3);
    EXPECT_NE(CheckNumberProblem(2), QString());
    EXPECT_EQ(CheckNumberProblem(3), QString());
}

TEST_F(PayrollChecksTest, AVoidOfAnOlderCheckNeedsItsItems) {
    Assign("1", "DUES", "MD", 30, Taxes::All);
    ASSERT_TRUE(Calculate());
    PrintPayrollChecks(Run, Next);
    ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
    const QList<PayrollCheck> check = ChecksToVoid().mid(0, 1);
    // As in older files, whose items had been deleted before the checks kept what they need.
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Deduction detail" SET Function = '')"));
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Deductions" SET Deduction = 'GONE')"));
    User.Expect("The check can be voided once that is on file again.");
    EXPECT_FALSE(VoidPayrollChecks(check, QDate(2010, 9, 30)));
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Deductions" SET Deduction = 'DUES')"));
    EXPECT_TRUE(VoidPayrollChecks(check, QDate(2010, 9, 30)));
}

TEST_F(PayrollChecksTest, TheCheckShowsPayAndDeductions) {
    Assign("1", "DUES", "MD", 25, Taxes::All);
    Work("1", {{"200", 39.5, 0.5}});
    for (const char* code : {"LOAN", "CAR"}) Assign("1", code, "MD", 10, Taxes::All);
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Deductions" SET Name = Deduction)"));
    clsPRDeduction().AssignDeduction("1", {"LOAN", "DUES", "CAR"});
    ASSERT_TRUE(Calculate());
    clsPRDeduction().AssignDeduction("1", {"LOAN", "DUES"});
    PrintPayrollChecks(Run, Next);
    const QString check = Paper.Printed.value(0);
    EXPECT_TRUE(check.contains(QRegularExpression(QStringLiteral("LOAN[^A-Z]*DUES[^A-Z]*CAR"))))
        << qPrintable(check);
    if (!qEnvironmentVariableIsEmpty("TW_PICTURES")) qInfo("%s", qPrintable(check));
    for (const char* text : {"** Seven Hundred", "Control #1001", " .50 ", "-$25.00", "39.50"})
        EXPECT_TRUE(check.contains(QString::fromLatin1(text))) << text;
    clsPREmployee employee;
    clsPRTimeCardHeader card;
    employee.Read("=", "1");
    EXPECT_FALSE(PrintPayrollCheck(employee, card)); // without a number
}

TEST_F(PayrollChecksTest, TheColumnsOfTheStubGiveTheTotalPay) {
    clsPREmployee employee;
    clsPRTimeCardHeader card;
    ASSERT_TRUE(employee.Read("=", "1") && card.Read("=", "1"));
    card.Check = 1001;
    for (const auto& [period, times] : {std::pair(ThisCard, 1), {YearToDate, 2}}) {
        card.RegularPay[period] = Money(1000 * times);
        card.OvertimePay[period] = card.PremiumPay[period] = Money(150 * times);
        card.SickPay[period] = Money(30 * times);
        card.NontaxableOtherPay[period] = Money(50 * times);
        card.TaxableOtherPay[period] = Money(20 * times);
        card.RegularHours[period] = 40;
        card.OvertimeHours[period] = 4;
        card.PremiumHours[period] = 3;
    }
    ASSERT_TRUE(PrintPayrollCheck(employee, card));
    const QString check = Paper.Printed.value(0).simplified();
    EXPECT_TRUE(check.contains(u"Cur 40.00 $1,000.00 7.00 $300.00 $50.00 $50.00 $1,400.00"))
        << qPrintable(check);
    EXPECT_TRUE(check.contains(u"YTD 40.00 $2,000.00 7.00 $600.00 $100.00 $100.00 $2,800.00"));
}

namespace {

class Consenting : public UserInterface {
    int Message(const QString& text, int, const QString&) override {
        EXPECT_FALSE(text.contains(QStringLiteral("balance")) || text.contains(QStringLiteral("differs by")))
            << qPrintable(text);
        return AnswerYes;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}
};

// Weeks of people with all kinds of pay items, printed, jammed, cancelled and voided in any order
class PayrollAgrees : public PayrollChecksTest {
protected:
    PayrollAgrees() {
        clsPRStateTax state;
        state.AddNew();
        state.State = "TX";
        state.SUTAccount = state.SDIAccount = PayrollAccount;
        state.SUTEmployeeRate = 0.7;
        state.SUTEmployerRate = 2.7;
        state.SDIEmployeeRate = state.SDIEmployerRate = 1.1;
        state.SUTEmployeeCutoff = state.SUTEmployerCutoff = 7000_usd;
        state.SDIEmployeeCutoff = state.SDIEmployerCutoff = 9000_usd;
        state.Save();
        AddEmployee("4", "H", 17.77_usd);
        AddEmployee("5", "S", 1234.56_usd);
        const char* const methods[] = {"F", "P", "H"};
        for (const int taxable : {0, int(Taxes::All), Taxes::Federal | Taxes::State})
            for (const char* function : {"MD", "MP", "EC"})
                for (const char* jobs : {"", "200"}) {
                    clsPRDeduction item;
                    item.AddNew();
                    item.Deduction = QString::number(100 + Items.size());
                    item.Func = function;
                    item.Method = methods[Items.size() % 3];
                    item.Amount = item.Method() == u"F" ? 12.34 : 1.7;
                    item.Frequency = "EP";
                    item.JobParse = jobs;
                    item.Taxable = taxable;
                    item.CreditAccount = Dues;
                    item.DebitAccount = *jobs ? Wages : Bonus;
                    item.Save();
                    Items << item.Deduction();
                }
        for (const int tax :
             {Taxes::Federal, Taxes::FICA, Taxes::FUTA, Taxes::SUTA, Taxes::SDI, Taxes::x401k}) {
            clsPRDeduction item;
            item.AddNew();
            item.Deduction = QString::number(100 + Items.size());
            item.Func = "MD";
            item.Method = "P";
            item.Amount = 2.3;
            item.Frequency = "EP";
            item.Taxable = item.AddTax = tax;
            item.Save();
            Items << item.Deduction();
        }
        SetUserInterface(&Everyone);
    }
    ~PayrollAgrees() override { SetUserInterface(&User); }

    int Any(int below) { return int(Random() % unsigned(below)); }
    QString Anybody() { return QString::number(1 + Any(5)); }

    void TypeHours() {
        QList<WorkedHours> lines;
        for (int line = Any(4); line >= 0; --line)
            lines.append({Any(3) ? "200" : "", Any(5) ? Any(80) / 4.0 : 0, Any(12) / 4.0, "", short(Any(8))});
        Work(Anybody().toLatin1().constData(), lines);
    }
    void ChooseItems() {
        QStringList chosen;
        for (const QString& item : Items)
            if (Any(4) == 0) chosen << item;
        clsPRDeduction().AssignDeduction(Anybody(), chosen);
        clsPRDeduction item;
        if (Any(2) && item.Read("=", Items[Any(int(Items.size()))])) {
            item.Frequency = Any(2) ? "OT" : "EP";
            item.Save();
        }
    }
    // Before that it is told whose check changes, and nobody else's.
    bool CalculateAnew() {
        const bool isCalculated = clsPRTimeCardHeader().TypedAnew(Run.Process()).isEmpty() &&
                                  !Run.IsHandwritten() && !ChecksOfPayroll(Run).isEmpty();
        QHash<QString, Money> before;
        QStringList named = LostChecks(Run), changed;
        if (isCalculated) {
            for (const PayrollCheck& check : ChecksOfPayroll(Run)) before[check.Name] = check.NetPay;
            for (const QString& text : ChangedChecks(Run))
                if (!text.endsWith(u"before deductions")) named << text.section(u':', 0, 0);
        }
        if (!Calculate()) return false;
        for (const PayrollCheck& check : ChecksOfPayroll(Run))
            if (before.value(check.Name) != check.NetPay) changed << check.Name;
        named.sort();
        if (isCalculated) {
            EXPECT_EQ(named, changed);
        }
        EXPECT_EQ(ChangedChecks(Run), QStringList());
        return true;
    }
    static double UnpaidHours() {
        double hours = 0;
        clsPRTimeCardHeader cards;
        for (clsPRTimeCardHeader& card : Each(cards))
            if (card.Check() == 0)
                for (const clsPRTimeCardDetail& line : card.Detail()) hours += line.TotalHours();
        return hours;
    }
    void StartRun() {
        if (Run.ReadUnprocessed()) return;
        SetAccounts();
        Run.PostDate = QDate(2010, 9, 1).addDays(++Week);
        Run.PayrollPostOverheadToJC = Any(2) == 0;
        Run.PayrollUseJCOverheadCategory = Any(2) == 0;
        Run.PayrollOverheadPostingCategory = "900";
        Run.PayrollOverheadPostingClass = "O";
        ControlInfo().DetailPayrollPostings = Any(2) == 0;
        ControlInfo().Save();
    }
    static Money Sum(const char* sql) {
        return CompanyDatabase().QueryValue(QString::fromLatin1(sql)).ToMoney();
    }
    void Compare() {
        EXPECT_EQ(Sum(R"(SELECT sum(CASE "Normal balance" WHEN 'D' THEN Amount ELSE -Amount END) )"
                      R"(FROM "GL Postings" JOIN "GL Accounts" USING (Account))"),
                  0_usd);
        EXPECT_EQ(Sum(R"(SELECT sum(Amount) FROM "JC Detail")"),
                  Sum(R"(SELECT sum(Actual) FROM "JC Categories")"));
        EXPECT_EQ(Sum(R"(SELECT sum(Amount) FROM "JC Detail")"),
                  Sum(R"(SELECT sum(Amount) FROM "JC Payments")"));
        EXPECT_EQ(Sum(R"(SELECT sum(Amount) FROM "JC Detail")"), Posted(Wages) - OffJobs());
        Money paid;
        QSet<int> numbers;
        clsPRTimeCardHeader cards;
        for (const clsPRTimeCardHeader& card : Each(cards)) {
            if (card.Posted()) paid += card.NetPay();
            if (card.Check() == 0) continue;
            EXPECT_FALSE(numbers.contains(card.Check())) << card.Check();
            numbers << card.Check();
        }
        EXPECT_EQ(Posted(Cash), -paid);
    }
    // Wages of lines without a job, which have the same account
    static Money OffJobs() {
        return Sum(
            R"(SELECT sum(l."Regular pay" + l."Overtime pay" + l."Premium pay") )"
            R"(FROM "PR Time Card Detail" l )"
            R"(JOIN "PR Time card header" c USING (Employee, Process) WHERE c.Posted = 1 AND l.Job = '')");
    }

    Consenting Everyone;
    std::mt19937 Random;
    QStringList Items;
    int Week = 0;
};

} // namespace

TEST_F(PayrollAgrees, ToTheCentWhateverIsDone) {
    int confirmed = 0, voided = 0, takenBack = 0;
    for (int step = 0; step < 500 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        switch (Any(9)) {
        case 0:
        case 1:
            TypeHours();
            break;
        case 2:
            ChooseItems();
            break;
        case 3:
        case 4:
            StartRun();
            CalculateAnew();
            if (Any(4) == 0) {
                const double hours = UnpaidHours();
                takenBack += HandwrittenCheck::TakeBackPayroll() && ChecksOfPayroll(Run).isEmpty();
                EXPECT_EQ(UnpaidHours(), hours);
            }
            break;
        case 5:
        case 6:
            if (!Run.ReadUnprocessed()) break;
            Next = NextPayrollCheck(Run);
            Paper.Sheets = Any(3) ? 1000 : Any(4);
            PrintPayrollChecks(Run, Next);
            if (Any(4) == 0) TakeBackPayrollChecks(Run, Next - Any(4));
            if (Any(8) == 0) CancelPayrollChecks(Run);
            break;
        case 7:
            if (Run.ReadUnprocessed() && ConfirmPayrollChecks(Run, NextPayrollCheck(Run))) ++confirmed;
            break;
        default:
            if (const QList<PayrollCheck> checks = ChecksToVoid(); !checks.isEmpty() && Any(2))
                voided += VoidPayrollChecks({checks[Any(int(checks.size()))]}, QDate(2010, 9, 30));
        }
        Compare();
    }
    EXPECT_GT(confirmed, 10);
    EXPECT_GT(voided, 10);
    EXPECT_GT(takenBack, 10);
    if (Run.ReadUnprocessed()) CancelPayrollChecks(Run);
    while (!HasFailure()) {
        const QList<PayrollCheck> checks = ChecksToVoid();
        if (checks.isEmpty()) break;
        ASSERT_TRUE(VoidPayrollChecks(checks, QDate(2010, 9, 30)));
    }
    Compare();
    EXPECT_EQ(Sum(R"(SELECT sum(abs(total)) )"
                  R"(FROM (SELECT sum(Amount) AS total FROM "GL Postings" GROUP BY Account))"),
              0_usd);
}

TEST_F(PayrollAgrees, APayrollThatIsTakenBackLeavesNoTrace) {
    Run.SaveInControlInformation();
    const QTemporaryDir folder;
    const QString copy = folder.filePath(QStringLiteral("copy"));
    const auto payByHand = [this](const QString& employee) {
        HandwrittenCheck check;
        ASSERT_TRUE(check.Employee.Read("=", employee));
        check.Card.CheckDate = Run.PostDate();
        check.Card.RegularPay[ThisCard] = 333.33_usd;
        for (HandwrittenCheck::PayItem& item : check.Items)
            if (item.Deduction == Items[0]) item.Amount = 5_usd;
        check.IsSalary = false;
        ASSERT_TRUE(check.Record(true) && check.Confirm(true));
    };
    // The figures of all cards, pay items and postings; runs are numbered otherwise.
    const auto figures = [] {
        QStringList all;
        for (const char* rows :
             {R"(SELECT c.*, l.* FROM "PR Time card header" c LEFT JOIN "PR Time Card Detail" l )"
              R"(USING (Employee, Process) ORDER BY c.Employee, c.Process, Counter)",
              R"(SELECT * FROM "PR Deduction detail" ORDER BY Employee, Process, Deduction)",
              R"(SELECT Account, sum(Amount) FROM "GL Postings" GROUP BY 1 ORDER BY 1)",
              R"(SELECT Job, Category, Class, sum(Amount), sum(Hours) FROM "JC Detail" GROUP BY 1, 2, 3)"}) {
            const Rows found = CompanyDatabase().Query(QString::fromLatin1(rows));
            for (const Values& row : found) {
                QStringList cells;
                for (int column = 0; column < row.size(); ++column)
                    if (const QString name = found.Columns()[column];
                        name != u"Process" && name != u"Entered at" && name != u"Key")
                        cells << row[column].ToText();
                all << cells.join(u'|');
            }
        }
        return all;
    };
    for (int week = 0; week < 12 && !HasFailure(); ++week) {
        SCOPED_TRACE(week);
        for (int change = 0; change < 4; ++change) {
            TypeHours();
            ChooseItems();
        }
        const QString employee = Anybody();
        const std::mt19937 random = Random;
        QFile::remove(copy);
        CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {copy});
        QStringList withIt;
        for (const bool takesBack : {true, false}) {
            Random = random;
            StartRun();
            if (takesBack) {
                const QStringList before = figures();
                ASSERT_TRUE(Calculate());
                ASSERT_TRUE(HandwrittenCheck::TakeBackPayroll());
                EXPECT_EQ(figures(), before);
            }
            payByHand(employee);
            if (takesBack) {
                EXPECT_TRUE(Run.ReadUnprocessed());
            }
            ASSERT_TRUE(Calculate());
            Next = NextPayrollCheck(Run);
            PrintPayrollChecks(Run, Next);
            ASSERT_TRUE(ConfirmPayrollChecks(Run, Next));
            if (!takesBack) break;
            withIt = figures();
            CompanyDatabase().ReplaceContent(copy);
            ControlInfo().Read();
            --Week;
        }
        EXPECT_EQ(figures(), withIt);
    }
}
