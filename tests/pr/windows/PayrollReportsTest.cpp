#include "ReportWindows.h"
#include "jc/JobCost.h"
#include "pr/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRStateTax.h"
#include "pr/windows/frmPRManualCheck.h"
#include "pr/windows/frmPRStateTax.h"
#include "shared/window/ReportWindow.h"

namespace {

struct Paid {
    const char* Employee;
    QDate Date;
    Money Pay;
    int Check = 1000;
    const char* State = "IL";
};

class PayrollReportsTest : public ReportWindowTest<JobCostBooks<WindowTest>> {
protected:
    PayrollReportsTest() {
        AddEmployee("1", "H", 25_usd);
        AddEmployee("2", "H", 30_usd);
    }
    // Each check is a payroll of its own; all taxes are those of 2010.
    static int Pay(const Paid& paid) {
        clsPRHistory run;
        run.AddNew();
        run.PostDate = paid.Date;
        run.StartingCheck = run.EndingCheck = paid.Check;
        EXPECT_TRUE(run.Save());
        clsPRTimeCardHeader card;
        card.AddNew();
        card.Employee = paid.Employee;
        card.Process = run.Process();
        card.Check = paid.Check;
        card.CheckDate = paid.Date;
        card.State = paid.State;
        card.WeeksWorked = 1;
        card.RegularPay[ThisCard] = paid.Pay;
        card.RegularHours[ThisCard] = 40;
        card.FederalWithholding[ThisCard] = paid.Pay.Times(0.1);
        card.FICAWithholding[ThisCard] = card.EmployersFICA[ThisCard] = paid.Pay.Times(0.062);
        card.MedicareWithholding[ThisCard] = card.EmployersMedicare[ThisCard] = paid.Pay.Times(0.0145);
        EXPECT_TRUE(card.Save());
        return run.Process();
    }
    static void AddItem(const char* code, const char* function) {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = code;
        item.Name = QStringLiteral("Item ") + QLatin1String(code);
        item.Func = function;
        EXPECT_TRUE(item.Save());
    }
    static void Take(int process, const char* code, Money amount, int slot = 0) {
        clsPRDeductionDetail detail;
        if (!detail.Read("=", "1", process, code)) {
            detail.AddNew();
            detail.Employee = "1";
            detail.Process = process;
            detail.Deduction = code;
        }
        detail.Amount[slot] = amount;
        EXPECT_TRUE(detail.Save());
    }
    QString Chosen(const char* command, std::initializer_list<const char*> options = {}) {
        Window& window = Choose(command, options);
        const QString report = Preview(window);
        window.Close();
        Settle();
        return report;
    }
};

} // namespace

TEST_F(PayrollReportsTest, JournalAndRegisterNeedChecks) {
    for (const char* report : {"mnuPRJournal", "mnuPRCheckRegister"}) {
        Window& window = Choose(report);
        User.Expect(QStringLiteral("There are no payroll checks on file."));
        EXPECT_EQ(Preview(window), QString());
    }
}

TEST_F(PayrollReportsTest, TheJournalCorrectsItsRangeToTheChecksOnFile) {
    Pay({.Employee = "1", .Date = QDate(2010, 3, 5), .Pay = 1000_usd, .Check = 1001});
    Pay({.Employee = "2", .Date = QDate(2010, 9, 10), .Pay = 2000_usd, .Check = 1002});
    Pay({.Employee = "1", .Date = QDate(2010, 9, 10), .Pay = 0_usd, .Check = 1003});

    Window& journal = Choose("mnuPRJournal");
    EXPECT_EQ(Shown(journal, "fldDate1"), u"09/10/2010");
    TypeIn(journal, "fldCheck0", QStringLiteral("0"));
    User.Expect(QStringLiteral("The first check number on file for this company is 1001."));
    const QString detail = Preview(journal);
    EXPECT_HAS(detail, "1002 09/10/2010 Ann Miller 2 40.00 2,000.00 0.00 200.00 124.00 29.00");
    EXPECT_HAS(detail, "** VOID **");
    EXPECT_EQ(Shown(journal, "fldCheck0"), u"1001");

    TypeIn(journal, "fldCheck0", QStringLiteral("1002"));
    TypeIn(journal, "fldCheck1", QStringLiteral("1001"));
    User.Expect(QStringLiteral("The ending check number you entered is less"));
    EXPECT_EQ(Preview(journal), QString());

    Window& summary = Choose("mnuPRJournal", {"Summary"});
    EXPECT_HAS(Preview(summary), "All employees 120.00 3,000.00");
    TypeIn(summary, "fldYear", QStringLiteral("1994"));
    User.Expect(QStringLiteral("Please enter a year for the summary."));
    EXPECT_EQ(Preview(summary), QString());

    EXPECT_HAS(Chosen("mnuPRCheckRegister"), "1001 03/05/2010 1 Ann Miller 1 823.50");
}

