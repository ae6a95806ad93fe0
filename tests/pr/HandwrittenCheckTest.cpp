#include "pr/HandwrittenCheck.h"
#include "Reports.h"
#include "pr/PayrollBooks.h"
#include "pr/PayrollChecks.h"
#include "pr/TaxFolder.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeductionDetail.h"

namespace {

class HandwrittenCheckTest : public PayrollBooks {
protected:
    HandwrittenCheckTest() { Run.SaveInControlInformation(); }

    // 36 hours, which would pay 900.00, for 1,000.00.
    static void Type(HandwrittenCheck& check, int number = 7001) {
        ASSERT_TRUE(check.Employee.Read("=", "1"));
        check.Card.Check = number;
        check.Card.RegularHours[ThisCard] = 36;
        check.Card.RegularPay[ThisCard] = 1000_usd;
        check.Card.FederalWithholding[ThisCard] = 100_usd;
        check.Card.FICAWithholding[ThisCard] = 62_usd;
        check.Card.MedicareWithholding[ThisCard] = 14.5_usd;
        for (const auto& [job, hours] : {std::pair("200", 24), std::pair("", 12)}) {
            clsPRTimeCardDetail& line = check.Card.Detail.Add();
            line.Job = job;
            if (!line.Job().isEmpty()) line.Category = "100";
            line.Account = Wages;
            line.RegularHours = hours;
        }
    }
    static void Add(const char* code, const char* function, int taxable, const char* jobs = "") {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = code;
        item.Func = function;
        item.Frequency = "EP";
        item.Cutoff = 10_usd; // which no typed amount minds
        item.Taxable = taxable;
        item.JobParse = jobs;
        item.CreditAccount = Dues;
        item.DebitAccount = Bonus;
        ASSERT_TRUE(item.Save());
    }
    static void Enter(HandwrittenCheck& check, const char* code, Money amount) {
        for (HandwrittenCheck::PayItem& item : check.Items)
            if (item.Deduction.trimmed() == QLatin1String(code)) item.Amount = amount;
    }
    static QString Rows() {
        QStringList counts;
        for (const char* table : {"PR History", "PR Time card header", "PR Time Card Detail",
                                  "PR Deduction detail", "PR Deduction postings", "GL Postings"})
            counts << QString::number(
                CompanyDatabase()
                    .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "%1")").arg(QLatin1String(table)))
                    .ToInt());
        return counts.join(u' ');
    }
};

} // namespace

TEST_F(HandwrittenCheckTest, WhatIsTypedStandsAndReachesTheBooksOnce) {
    Add("DUES", "MD", Taxes::All);
    Add("GIFT", "MP", Taxes::All, "200");
    Work("1", {{"200", 40}}); // waits for the payroll
    HandwrittenCheck check;
    Type(check);
    Enter(check, "DUES", 650_usd);
    Enter(check, "GIFT", 99.99_usd);
    EXPECT_EQ(check.NetPay(), 273.49_usd);
    ASSERT_TRUE(check.Record(true));
    const QString recorded = Rows();
    EXPECT_EQ(recorded, QStringLiteral("1 2 3 2 2 0"));

    // Back, another number and another amount, and forward again
    Enter(check, "DUES", 600_usd);
    check.Card.Check = 7002;
    ASSERT_TRUE(check.Record(true));
    EXPECT_EQ(Rows(), recorded);
    EXPECT_FALSE(CheckNumberUsed(7001));

    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", check.Run.Process()));
    EXPECT_EQ(card.NetPay(), 323.49_usd);
    EXPECT_EQ(card.NetPay(YearToDate), 323.49_usd);
    EXPECT_EQ(card.Detail().front().RegularPay(), 666.67_usd);
    EXPECT_EQ(card.Detail().back().RegularPay(), 333.33_usd);

    ASSERT_TRUE(check.Confirm(true));
    User.Expect("already confirmed or cancelled");
    EXPECT_FALSE(check.Confirm(true));
    EXPECT_EQ(Posted(Cash), -323.49_usd);
    EXPECT_EQ(Posted(Wages), 1000_usd);
    EXPECT_EQ(Posted(Dues), 600_usd);
    EXPECT_EQ(Posted(Bonus), 99.99_usd);
    EXPECT_EQ(Actual(), 766.66_usd); // with the gift, which is for that job
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 7003);

    // The hours that wait are paid by the next payroll.
    clsPRHistory next;
    EXPECT_FALSE(next.ReadUnprocessed());
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(next));
    ASSERT_TRUE(card.Read("=", "1", next.Process()));
    EXPECT_EQ(card.RegularHours[ThisCard](), 40);
    EXPECT_EQ(card.RegularPay[YearToDate](), 2000_usd);
}

