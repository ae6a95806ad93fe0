#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "pr/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeduction.h"
#include "pr/windows/frmPRAccounts.h"
#include "pr/windows/frmPRCalculate.h"

class CalculateWindowTest : public WindowTest {};

TEST_F(CalculateWindowTest, AClerkCalculatesTheWeek) {
    AddPayrollAccount();
    AddEmployee("1", "H", 25_usd);
    AddEmployee("2", "S", 1000_usd);
    TypeTimeCard("1", {{"", 40}});
    ReportTray reports;
    frmPRCalculate& window = OpenWindow<frmPRCalculate>();
    EXPECT_FALSE(Find(window, "txtOldTaxes").isVisible());
    TypeIn(window, "ddDate0", "1/7/2011");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(
        Shown(window, "txtOldTaxes")
            .startsWith(u"The payroll taxes for 2011 are missing: this payroll uses those for 2010."));
    Picture(window, "calculate-old-taxes");
    TypeIn(window, "ddDate0", "8/31/2010");
    User.Expect("General Ledger is accepting postings from September, 2010.\nPlease enter a posting date for "
                "September or later.");
    Click(window, "btnCalculate");
    EXPECT_EQ(Focus()->objectName(), QStringLiteral("ddDate0"));
    TypeIn(window, "ddDate0", "9/17/2010");
    Press(Qt::Key_Tab);
    TypeIn(window, "ddDate1", "9/11/2010");
    TypeIn(window, "ddDate2", "9/10/2010");
    User.Expect("The start date must be on or before the end date.");
    Click(window, "btnCalculate");
    TypeIn(window, "ddDate1", "9/4/2010");
    TypeIn(window, "dcPR", "99999");
    User.Expect("Please enter a valid Payroll cash account number.");
    Click(window, "btnCalculate");
    TypeIn(window, "dcPR", "21000");
    User.Expect(
        "posting account:\n\nWithheld, Federal tax: no account\nWithheld, Social Security: no account\n");
    Click(window, "btnCalculate");
    WhenOpens<frmPRAccounts>([this](frmPRAccounts& accounts) {
        TypeIn(accounts, "fldAccount0", "1");
        User.Expect("Discard your changes?", AnswerNo);
        Press(Qt::Key_Escape);
        for (const auto& entry : accounts.Entries())
            if (entry->Widget()->objectName().startsWith(u"fldAccount")) entry->SetText("21000");
        Click(accounts, "btnOK");
    });
    Click(window, "btnAccounts");
    CompanyDatabase().Execute(QStringLiteral(R"(INSERT INTO "PR State Tax" (State, "SUT Employer rate", )"
                                             R"("SUT Employer cutoff") VALUES ('TX', 2, 90000000))"));
    clsPRDeduction item;
    item.Deduction = "DUES";
    item.Name = "Union dues";
    item.Func = "MD";
    item.Frequency = "EP";
    item.Method = "F";
    item.Amount = 10;
    item.Taxable = Taxes::All;
    ASSERT_TRUE(item.Save());
    item.AssignDeduction("1", {"DUES"});
    User.Expect(
        "Unemployment tax of TX: no account\nUnion dues: no account\n\nFor state taxes, enter them in the "
        "menu Payroll under \"State Tax\".  For pay items, enter them in the menu Payroll under "
        "\"Deductions, Pays, Contributions\".");
    Click(window, "btnCalculate");
    ASSERT_TRUE(item.Delete());
    User.Expect(
        "Unemployment tax of TX: no account\n\nPlease enter them in the menu Payroll under \"State Tax\".");
    Click(window, "btnCalculate");
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR State Tax" SET "SUT Employer cutoff" = 0)"));
    Picture(window, "calculate");
    EXPECT_FALSE(Find(window, "txtWaiting").isVisible());
    User.Expect("For TX a rate has no cutoff, so that tax was not calculated.");
    Click(window, "btnCalculate");
    EXPECT_TRUE(Shown(window, "txtWaiting").startsWith(u"The checks for the pay period ending 09/10/2010"));
    ASSERT_EQ(reports.Shown.size(), 1);
    EXPECT_TRUE(reports.Shown[0].contains(QStringLiteral("799.58"))) << qPrintable(reports.Shown[0]);
    EXPECT_TRUE(reports.Shown[0].contains(QStringLiteral("1,599.16"))) << qPrintable(reports.Shown[0]);
    if (!qEnvironmentVariableIsEmpty("TW_PICTURES")) qInfo("%s", qPrintable(reports.Shown[0]));
}