TEST_F(PayrollReportsTest, TheQuarterlyFederalTaxCountsEarlierQuartersAgainstTheWageBase) {
    User.Expect(QStringLiteral("No employees have been paid in the selected quarter."));
    EXPECT_EQ(Chosen("mnuPR941"), QString());

    // 6,800 are left below the wage base of 106,800, and nothing for the second employee.
    Pay({.Employee = "1", .Date = QDate(2010, 6, 30), .Pay = 100000_usd});
    Pay({.Employee = "1", .Date = QDate(2010, 7, 15), .Pay = 15000_usd});
    const int process = Pay({.Employee = "1", .Date = QDate(2010, 9, 15), .Pay = 5000_usd});
    AddItem("C1", "EC");
    Take(process, "C1", 100_usd); // no wages
    Pay({.Employee = "2", .Date = QDate(2010, 3, 31), .Pay = 110000_usd});
    Pay({.Employee = "2", .Date = QDate(2010, 9, 15), .Pay = 1000_usd});
    Window& quarter = Choose("mnuPR941");
    TypeIn(quarter, "fldDeposits", QStringLiteral("5000"));
    const QString report = Preview(quarter);
    EXPECT_HAS(report, "For the quarter ending September, 2010");
    EXPECT_HAS(report, "Number of employees 2");
    EXPECT_HAS(report, "other compensation 21,000.00");
    EXPECT_HAS(report, "Income tax withheld 2,100.00");
    EXPECT_HAS(report, "Taxable social security wages 6,800.00");
    EXPECT_HAS(report, "Social security tax at 12.40% 843.20");
    EXPECT_HAS(report, "Taxable Medicare wages and tips 21,000.00");
    EXPECT_HAS(report, "Medicare tax at 2.90% 609.00");
    EXPECT_HAS(report, "Net taxes 3,552.20");
    EXPECT_HAS(report, "Overpayment 1,447.80");
    // Both checks of one day: 6,000 at 10 + 12.4 + 2.9 percent
    EXPECT_HAS(report, "15 3,795.00 0.00 1,518.00");
    EXPECT_HAS(report, "Total 3,795.00 0.00 1,518.00");
    EXPECT_HAS(report, "Days less computed taxes (adjustment of social security taxes) 1,760.80");
}

TEST_F(PayrollReportsTest, WagesAboveTheUnemploymentBaseAreExempt) {
    clsPRStateTax state;
    state.AddNew();
    state.State = "IL";
    state.SUTID = "12-34";
    state.SUTEmployerRate = 3;
    state.SUTEmployeeCutoff = 9000_usd;
    state.SUTEmployerCutoff = 12000_usd;
    ASSERT_TRUE(state.Save());
    // 4,000 of the first 6,000 were earned in another state, and count too.
    Pay({.Employee = "1", .Date = QDate(2010, 5, 15), .Pay = 4000_usd, .State = "IN"});
    Pay({.Employee = "1", .Date = QDate(2010, 6, 15), .Pay = 2000_usd});
    Pay({.Employee = "1", .Date = QDate(2010, 7, 15), .Pay = 4000_usd});
    const int process = Pay({.Employee = "1", .Date = QDate(2010, 8, 15), .Pay = 4100_usd});
    AddItem("CAFE", "MD");
    clsPRDeduction plan; // which the state taxes
    ASSERT_TRUE(plan.Read("=", "CAFE"));
    plan.Taxable = Taxes::SUTA;
    ASSERT_TRUE(plan.Save());
    Take(process, "CAFE", 100_usd);
    Pay({.Employee = "2", .Date = QDate(2010, 3, 15), .Pay = 19500_usd});
    Pay({.Employee = "2", .Date = QDate(2010, 9, 15), .Pay = 500_usd});
    Pay({.Employee = "2", .Date = QDate(2010, 9, 16), .Pay = 700_usd, .Check = 0});

    Window& window = Choose("mnuPRQtrUnemployment", {"State"});
    Find<QComboBox>(window, "fldState").setCurrentText(QStringLiteral("Illinois"));
    const QString report = Preview(window);
    EXPECT_HAS(report, "Tax ID 12-34, rate 3.000%");
    EXPECT_HAS(report, "Ann Miller 1 2 14,100.00 8,100.00 2,100.00 6,000.00");
    EXPECT_HAS(report, "Ann Miller 2 1 20,000.00 500.00 500.00 0.00");
    EXPECT_HAS(report, "Tax at 3.000%: 180.00");
    Pay({.Employee = "3", .Date = QDate(2010, 9, 15), .Pay = 6000_usd});
    Pay({.Employee = "3", .Date = QDate(2010, 9, 16), .Pay = -500_usd}); // a correction
    const QString federal = Chosen("mnuPRQtrUnemployment", {"Federal"});
    EXPECT_HAS(federal, "14,000.00 8,000.00 7,000.00 1,000.00");
    EXPECT_HAS(federal, "5,500.00 5,500.00 0.00 5,500.00");
}