TEST_F(HandwrittenCheckTest, ANumberOfAnotherSeriesIsNotGoneOnWith) {
    for (const int number : {7001, 900001}) {
        HandwrittenCheck check;
        Type(check, number);
        ASSERT_TRUE(check.Record(false) && check.Confirm(false));
        ControlInfo().Read();
        EXPECT_EQ(ControlInfo().NextCheckNumber(), 7002);
        EXPECT_EQ(HandwrittenCheck().Card.Check(), 7002);
    }
    // Forms 7002 to 7004 were spoiled
    ControlInfo().Update([](clsControlInfo& company) { company.NextCheckNumber = 7005; });
    EXPECT_EQ(HandwrittenCheck().Card.Check(), 7005);
}

TEST_F(HandwrittenCheckTest, ALineThatTakesHoursBackDoesSoAtTheRate) {
    HandwrittenCheck check;
    Type(check);
    check.Card.Detail().front().RegularHours = 40;
    check.Card.Detail().back().RegularHours = -4;
    ASSERT_TRUE(check.Record(true));
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", check.Run.Process()));
    EXPECT_EQ(card.Detail().front().RegularPay(), 1100_usd);
    EXPECT_EQ(card.Detail().back().RegularPay(), -100_usd);
}

TEST_F(HandwrittenCheckTest, TheEmployersShareIsTheTypedOneAtHisRate) {
    TaxFolder taxes;
    taxes.Install("US\tALL\tFIC\t2010-01-01\t106800\t0.042\nUS\tALL\tEFI\t2010-01-01\t106800\t0.062\n"
                  "US\tALL\tMC\t2010-01-01\t0\t0.0145\nUS\tALL\tEMC\t2010-01-01\t0\t0.0145\n"
                  "US\tS\tST01\t2010-01-01\t0\t0\nUS\tM\tST01\t2010-01-01\t0\t0\n");
    HandwrittenCheck check;
    Type(check);
    check.Card.FICAWithholding[ThisCard] = 24.19_usd;
    ASSERT_TRUE(check.Record(true));
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", check.Run.Process()));
    EXPECT_EQ(card.EmployersFICA[ThisCard](), 35.71_usd);
    EXPECT_EQ(card.EmployersMedicare[ThisCard](), 14.5_usd);
}

TEST_F(HandwrittenCheckTest, CancelLeavesNothing) {
    Add("DUES", "MD", Taxes::All);
    const QString before = Rows();
    HandwrittenCheck check;
    Type(check);
    Enter(check, "DUES", 20_usd);
    check.Card.CheckDate = QDate(2010, 9, 29);
    ASSERT_TRUE(check.Record(true));
    check.Cancel();
    EXPECT_EQ(Rows(), before);
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2010, 9, 15));

    // Another user has confirmed it meanwhile: it is paid, and stays.
    HandwrittenCheck next;
    Type(next);
    ASSERT_TRUE(next.Record(true));
    clsPRHistory other;
    ASSERT_TRUE(other.ReadUnprocessed());
    ASSERT_TRUE(ConfirmPayrollChecks(other, 7002));
    const QString confirmed = Rows();
    next.Cancel();
    EXPECT_EQ(Rows(), confirmed);
}

TEST_F(HandwrittenCheckTest, ACheckThatWasCutShortIsConfirmedOnceOrCancelled) {
    Work("1", {{"200", 40}});
    {
        HandwrittenCheck check;
        Type(check);
        ASSERT_TRUE(check.Record(true));
    } // the program ends
    User.Expect("The checks of the last payroll are not confirmed yet.");
    EXPECT_FALSE(HandwrittenCheck::MayBegin());
    clsPRHistory run;
    ASSERT_TRUE(run.ReadUnprocessed());
    User.Expect("printed but not confirmed");
    EXPECT_FALSE(clsPRCalculation().CalculatePayroll(run));
    TakeBackPayrollChecks(run, 7001); // to be printed again, when the program ends once more
    User.Expect("printed but not confirmed");
    EXPECT_FALSE(clsPRCalculation().CalculatePayroll(run));
    ReportTray paper;
    int next = 7001;
    PrintPayrollChecks(run, next);
    ASSERT_TRUE(ConfirmPayrollChecks(run, next));
    EXPECT_EQ(Posted(Cash), -823.5_usd);
    EXPECT_TRUE(HandwrittenCheck::MayBegin());
}