TEST_F(CalculateWindowTest, OtherAccountsAreStoredOnceTheBooksAreFree) {
    AddPayrollAccount();
    clsPRHistory run;
    run.Begin();
    ASSERT_TRUE(run.Save());
    BusyColleague bob;
    frmPRCalculate& window = OpenWindow<frmPRCalculate>();
    WhenOpens<frmPRAccounts>([&](frmPRAccounts& accounts) {
        for (const auto& entry : accounts.Entries())
            if (entry->Widget()->objectName().startsWith(u"fldAccount")) entry->SetText("21000");
        bob.Reports();
        User.Expect(InUse, AnswerRetry, [&] { bob.Ends(); });
        Click(accounts, "btnOK");
    });
    Click(window, "btnAccounts");
    ASSERT_TRUE(run.MoveLast());
    for (const auto& account : run.OtherAccounts())
        EXPECT_EQ((*account.Fields[0])(), PayrollAccount) << qPrintable(account.Name);
}

TEST_F(CalculateWindowTest, WhatFailsOnceThePayrollIsCalculatedIsToldWithThat) {
    AddPayrollAccount();
    AddEmployee("1", "S", 1000_usd);
    SetPayrollPeriod({2010, 9, 17}, {2010, 9, 4}, {2010, 9, 10});
    BusyColleague bob;
    const QPointer<Window> window = &OpenWindow<frmPRCalculate>();
    bob.StandsStillAfter(R"(SELECT count(*) FROM "PR Time card header")");
    User.Expect(InUse + QStringLiteral("\n\n") + WorkIsSaved, AnswerCancel);
    Click(*window, "btnCalculate");
    EXPECT_FALSE(window);
}

TEST_F(CalculateWindowTest, WhatIsCorrectedInControlInformationCountsAlsoWhileAPayrollWaits) {
    AddPayrollAccount();
    AddEmployee("1", "S", 1000_usd);
    SetPayrollPeriod({2010, 9, 17}, {2010, 9, 4}, {2010, 9, 10});
    ReportTray reports;
    const auto set = [](auto clsControlInfo::* setting, auto value) {
        ControlInfo().*setting = value;
        ASSERT_TRUE(ControlInfo().Save());
    };
    const auto calculate = [this](const char* message) {
        frmPRCalculate& window = OpenWindow<frmPRCalculate>();
        User.Expect(message);
        Click(window, "btnCalculate");
        window.close();
        Settle();
    };
    constexpr auto done = "There is no State Tax Information for TX";
    set(&clsControlInfo::PayrollUndistributedPayExpenseAccount, 0);
    calculate("Salaries: no account");
    set(&clsControlInfo::PayrollUndistributedPayExpenseAccount, PayrollAccount);
    calculate(done);
    set(&clsControlInfo::PayrollPostOverheadToJC, true);
    calculate(done);
    clsPRHistory run;
    ASSERT_TRUE(run.ReadUnprocessed());
    EXPECT_TRUE(run.PayrollPostOverheadToJC());
    EXPECT_TRUE(ControlInfo().PayrollPostOverheadToJC());

    frmPRCalculate& window = OpenWindow<frmPRCalculate>(); // stays open meanwhile
    set(&clsControlInfo::PayrollPostOverheadToJC, false);
    User.Expect(done);
    Click(window, "btnCalculate");
    EXPECT_FALSE(ControlInfo().PayrollPostOverheadToJC());
    ASSERT_TRUE(run.ReadUnprocessed());
    EXPECT_FALSE(run.PayrollPostOverheadToJC());

    // Dates that are typed hold from the next calculation on, not with the accounts.
    TypeIn(window, "ddDate0", "9/24/2010");
    TypeIn(window, "ddDate2", "9/17/2010");
    set(&clsControlInfo::PayrollPostOverheadToJC, true);
    WhenOpens<frmPRAccounts>([](frmPRAccounts& accounts) { Click(accounts, "btnOK"); });
    Click(window, "btnAccounts");
    EXPECT_TRUE(ControlInfo().PayrollPostOverheadToJC());
    ASSERT_TRUE(run.ReadUnprocessed());
    EXPECT_TRUE(run.PayrollPostOverheadToJC());
    EXPECT_EQ(run.PostDate(), QDate(2010, 9, 17));
    EXPECT_EQ(run.PayrollPeriodEndDate(), QDate(2010, 9, 10));
}