TEST_F(PayrollReportsTest, APastQuarterShowsWhatItWasCharged) {
    clsPRStateTax state;
    state.AddNew();
    state.State = "TX";
    state.SUTAccount = PayrollAccount;
    state.SUTEmployerRate = 3.703;
    state.SUTEmployerCutoff = 8000_usd;
    state.SUTEmployeeRate = 0.08;
    state.SUTEmployeeCutoff = 900000_usd;
    ASSERT_TRUE(state.Save());
    AddPayrollAccount();
    AddEmployee("3", "S", 15000_usd);
    const auto pay = [](const QDate& date) {
        clsPRHistory run;
        run.ReadUnprocessed();
        SetPayrollAccounts(run);
        run.PostDate = date;
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
        int next = NextPayrollCheck(run);
        PrintPayrollChecks(run, next);
        ASSERT_TRUE(ConfirmPayrollChecks(run, next));
    };
    pay({2010, 9, 15});
    pay({2010, 10, 15});
    state.SUTEmployerRate = 5;
    state.SUTEmployerCutoff = 9500_usd;
    ASSERT_TRUE(state.Save());
    const auto report = [&](const QDate& today) {
        ControlInfo().CompanyDate = today;
        ControlInfo().Save();
        Window& window = Choose("mnuPRQtrUnemployment", {"State"});
        Find<QComboBox>(window, "fldState").setCurrentText(QStringLiteral("Texas"));
        const QString shown = Preview(window);
        window.Close();
        Settle();
        return shown;
    };
    const QString third = report({2010, 9, 30}), fourth = report({2010, 12, 31});
    EXPECT_HAS(third, "15,000.00 15,000.00 7,000.00 8,000.00");
    EXPECT_HAS(third, "Tax at 3.703%: 296.24 Withheld from employees: 12.00 Total: 308.24");
    EXPECT_HAS(fourth, "Tax at 3.703%: 0.00 Withheld from employees: 12.00 Total: 12.00");
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "PR Time card header" SET "SUTA rate" = 0, "SUTA wage base" = 0)"));
    EXPECT_HAS(report({2010, 9, 30}), "Tax at 0.000%: 0.00"); // it was not set up yet
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Time card header" SET "SUTA kept" = 0)"));
    EXPECT_HAS(report({2010, 9, 30}), "Tax at 5.000%: 475.00"); // as for checks that did not keep it
}