TEST_F(HandwrittenCheckTest, APayrollThatIsTakenBackKeepsItsDatesUntilTheNextOneIsDue) {
    Work("1", {{"200", 40}});
    Run.PostDate = QDate(2010, 9, 10);
    Run.PayrollPeriodStartDate = QDate(2010, 8, 30);
    Run.PayrollPeriodEndDate = QDate(2010, 9, 5);
    Run.EmployeeParse = "1";
    Run.IncludeSalaried = false;
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
    User.Expect("Take it back?", AnswerYes);
    ASSERT_TRUE(HandwrittenCheck::TakeBackPayroll());
    {
        HandwrittenCheck check;
        Type(check);
        ASSERT_TRUE(check.Record(true));
    } // the program ends, and "Print Checks" confirms it
    clsPRHistory run;
    ASSERT_TRUE(run.ReadUnprocessed());
    ASSERT_TRUE(ConfirmPayrollChecks(run, 7002));
    ASSERT_TRUE(run.ReadUnprocessed());
    EXPECT_EQ(run.PostDate(), QDate(2010, 9, 10));
    EXPECT_EQ(run.PayrollPeriodEndDate(), QDate(2010, 9, 5));
    EXPECT_EQ(run.EmployeeParse(), u"1");
    run.EnteredAt = run.EnteredAt().addDays(-4);
    ASSERT_TRUE(run.Save());
    ASSERT_TRUE(run.ReadUnprocessed());
    EXPECT_EQ(run.PostDate(), ControlInfo().SysDate());
    EXPECT_EQ(run.EmployeeParse(), QString()) << "for everybody";
    EXPECT_TRUE(run.IncludeSalaried());
}

TEST_F(HandwrittenCheckTest, APayrollMayOvertakeIt) {
    Work("1", {{"200", 40}});
    Run.Save(); // the accounts were looked at
    HandwrittenCheck check;
    Type(check);
    clsPRHistory payroll;
    payroll.Assign(Run);
    payroll.Process = 0;
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(payroll));
    ReportTray paper;
    int next = 1;
    PrintPayrollChecks(payroll, next);
    ASSERT_TRUE(ConfirmPayrollChecks(payroll, next));
    ASSERT_TRUE(check.Record(true));
    clsPRHistory waiting; // were the program to end now
    ASSERT_TRUE(waiting.ReadUnprocessed());
    EXPECT_EQ(waiting.Process(), check.Run.Process());
}

TEST_F(HandwrittenCheckTest, WhatCannotBeRecordedChangesNothing) {
    Work("1", {{"200", 40}});
    Add("ODD", "", 0);
    HandwrittenCheck check;
    Type(check);
    const QString before = Rows();
    const auto refuses = [&](const char* reason) {
        User.Expect(reason);
        EXPECT_FALSE(check.Record(true));
        EXPECT_EQ(Rows(), before);
    };
    check.Run.PayrollFedWHAccount = 0;
    refuses("Withheld, Federal tax: no account");
    check.Run.PayrollFedWHAccount = PayrollAccount;
    check.Card.CheckDate = QDate(2010, 8, 31);
    refuses("");
    check.Card.CheckDate = QDate(2010, 9, 15);
    check.Employee.PayPeriods = 0;
    refuses("pay periods");
    check.Employee.PayPeriods = 52;
    Enter(check, "ODD", 10_usd);
    refuses("Please choose a function for ODD");
    Enter(check, "ODD", 0_usd);

    // A payroll is calculated in the meantime.
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
    User.Expect("The checks of the last payroll are not confirmed yet.");
    EXPECT_FALSE(check.Record(true));
    int next = 7001;
    ReportTray printer;
    PrintPayrollChecks(Run, next);
    ASSERT_TRUE(ConfirmPayrollChecks(Run, next));
    User.Expect("Check number 7001 has already been used.");
    EXPECT_FALSE(check.Record(true));
    check.Card.Check = 7002;
    EXPECT_TRUE(check.Record(true));
}