TEST_F(CalculateWindowTest, ChecksThatGetALaterDateKeepTheirPeriodUnlessTheFirstOneWasMistyped) {
    AddPayrollAccount();
    AddEmployee("1", "S", 1000_usd);
    clsPRHistory run;
    const auto calculate = [&run](const QDate& start) {
        run.AddNew();
        run.PayrollPeriodStartDate = start;
        run.PayrollPeriodEndDate = start.addDays(6);
        run.PostDate = start.addDays(9);
        run.IncludeHourly = run.IncludeSalaried = true;
        SetPayrollAccounts(run);
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
    };
    calculate(QDate(2010, 9, 6));
    int next = 1001;
    PrintPayrollChecks(run, next);
    ASSERT_TRUE(ConfirmPayrollChecks(run, next));
    calculate(QDate(2010, 9, 13));

    struct Case {
        int OpenMonth;
        QStringList Typed;
        const char* Start;
    };
    for (const auto& [month, typed, start] : {Case{9, {"9/29/2010"}, "09/13/2010"}, // printed a week late
                                              {9, {"9/17/2010"}, "09/13/2010"},     // and before a holiday
                                              {9, {"10/20/2010", "10/6/2010"}, "09/27/2010"},
                                              {10, {"10/20/2010", "10/6/2010"}, "09/13/2010"}}) {
        ControlInfo().CurrentlyOpenMonth = short(month);
        ASSERT_TRUE(ControlInfo().Save());
        frmPRCalculate& window = OpenWindow<frmPRCalculate>();
        for (const QString& date : typed) {
            TypeIn(window, "ddDate0", date);
            Press(Qt::Key_Tab);
        }
        EXPECT_EQ(Shown(window, "ddDate1"), QLatin1String(start)) << month;
        window.close();
        Settle();
    }
}

TEST_F(CalculateWindowTest, ASalaryIsPaidAgainForAPeriodOnlyWhenWanted) {
    AddPayrollAccount();
    AddEmployee("1", "H", 25_usd);
    AddEmployee("2", "S", 1000_usd);
    AddEmployee("3", "S", 1000_usd);
    ReportTray reports;
    clsPRHistory run;
    run.AddNew();
    run.PostDate = run.PayrollPeriodStartDate = run.PayrollPeriodEndDate = QDate(2010, 9, 17);
    run.IncludeHourly = run.IncludeSalaried = true;
    SetPayrollAccounts(run);
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
    int next = 1001;
    PrintPayrollChecks(run, next);
    ASSERT_TRUE(ConfirmPayrollChecks(run, next));
    ASSERT_TRUE(VoidPayrollChecks(ChecksToVoid().mid(1), QDate(2010, 9, 17))); // that of the third employee
    TypeTimeCard("1", {{"", 40}});                                             // forgotten before

    frmPRCalculate& window = OpenWindow<frmPRCalculate>();
    EXPECT_EQ(Shown(window, "txtTaxYear"), u"2010");
    EXPECT_EQ(Shown(window, "txtPaid"),
              u"The payroll of 09/17/2010 has already paid 1 of these 3 employees for this period.");
    Picture(window, "calculate-again");
    const QString question =
        QStringLiteral("pay period ending 09/17/2010, these employees have already been paid their "
                       "salary:\n\nAnn Miller 2\n\nDo you want to pay it again?");
    const auto paid = [] {
        QStringList employees;
        clsPRHistory last;
        last.ReadUnprocessed();
        for (const PayrollCheck& check : ChecksOfPayroll(last)) employees << check.Employee.trimmed();
        return employees.join(u' ');
    };
    User.Expect(question, AnswerCancel);
    Click(window, "btnCalculate");
    EXPECT_EQ(Focus()->objectName(), QStringLiteral("ddDate1"));
    for (const auto& [answer, employees] : {std::pair(AnswerYes, u"1 2 3"), {AnswerNo, u"1 3"}}) {
        User.Expect(question, answer);
        User.Expect("There is no State Tax Information for TX");
        Click(window, "btnCalculate");
        EXPECT_EQ(paid(), employees);
    }
    clsPRHistory last;
    last.ReadUnprocessed();
    EXPECT_EQ(LostChecks(last), QStringList()); // he was left out on purpose
    TypeIn(window, "ddDate2", "9/24/2010");
    Press(Qt::Key_Tab);
    EXPECT_FALSE(Find(window, "txtPaid").isVisible());
    User.Expect("There is no State Tax Information for TX");
    Click(window, "btnCalculate");
    EXPECT_EQ(paid(), u"1 2 3");
}

TEST_F(CalculateWindowTest, WhomAColleaguePaysWhileAQuestionStandsIsNotPaidAgain) {
    AddPayrollAccount();
    AddEmployee("1", "S", 1000_usd);
    AddEmployee("2", "S", 1000_usd);
    const QDate day(2010, 9, 17);
    SetPayrollPeriod(day, day, day);
    const auto payAllBut = [](const char* leftOut) {
        clsPRHistory run;
        run.Begin();
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run, {EmployeeKey(QString::fromLatin1(leftOut))}));
        int next = NextPayrollCheck(run);
        PrintPayrollChecks(run, next);
        ASSERT_TRUE(ConfirmPayrollChecks(run, next));
    };
    payAllBut("2");
    frmPRCalculate& window = OpenWindow<frmPRCalculate>();
    User.Expect("been paid their salary:\n\nAnn Miller 1\n\n", AnswerNo, [&] { payAllBut("1"); });
    User.Expect("been paid their salary:\n\nAnn Miller 1\nAnn Miller 2\n\n", AnswerNo);
    User.Expect("There are no qualified employees");
    Click(window, "btnCalculate");
}