TEST_F(PayrollReportsTest, TheQuartersAddUpToTheWagesOfTheYear) {
    const auto change = [](int process, const char* employee, const auto& change) {
        clsPRTimeCardHeader card;
        ASSERT_TRUE(card.Read("=", employee, process));
        change(card);
        ASSERT_TRUE(card.Save());
    };
    change(Pay({.Employee = "1", .Date = QDate(2010, 3, 31), .Pay = 100000_usd}), "1",
           [](auto& card) { card.x401k[ThisCard] = 0.4_usd; });
    Pay({.Employee = "1", .Date = QDate(2010, 6, 30), .Pay = 10000_usd});
    change(Pay({.Employee = "2", .Date = QDate(2010, 9, 15), .Pay = 500_usd}), "2", [](auto& card) {
        // Both taxes were typed as one sum.
        card.FICAWithholding[ThisCard] = card.EmployersFICA[ThisCard] = 38.25_usd;
        card.MedicareWithholding[ThisCard] = card.EmployersMedicare[ThisCard] = Money();
    });
    change(Pay({.Employee = "2", .Date = QDate(2010, 12, 15), .Pay = 700_usd}), "2", [](auto& card) {
        card.x401k[ThisCard] = 50_usd;
        for (auto* tax :
             {&card.FICAWithholding, &card.EmployersFICA, &card.MedicareWithholding, &card.EmployersMedicare})
            (*tax)[ThisCard] = Money(); // exempt
    });
    const struct {
        int Month;
        const char *Pay, *Security, *Medicare;
    } quarters[] = {{3, "99,999.60", "100,000.00", "100,000.00"},
                    {6, "10,000.00", "6,800.00", "10,000.00"},
                    {9, "500.00", "500.00", "500.00"},
                    {12, "650.00", "0.00", "0.00"}};
    for (const auto& quarter : quarters) {
        ControlInfo().CompanyDate = QDate(2010, quarter.Month, 20);
        ControlInfo().Save();
        const QString report = Chosen("mnuPR941");
        for (const auto& [line, wages] : {std::pair("other compensation ", quarter.Pay),
                                          {"social security wages ", quarter.Security},
                                          {"Medicare wages and tips ", quarter.Medicare}})
            EXPECT_TRUE(report.contains(QLatin1String(line) + QLatin1String(wages) + u'\n'))
                << qPrintable(report);
    }
    const QString year = Chosen("mnuPRTaxSummary");
    EXPECT_HAS(year,
               "Federal wages 1,150.00 Social security wages 500.00 Medicare wages 500.00 401(k) 50.00");
    EXPECT_HAS(
        year,
        "Federal wages 111,149.60 Social security wages 107,300.00 Medicare wages 110,500.00 401(k) 50.40");
}

TEST_F(PayrollReportsTest, DeductionsPaysAndContributionsStandSideBySide) {
    for (const auto& [code, function] :
         {std::pair{"D1", "MD"}, {"D2", "MD"}, {"P1", "MP"}, {"C1", "EC"}, {"C2", "EC"}, {"C3", "EC"}})
        AddItem(code, function);
    const int first = Pay({.Employee = "1", .Date = QDate(2010, 9, 1), .Pay = 1000_usd, .Check = 1001});
    const int second = Pay({.Employee = "1", .Date = QDate(2010, 9, 8), .Pay = 1000_usd, .Check = 1002});
    for (const char* code : {"D1", "D2", "P1", "C1", "C2", "C3"}) Take(first, code, 10_usd);
    Take(first, "D1", 2.5_usd, 7);
    Take(second, "D2", 4_usd);

    const QString report = Chosen("mnuPRDeductionHistory");
    EXPECT_HAS(report,
               "Item D1 12.50 Item P1 10.00 Item C1 10.00\nItem D2 10.00 Item C2 10.00\nItem C3 10.00");
    EXPECT_HAS(report, "Check 1002 09/08/2010\nItem D2 4.00");
    EXPECT_HAS(report, "All employees 26.50 10.00 30.00");
    EXPECT_HAS(Chosen("mnuPRDeductionHistory", {"Summary"}), "1 Ann Miller 1 26.50 10.00 30.00");
    EXPECT_HAS(Chosen("mnuPRHistory"), "Item D1 12.50");
    Window& history = Choose("mnuPRHistory", {"&These Checks"});
    User.Expect(QStringLiteral("Please enter the numbers of the checks."));
    EXPECT_EQ(Preview(history), QString());

    Window& window = Choose("mnuPRDeductionHistory");
    Find<RangeButton>(window, "btnDeductions").SetList(QStringLiteral("ZZZ"));
    User.Expect(QStringLiteral("There were no items in the range you specified."));
    EXPECT_EQ(Preview(window), QString());
}