TEST_F(HandwrittenCheckTest, AnAdvanceIsNoSalary) {
    AddEmployee("2", "S", 1000_usd);
    const auto pay = [](int number, Money amount) {
        HandwrittenCheck check;
        ASSERT_TRUE(check.Employee.Read("=", "2"));
        check.Card.Check = number;
        check.Card.RegularPay[ThisCard] = amount;
        ASSERT_TRUE(check.Record(true));
        ASSERT_TRUE(check.Confirm(true));
    };
    ControlInfo().PayrollPeriodEndDate = QDate(2010, 9, 10); // without a start, its end tells
    ControlInfo().Save();
    clsPRHistory next;
    pay(7001, 400_usd);
    next.ReadUnprocessed();
    EXPECT_TRUE(PaidSalaries(next).isEmpty());
    pay(7002, 1000_usd);
    next.ReadUnprocessed();
    EXPECT_EQ(PaidSalaries(next).size(), 1);
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "2"));
    employee.PayRate = 1200_usd; // from the next period on
    ASSERT_TRUE(employee.Save());
    EXPECT_EQ(PaidSalaries(next).size(), 1);
}

TEST_F(HandwrittenCheckTest, ItsAccountsAndItsPeriodAreItsOwn) {
    ControlInfo().PayrollPeriodStartDate = QDate(2010, 9, 4);
    ControlInfo().PayrollPeriodEndDate = QDate(2010, 9, 10);
    ControlInfo().PayrollSickPayExpenseAccount = 0;
    ControlInfo().Save();
    clsPRHistory next; // its accounts are entered, its hours are not
    next.ReadUnprocessed();
    next.PayrollFedWHAccount = Dues;
    ASSERT_TRUE(next.Save());
    HandwrittenCheck check;
    EXPECT_EQ(check.Run.PayrollFedWHAccount(), PayrollAccount);
    Type(check);
    check.Run.PayrollCashAccount = Office;
    check.Run.PayrollUndistributedPayExpenseAccount = Bonus; // a reward
    check.Run.PayrollSickPayExpenseAccount = Bonus;
    check.Run.PayrollPostOverheadToJC = true;
    check.Run.PayrollPeriodEndDate = QDate(2010, 9, 17);
    ASSERT_TRUE(check.Record(true));
    ASSERT_TRUE(check.Confirm(true));
    EXPECT_EQ(Posted(Cash), 0_usd);
    EXPECT_TRUE(next.ReadUnprocessed());
    EXPECT_EQ(next.PayrollFedWHAccount(), Dues);
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().PayrollPeriodEndDate(), QDate(2010, 9, 10));
    EXPECT_EQ(ControlInfo().PayrollCashAccount(), Cash);
    EXPECT_EQ(ControlInfo().PayrollUndistributedPayExpenseAccount(), Office);
    EXPECT_EQ(ControlInfo().PayrollSickPayExpenseAccount(), Bonus); // there was none
    EXPECT_FALSE(ControlInfo().PayrollPostOverheadToJC());
}

TEST_F(HandwrittenCheckTest, AnItemForOnePeriodIsPaidOnce) {
    Assign("1", "GIFT", "MP", 100, 0, "OT");
    for (const char* code : {"2", "3"}) { // the last one doesn't work
        AddEmployee(code, "H", 25_usd);
        clsPRDeduction().AssignDeduction(QString::fromLatin1(code), {"GIFT"});
    }
    ControlInfo().PayrollPeriodStartDate = QDate(2010, 9, 4);
    ControlInfo().PayrollPeriodEndDate = QDate(2010, 9, 10);
    ControlInfo().Save();
    HandwrittenCheck check;
    Type(check);
    check.Run.PayrollPeriodEndDate = QDate(2010, 9, 17); // with the week after
    Enter(check, "GIFT", 100_usd);
    ASSERT_TRUE(check.Record(true));
    ASSERT_TRUE(check.Confirm(true));
    ReportTray paper;
    for (const QDate& payday : {QDate(2010, 9, 15), QDate(2010, 9, 22)}) {
        for (const char* code : {"1", "2"}) Work(code, {{"200", 40}});
        clsPRHistory run;
        run.ReadUnprocessed();
        run.PostDate = payday;
        run.PayrollPeriodStartDate = payday.addDays(-11);
        run.PayrollPeriodEndDate = payday.addDays(-5);
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
        int next = NextPayrollCheck(run);
        PrintPayrollChecks(run, next);
        if (payday.day() == 22)
            User.Expect(
                "missed an item that was for one period only:\n\nGIFT of 09/10/2010: Ann Miller 3\n\n");
        ASSERT_TRUE(ConfirmPayrollChecks(run, next));
    }
    EXPECT_EQ(Posted(Bonus), 200_usd);
}