TEST_F(PayrollReportsTest, TheCertifiedPayrollTellsTheHoursOfEachDay) {
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "1"));
    employee.VarRate = true;
    employee.City = "Chatham";
    employee.State = "IL";
    ASSERT_TRUE(employee.Save());
    for (const char* code : {"1", "2"}) {
        const int process = Pay({.Employee = code, .Date = QDate(2010, 9, 15), .Pay = 1000_usd});
        clsPRHistory run;
        ASSERT_TRUE(run.Read("=", process));
        run.PayrollPeriodStartDate = QDate(2010, 9, *code == '1' ? 6 : 1); // the second is of the office
        run.PayrollPeriodEndDate = QDate(2010, 9, *code == '1' ? 12 : 15);
        ASSERT_TRUE(run.Save());
        clsPRTimeCardHeader card;
        ASSERT_TRUE(card.Read("=", code, process));
        for (const auto& [day, regular, overtime] :
             {std::tuple{1, 8.0, 1.0}, {1, 2.0, 0.0}, {7, 4.0, 0.0}, {0, 5.0, 2.0}}) {
            clsPRTimeCardDetail& line = card.Detail.Add();
            line.Job = "200";
            if (qstrcmp(code, "1") == 0) {
                line.Craft = "CARP";
                line.Day = short(day);
            }
            line.RegularHours = regular;
            line.OvertimeHours = overtime;
            line.RegularPay = AtoC(regular * 20);
            line.OvertimePay = AtoC(overtime * 30);
        }
        ASSERT_TRUE(card.Save());
    }
    Window& window = Choose("mnuPRCertifiedPayroll");
    TypeIn(window, "fldDate0", QStringLiteral("09/13/2010"));
    TypeIn(window, "fldDate1", QStringLiteral("09/19/2010"));
    const QString report = Preview(window);
    EXPECT_HAS(report, "Work of 09/06/2010 to 09/12/2010");
    EXPECT_HAS(report, "1 Ann Miller 1 / Chatham, IL");
    // The line without a day adds its pay alone, and its hours are named.
    EXPECT_HAS(report, "Hours without a day are left out: Ann Miller 1 (7.00)\n");
    EXPECT_HAS(report, "CARP Regular 10.00 4.00 14.00 20.00 380.00\nOvertime 1.00 1.00 30.00 90.00");
    EXPECT_HAS(report, "Gross 1,000.00 Federal 100.00 FICA, Medicare 76.50 State 0.00 Other 0.00 Net 823.50");
    EXPECT_HAS_NOT(report, "Ann Miller 2");
    employee.VarRate = false; // a foreman by now
    ASSERT_TRUE(employee.Save());
    EXPECT_HAS(Preview(window), "CARP Regular 10.00 4.00 14.00 20.00 380.00");
    ASSERT_TRUE(employee.Delete());
    const QString former = Preview(window); // known by the number alone
    EXPECT_HAS(former, "CARP Regular 10.00 4.00 14.00 20.00 380.00");
    EXPECT_HAS(former, "Total 1 ");
    EXPECT_HAS_NOT(former, "Ann Miller");

    TypeIn(window, "fldDate1", QStringLiteral("09/12/2010"));
    User.Expect(QStringLiteral("The ending check date you entered is less than the beginning check date."));
    EXPECT_EQ(Preview(window), QString());
    TypeIn(window, "fldDate1", QStringLiteral("09/14/2010"));
    User.Expect(QStringLiteral("No variable rate employees were paid during the specified week."));
    EXPECT_EQ(Preview(window), QString());
}

// Somebody quits in the middle of a week on public work.
TEST_F(PayrollReportsTest, ACheckByHandReachesTheCertifiedPayrollAndTheStatesReport) {
    AddPayrollAccount();
    SetPayrollPeriod(QDate(2010, 9, 15), QDate(2010, 9, 4), QDate(2010, 9, 10));
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "1"));
    employee.VarRate = true;
    ASSERT_TRUE(employee.Save());
    clsPRCraft craft;
    craft.AddNew();
    craft.Craft = "CARP";
    ASSERT_TRUE(craft.Save());
    const auto enterStateTax = [](std::initializer_list<const char*> accounts) {
        auto& window = OpenWindow<frmPRStateTax>();
        TypeIn(window, "fldState", "TX");
        Press(Qt::Key_Tab);
        for (const char* account : accounts) TypeIn(window, account, "21000");
        Click(window, "btnSave");
        Click(window, "btnExit");
    };
    enterStateTax({"fldTaxAccount"});

    frmPRManualCheck& window = OpenWindow<frmPRManualCheck>();
    TypeIn(window, "fldCheck", "7001");
    TypeIn(window, "fldPayee", "1");
    Click(window, "btnNext");
    Find<EntryGrid>(window, "gridPR").FocusHere();
    for (const char* cell : {"200", "100", "21000", "10", "", "carp"}) {
        Type(QString::fromLatin1(cell));
        Press(Qt::Key_Tab);
    }
    User.Expect("\"Thr\" is not a day of the week.");
    for (const char* day : {"Thr", "tu"}) {
        Type(QString::fromLatin1(day));
        Press(Qt::Key_Tab);
    }
    Picture(window, "check-variable");
    Click(window, "btnNext");
    for (const auto& [figure, typed] :
         {std::pair("fldRegularHours", "10"), {"fldRegularPay", "300"}, {"fldSUT", "0.46"}, {"fldSDI", "2"}})
        TypeIn(window, figure, QString::fromLatin1(typed));
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "txtTotalDeductions"), u"$2.46");
    Picture(window, "check-unemployment");
    Click(window, "btnNext");
    Click(window, "chkPrint");
    User.Expect("Change the check amount to equal the net pay?", AnswerYes);
    User.Expect(
        "Unemployment tax of TX: no account\nDisability insurance of TX: no account\n\nPlease enter them in "
        "the menu Payroll under \"State Tax\".");
    Click(window, "btnNext");
    enterStateTax({"fldSUTAccount", "fldSDIAccount"});
    Click(window, "btnNext");
    Click(window, "btnNext");
    EXPECT_EQ(
        CompanyDatabase().QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings")")).ToMoney(),
        Money());

    Window& certified = Choose("mnuPRCertifiedPayroll");
    TypeIn(certified, "fldDate0", QStringLiteral("09/13/2010"));
    TypeIn(certified, "fldDate1", QStringLiteral("09/19/2010"));
    EXPECT_HAS(Preview(certified), "CARP Regular 10.00 10.00 30.00 300.00");

    // What he has worked since is paid on the same day.
    clsPRHistory run;
    ASSERT_TRUE(run.Read("=", Pay({.Employee = "1", .Date = QDate(2010, 9, 15), .Pay = 180_usd})));
    run.PayrollPeriodStartDate = QDate(2010, 9, 11);
    run.PayrollPeriodEndDate = QDate(2010, 9, 17);
    ASSERT_TRUE(run.Save());
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", run.Process()));
    clsPRTimeCardDetail& line = card.Detail.Add();
    line.Job = "200";
    line.Craft = "CARP";
    line.Day = 3;
    line.RegularHours = 6;
    line.RegularPay = 180_usd;
    ASSERT_TRUE(card.Save());
    const QString weeks = Preview(certified);
    EXPECT_HAS(weeks,
               "Pay period from 09/04/2010\n1 Ann Miller 1\nState exemptions: 0\nCARP Regular 10.00 10.00");
    EXPECT_HAS(weeks,
               "Pay period from 09/11/2010\n1 Ann Miller 1\nState exemptions: 0\nCARP Regular 6.00 6.00");
    EXPECT_HAS(weeks, "Gross 180.00 Federal 18.00");

    Window& state = Choose("mnuPRQtrUnemployment", {"State"});
    Find<QComboBox>(state, "fldState").setCurrentText(QStringLiteral("Texas"));
    EXPECT_HAS(Preview(state), "Withheld from employees: 0.46");
}

TEST_F(PayrollReportsTest, TimeCardsAreListedBeforeAndAfterTheirCalculation) {
    User.Expect(QStringLiteral("There are no unprocessed time cards on file."));
    Window& window = Choose("mnuPRTimeCardReport");
    EXPECT_EQ(Preview(window), QString());
    AddPayrollAccount();
    TypeTimeCard("1", {{"200", 38, 2, "", 2}});
    EXPECT_HAS(Preview(window), "Mon 200");
    Choose("mnuPRTimeCardReport", {"Show time &cards processed but no check printed."});
    User.Expect(QStringLiteral("There are no processed time cards on file."));
    EXPECT_EQ(Preview(*OpenWindows().last()), QString());
}

TEST_F(PayrollReportsTest, APartOfThePeopleIsNamedBelowTheTitle) {
    AddItem("D1", "MD");
    const int process = Pay({.Employee = "1", .Date = QDate(2010, 9, 1), .Pay = 1000_usd, .Check = 1001});
    Take(process, "D1", 10_usd);
    Pay({.Employee = "2", .Date = QDate(2010, 9, 1), .Pay = 1000_usd, .Check = 1002});
    AddPayrollAccount();
    TypeTimeCard("1", {{"200", 38, 2, "", 2}});
    for (const char* command : {"mnuPRTaxSummary", "mnuPRJournal", "mnuPRCheckRegister", "mnuPRHistory",
                                "mnuPRDeductionHistory", "mnuPRTimeCardReport"}) {
        SCOPED_TRACE(command);
        Window& window = Choose(command);
        if (qstrcmp(command, "mnuPRTaxSummary") == 0) TypeIn(window, "fldYear", "2010");
        EXPECT_HAS_NOT(Preview(window), "Employees 1");
        Find<RangeButton>(window, "btnEmployees").SetList(QStringLiteral("1"));
        EXPECT_HAS(Preview(window), "\nEmployees 1\n");
        window.Close();
        Settle();
    }
    Window& history = Choose("mnuPRHistory", {"&These Checks"});
    TypeIn(history, "fldCheck0", "1001");
    TypeIn(history, "fldCheck1", "1001");
    EXPECT_HAS(Preview(history), "\nChecks 1001 to 1001\n");
    Window& items = Choose("mnuPRDeductionHistory");
    Find<RangeButton>(items, "btnDeductions").SetList(QStringLiteral("D1"));
    EXPECT_HAS(Preview(items), "\nDeductions/Pays/Contributions D1\n");
}

TEST_F(PayrollReportsTest, TheChecksOfSomebodyWhoLeftArePrintedAlone) {
    Pay({.Employee = "2", .Date = QDate(2010, 9, 1), .Pay = 1000_usd});
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "2"));
    employee.EmployeeType = "I";
    ASSERT_TRUE(employee.Save());
    for (const char* other : {"4", "5", "6"}) AddEmployee(other, "H", 25_usd);
    Window& window = Choose("mnuPRHistory");
    WhenOpens<Window>([&](Window& ranges) {
        auto& list = Find<QTreeWidget>(ranges, "lstEmployee");
        EXPECT_EQ(list.topLevelItemCount(), 4);
        for (int row : {0, 1, 2}) list.topLevelItem(row)->setSelected(true);
        EXPECT_EQ(Shown(ranges, "fldEmployee"), u"1, 4, 5"); // 1-5 would be 2 as well
        TypeIn(ranges, "fldEmployee", "3");
        User.Expect("3 is not in the list.");
        Click(ranges, "btnOK");
        TypeIn(ranges, "fldEmployee", "2");
        for (const char* chosen : {"1, 2", "2"}) { // another one is added, and taken off
            QTest::mouseClick(list.viewport(), Qt::LeftButton, Qt::ControlModifier,
                              list.visualItemRect(list.topLevelItem(0)).center());
            EXPECT_EQ(Shown(ranges, "fldEmployee"), QLatin1String(chosen));
        }
        Click(ranges, "btnOK");
    });
    Click(window, "btnEmployees");
    EXPECT_HAS(Preview(window), "Ann Miller 2");

    ASSERT_TRUE(employee.Delete()); // the checks stay
    for (const char* command : {"mnuPRJournal", "mnuPRCheckRegister", "mnuPRHistory"}) {
        Window& report = Choose(command);
        Find<RangeButton>(report, "btnEmployees").SetList(QStringLiteral("1-9"));
        EXPECT_HAS(Preview(report), " 09/01/2010 2 ");
    }
}

TEST_F(PayrollReportsTest, PeopleTheirItemsAndTheirTaxesAreListed) {
    AddItem("D1", "MD");
    clsPRDeduction().AssignDeduction(QStringLiteral("1"), {QStringLiteral("D1")});
    EXPECT_HAS(Chosen("mnuPRAddDeductionsReport", {"Show employee assignments"}), "1 Ann Miller 1");
    EXPECT_HAS_NOT(Chosen("mnuPRAddDeductionsReport"), "Ann Miller");
    EXPECT_HAS(Chosen("mnuPREmployeeReport"), "D1 Item D1");
    EXPECT_HAS(Chosen("mnuPREmployeeReport", {"Names and addresses only"}), "2 Ann Miller 2");

    User.Expect(QStringLiteral("Please select a year"));
    EXPECT_EQ(Chosen("mnuPRTaxSummary"), QString());
    Pay({.Employee = "1", .Date = QDate(2009, 12, 31), .Pay = 9000_usd});
    Pay({.Employee = "1", .Date = QDate(2010, 9, 1), .Pay = 1000_usd});
    EXPECT_HAS(Chosen("mnuPRTaxSummary"), "All employees 1,000.00 100.00 62.00 14.50");
}
