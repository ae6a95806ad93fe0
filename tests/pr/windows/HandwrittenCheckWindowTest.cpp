/*
 * Goes through the window for handwritten checks page by page, from the check number and payee to
 * the recorded check. The fixture provides an hourly and a salaried employee, a payroll period and
 * one deduction. Leaving the page with the pay stores the check as a time card with a payroll run,
 * so going back, cancelling and printing all work on records that exist already. Later tests let a
 * colleague block the database at a chosen moment, to see what the window still knows and allows
 * afterwards. Messages must be queued before the click that raises them, in the order in which
 * they come.
 */
#include "Hurried.h"
#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "pr/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRStateTax.h"
#include "pr/windows/frmPRCalculate.h"
#include "pr/windows/frmPRManualCheck.h"
#include "pr/windows/frmPRPrintChecks.h"
#include "shared/Colleagues.h"

namespace {

class HandwrittenCheckWindowTest : public WindowTest {
protected:
    HandwrittenCheckWindowTest() {
        AddPayrollAccount();
        // Employee 1 is paid by the hour and has to have hours for his pay. Employee 2 has a
        // salary of 1000.00 a period, against which the tests compare the pay of a check.
        AddEmployee("1", "H", 25_usd);
        AddEmployee("2", "S", 1000_usd);
        // The period runs from September 4 to 10, with the 15th as the date of the payroll. The
        // window offers these dates, and a test changes the end date against this start.
        SetPayrollPeriod(QDate(2010, 9, 15), QDate(2010, 9, 4), QDate(2010, 9, 10));
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = "DUES";
        item.Name = "Union dues";
        item.Func = "MD";
        item.Taxable = Taxes::All;
        item.CreditAccount = PayrollAccount;
        EXPECT_TRUE(item.Save());
    }
    static int Cards() { return clsPRTimeCardHeader().RecordCount(); }

    // One of 500.00, up to the last page, where "Finished" does what was chosen
    frmPRManualCheck& EnterCheck(const char* choice) {
        CompanyDatabase().Execute(QStringLiteral(R"(INSERT INTO "PR State Tax" (State) VALUES ('TX'))"));
        frmPRManualCheck& window = OpenWindow<frmPRManualCheck>();
        TypeIn(window, "fldCheck", "7001");
        TypeIn(window, "fldPayee", "2");
        // The second click passes the page with the hours, which a salaried employee may leave
        // empty.
        for (int page = 0; page < 2; ++page) Click(window, "btnNext");
        TypeIn(window, "fldRegularPay", "500");
        Click(window, "btnNext");
        Click(window, choice);
        // No amount was typed on the first page, so it differs from the net pay and leaving this
        // page asks about it.
        User.Expect("Change the check amount to equal the net pay?", AnswerYes);
        Click(window, "btnNext");
        return window;
    }
};

} // namespace

TEST_F(HandwrittenCheckWindowTest, APayrollWhoseChecksAreNotPrintedIsTakenBackIfWanted) {
    CompanyDatabase().Execute(QStringLiteral(R"(INSERT INTO "PR State Tax" (State) VALUES ('TX'))"));
    clsGLAccount bank;
    bank.AddNew();
    bank.Account = 10150;
    bank.AccountType = "P";
    ASSERT_TRUE(bank.Save());
    TypeTimeCard("1", {{"", 40}});
    clsPRHistory run;
    run.ReadUnprocessed();
    run.PostDate = QDate(2010, 9, 20);
    run.PayrollPeriodStartDate = QDate(2010, 9, 11);
    run.PayrollPeriodEndDate = QDate(2010, 9, 17);
    run.PayrollCashAccount = 10150;
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
    // Does what the menu does: the condition is asked first and may bring up a message or a
    // question, and only if it holds is the command run. The result tells whether a window opened.
    const auto open = [] {
        if (ConditionOf("mnuPRManualCheck")) CommandOf("mnuPRManualCheck")();
        return !OpenWindows().isEmpty();
    };
    {
        // Counts the questions while it exists. One is asked about the payroll whose checks are
        // not printed, and the answer given here keeps the window from opening. The block ends it
        // before User has to answer again.
        const Hurried enter;
        EXPECT_FALSE(open());
        EXPECT_EQ(enter.Asked.size(), 1);
    }
    ReportTray paper;
    int next = 1001;
    // From here on the checks are on paper but not confirmed. The payroll can no longer be taken
    // back by a question, so the window is refused until they are cancelled.
    PrintPayrollChecks(run, next);
    User.Expect("The checks of the last payroll are not confirmed yet.");
    EXPECT_FALSE(open());
    TypeTimeCard("1", {{"", 8}}); // of the next week
    CancelPayrollChecks(run);
    // Taking the payroll back returns its 40 hours to a time card. Employee 1 has a new card with
    // 8 hours by now, so the user has to agree that the two become one.
    User.Expect("These time cards will have both:\n\nAnn Miller 1: 8.00 hours and 40.00", AnswerYes);
    ASSERT_TRUE(open());
    EXPECT_EQ(Cards(), 1); // the salary has none
    frmPRManualCheck& window = OpenWindow<frmPRManualCheck>();
    TypeIn(window, "fldPayee", "1");
    Click(window, "btnNext");
    // The 8 hours typed later and the 40 taken back are on one card, 48.00 in all.
    EXPECT_TRUE(Shown(window, "txtOptional").contains(u"a time card with 48.00 hours"));
    User.Expect("Cancel this check?", AnswerYes);
    Click(window, "btnCancel");
    frmPRPrintChecks& checks = OpenWindow<frmPRPrintChecks>();
    EXPECT_TRUE(Shown(checks, "txtNoChecks").startsWith(u"The last payroll was taken back."));
    Picture(checks, QStringLiteral("printchecks-taken-back"));
    Click(checks, "btnCancel");
    frmPRCalculate& payroll = OpenWindow<frmPRCalculate>();
    // The three dates are joined without a separator. They are those of the payroll taken back,
    // not those set by the fixture, so that it can be calculated again as it was.
    EXPECT_EQ(Shown(payroll, "ddDate0") + Shown(payroll, "ddDate1") + Shown(payroll, "ddDate2"),
              u"09/20/201009/11/201009/17/2010");
    EXPECT_TRUE(Shown(payroll, "dcPR").startsWith(u"10150"));
}

TEST_F(HandwrittenCheckWindowTest, TheCardThatWaitsAndTheSalaryAreTold) {
    CompanyDatabase().Execute(QStringLiteral(R"(INSERT INTO "PR State Tax" (State) VALUES ('TX'))"));
    for (const char* employee : {"1", "2"}) TypeTimeCard(employee, {{"", 40}});
    ReportTray printer;
    frmPRManualCheck& window = OpenWindow<frmPRManualCheck>();
    TypeIn(window, "fldCheck", "7001");
    TypeIn(window, "fldPayee", "1");
    Click(window, "btnNext");
    const QString waits =
        QStringLiteral("Ann Miller 1 also has a time card with 40.00 hours.  The next payroll pays them.");
    EXPECT_TRUE(Shown(window, "txtOptional").contains(waits)) << qPrintable(Shown(window, "txtOptional"));
    Picture(window, "check-waiting");
    Click(window, "btnNext");
    TypeIn(window, "fldRegularPay", "1000");
    Click(window, "btnNext");
    // Employee 1 is paid by the hour, so whether the check includes his salary is no question. He
    // is told instead to go back and enter the hours, as there is pay without any.
    EXPECT_FALSE(Find(window, "chkSalary").isEnabled());
    EXPECT_TRUE(Shown(window, "txtWithoutHours").endsWith(u"go back and enter those hours, for the jobs."));
    for (int page = 3; page > 0; --page) Click(window, "btnBack");
    TypeIn(window, "fldPayee", "2");
    for (int page = 0; page < 3; ++page) Click(window, "btnNext");
    Click(window, "chkSalary"); // a bonus
    // With the box set to No, the full 1000.00 is a payment besides the salary, so there is
    // nothing to say about an advance.
    EXPECT_EQ(Shown(window, "txtAdvance"), "");
    Click(window, "btnBack");
    TypeIn(window, "fldRegularPay", "500");
    Click(window, "btnNext");
    // 500.00 is less than the salary of 1000.00 and may be an advance. The text warns that the
    // next payroll does not subtract it.
    EXPECT_TRUE(Shown(window, "txtAdvance").startsWith(u"The next payroll pays the whole salary."));
    Picture(window, "check-advance");
    Click(window, "btnBack");
    TypeIn(window, "fldRegularPay", "1000");
    Click(window, "btnNext");
    // The choice made before the two changes of the amount is kept. Returning to 1000.00 must not
    // tick the box again by itself.
    EXPECT_EQ(Shown(window, "chkSalary"), "No");
    // One day before the start of the period, September 4. Next asks about the amount first and
    // refuses the dates after that, so the two messages are queued in this order.
    TypeIn(window, "fldEnd", "9/3/2010");
    User.Expect("Change the check amount to equal the net pay?", AnswerYes);
    User.Expect("The start date must be on or before the end date.");
    Click(window, "btnNext");
    EXPECT_EQ(Focus()->objectName(), "fldStart");
    TypeIn(window, "fldEnd", "9/17/2010");
    Click(window, "chkPrint");
    Click(window, "btnNext");
    EXPECT_FALSE(Shown(window, "txtOutcome").contains(u"time card")); // which stays
    Click(window, "btnNext");
    clsPRHistory run;
    ASSERT_TRUE(run.MoveLast());
    // The box said No, so this run does not count as having paid the salaries, and the next
    // payroll still pays them.
    EXPECT_FALSE(run.IncludeSalaried());
    EXPECT_EQ(run.PayrollPeriodEndDate(), QDate(2010, 9, 17));

    frmPRManualCheck& part = OpenWindow<frmPRManualCheck>();
    TypeIn(part, "fldPayee", "2");
    for (int page = 0; page < 2; ++page) Click(part, "btnNext");
    TypeIn(part, "fldRegularPay", "500");
    Click(part, "btnNext");
    Click(part, "chkPrint");
    User.Expect("Change the check amount to equal the net pay?", AnswerYes);
    Click(part, "btnNext");
    // 500.00 of 1000.00 again, but now with the box left as it was offered. The last page then
    // points to the help on advances.
    EXPECT_TRUE(Shown(part, "txtOutcome").endsWith(u"see \"An advance on a salary\" in the help."));
    Picture(part, "check-advance-recorded");
    Click(part, "btnNext");
}

TEST_F(HandwrittenCheckWindowTest, AClerkChangesHisMind) {
    clsPRStateTax state;
    state.AddNew();
    state.State = "TX";
    state.Save();
    ReportTray printer;
    frmPRManualCheck& window = OpenWindow<frmPRManualCheck>();
    TypeIn(window, "fldCheck", QStringLiteral("7001"));
    // The name is found whatever its case. The number behind it tells the two employees called Ann
    // Miller apart.
    TypeIn(window, "fldPayee", QStringLiteral("ann miller 1"));
    TypeIn(window, "fldAmount", QStringLiteral("800"));
    Press(Qt::Key_Tab);
    Picture(window, QStringLiteral("check0"));
    Click(window, "btnNext");

    Type(QStringLiteral("\t\t"));
    auto& lines = Find<QTableView>(window, "gridPR");
    ASSERT_TRUE(lines.isVisible());
    // The column is looked up by its name, so the test does not depend on where the grid shows it.
    window.Grids()[0]->GoTo(*window.Grids()[0]->FindColumn(QStringLiteral("Account")));
    Type(QStringLiteral("21000\t"));
    // A line with an account but no hours is refused, and the focus goes to where the hours
    // belong. The 40 is typed there without a click.
    User.Expect("Please enter regular or overtime hours.");
    Click(window, "btnNext");
    Type(QStringLiteral("40\t"));
    Picture(window, QStringLiteral("check1"));
    Click(window, "btnNext");

    Type(QStringLiteral("40\t1000\t"));
    TypeIn(window, "fldFederal", QStringLiteral("123.50"));
    TypeIn(window, "fldFICA", QStringLiteral("62"));
    TypeIn(window, "fldMedicare", QStringLiteral("14.50"));
    window.Grids()[1]->FocusHere();
    Type(QStringLiteral("10\t"));
    // 1000.00 less 123.50, 62.00, 14.50 and the 10.00 of dues is 790.00. The difference is taken
    // against the 800.00 of the first page, hence -10.00.
    EXPECT_EQ(Shown(window, "txtNetPay"), QStringLiteral("$790.00"));
    EXPECT_EQ(Shown(window, "txtDifference"), QStringLiteral("-$10.00"));
    Picture(window, QStringLiteral("check2"));
    Click(window, "btnNext");
    Picture(window, QStringLiteral("check3"));
    User.Expect("Change the check amount to equal the net pay?", AnswerYes);
    Click(window, "btnNext");
    Picture(window, QStringLiteral("check4"));
    // The check is stored already when the page with the pay is left, before anything is printed
    // or finished.
    EXPECT_EQ(Cards(), 1);

    // The check is for somebody else, and on another form.
    for (int page = 4; page > 0; --page) Click(window, "btnBack");
    // The Yes above wrote the net pay back to the first page, so the amount and the net pay agree
    // from here on.
    EXPECT_EQ(Shown(window, "fldAmount"), QStringLiteral("$790.00"));
    TypeIn(window, "fldPayee", QStringLiteral("9"));
    User.Expect("Please select an employee from the list.");
    Click(window, "btnNext");
    EXPECT_TRUE(Find(window, "fldPayee").isVisible());
    TypeIn(window, "fldPayee", QStringLiteral("2"));
    // The four pages are passed without a question, because the amount equals the net pay now. The
    // pay entered for the first payee is kept for the second.
    for (int page = 0; page < 4; ++page) Click(window, "btnNext");
    // The number on the printed form replaces the 7001 of the first page, in the print as well as
    // in the stored card.
    TypeIn(window, "fldPrintedNumber", QStringLiteral("7002"));
    Click(window, "btnNext");
    Picture(window, QStringLiteral("check5"));
    ASSERT_EQ(printer.Printed.size(), 1);
    EXPECT_TRUE(printer.Printed[0].contains(QStringLiteral("Ann Miller 2")));
    EXPECT_TRUE(printer.Printed[0].contains(QStringLiteral("7002")));
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.MoveFirst());
    EXPECT_EQ(card.Check(), 7002);
    EXPECT_TRUE(card.Printed());
    {
        // The check is on paper now, so cancelling asks first. The answer given here must leave
        // the stored check in place.
        const Hurried enter;
        Click(window, "btnCancel");
        EXPECT_EQ(enter.Asked.size(), 1);
    }
    EXPECT_EQ(Cards(), 1);
    User.Expect("Please choose whether your check printed correctly.");
    Click(window, "btnNext");
    Click(window, "optPrinted0");
    Click(window, "btnNext");
    Picture(window, QStringLiteral("check6"));
    // A card typed by somebody else while this window is open. Finishing notices it and tells that
    // its 40 hours would be paid a second time.
    TypeTimeCard("2", {{"", 40}});
    Click(window, "btnNext");
    EXPECT_TRUE(Shown(window, "txtOutcome").endsWith(u"take those hours off that time card afterwards."));
    // With the typed card out of the way, MoveFirst below finds the card of the check.
    EXPECT_TRUE(card.Read("=", "2") && card.Delete());
    Picture(window, QStringLiteral("check7"));
    Click(window, "btnNext");
    EXPECT_TRUE(OpenWindows().isEmpty());
    card.MoveFirst();
    EXPECT_TRUE(card.Posted());

    // Another one is begun, recorded, and given up.
    frmPRManualCheck& next = OpenWindow<frmPRManualCheck>();
    // One more than the highest number used, which is the 7002 of the form and not the 7001 that
    // was typed first.
    EXPECT_EQ(Shown(next, "fldCheck"), QStringLiteral("7003"));
    TypeIn(next, "fldCheck", QStringLiteral("7002"));
    User.Expect("Check number 7002 has already been used.");
    Press(Qt::Key_Tab);
    TypeIn(next, "fldCheck", QStringLiteral("7003"));
    TypeIn(next, "fldPayee", QStringLiteral("ann miller 2"));
    for (int page = 0; page < 2; ++page) Click(next, "btnNext");
    TypeIn(next, "fldRegularPay", QStringLiteral("500"));
    Click(next, "btnNext");
    User.Expect("Change the check amount to equal the net pay?", AnswerYes);
    Click(next, "btnNext");
    // Unfinished as it is, the second check is already stored next to the first. Giving it up has
    // to remove it again, which brings the count back to 1.
    EXPECT_EQ(Cards(), 2);
    User.Expect("you will not record ANY information about this check", AnswerYes);
    Click(next, "btnCancel");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(Cards(), 1);
}

TEST_F(HandwrittenCheckWindowTest, AnEmployeeWhoseTaxesWereCorrectedMeanwhileIsPaid) {
    clsPREmployee employee;
    employee.Read("=", "2");
    // Employee 2 has no filing for CA, which makes the window refuse the check until his record is
    // completed behind its back.
    employee.WorkingState = "CA";
    ASSERT_TRUE(employee.Save());
    CompanyDatabase().Execute(QStringLiteral(R"(INSERT INTO "PR State Tax" (State) VALUES ('CA'))"));
    frmPRManualCheck& window = OpenWindow<frmPRManualCheck>();
    TypeIn(window, "fldCheck", "7001");
    TypeIn(window, "fldPayee", "2");
    TypeIn(window, "fldAmount", "1000");
    for (int page = 0; page < 2; ++page) Click(window, "btnNext");
    TypeIn(window, "fldRegularPay", "1000");
    Click(window, "btnNext");
    User.Expect("Please enter a state filing status for Ann Miller 2 in CA.");
    Click(window, "btnNext");
    clsPRStateExemptions& filed = employee.StateExemptions.Add();
    filed.State = "CA";
    filed.Status = "M1";
    // The check of 1000.00 is now less than the stored rate. The run must still count as including
    // the salary, as it was the whole one when the check was entered.
    employee.PayRate = 1100_usd; // from the next period on
    ASSERT_TRUE(employee.Save());
    // Nothing was typed in the window since the refusal. That it goes on now shows that the
    // employee is read again on each try and not kept from the first.
    Click(window, "btnNext");
    EXPECT_EQ(Cards(), 1);
    clsPRHistory run;
    ASSERT_TRUE(run.ReadUnprocessed());
    EXPECT_TRUE(run.IncludeSalaried()) << "else the next payroll pays the salary again";
}

TEST_F(HandwrittenCheckWindowTest, WhoCanFinishNothingMoreCanCloseIt) {
    frmPRManualCheck& window = EnterCheck("chkPrint");
    // While this lock is held the check cannot be finished elsewhere, and closing the window is
    // refused in favour of Finished.
    ASSERT_TRUE(window.Lock.Take("M05S2F03"));
    User.Expect("Please press Finished to record this check.");
    window.Close();
    // From now on finishing fails with this message too. A window that could neither finish nor
    // close would hold the user forever, so the next Close has to work.
    Colleagues().ReturnToWork = [] { return QStringLiteral("The books were replaced."); };
    User.Expect("The books were replaced.");
    Click(window, "btnNext");
    window.Close();
    // The hook belongs to Colleagues() and not to the window, so it outlives it and has to be
    // emptied here.
    Colleagues().ReturnToWork = {};
    Settle();
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(HandwrittenCheckWindowTest, WhatCouldNotBeFinishedIsFinishedLater) {
    const ReportTray printer;
    BusyColleague bob;
    frmPRManualCheck& window = EnterCheck("chkPrint");
    bob.StandsStill();
    // The one click below runs into the colleague twice, and both messages are cancelled. The
    // window must stay open, so that the same button finishes the check once he is done.
    for (int i = 0; i < 2; ++i) User.Expect(InUse, AnswerCancel);
    Click(window, "btnNext");
    bob.Ends();
    Click(window, "btnNext");
    EXPECT_TRUE(OpenWindows().isEmpty());
    clsPRTimeCardHeader card;
    EXPECT_TRUE(card.MoveFirst() && card.Posted());
}

// Else its number counts as used, and it as a payroll that waits for its checks.
TEST_F(HandwrittenCheckWindowTest, TheWindowKnowsTheCheckThatItHasJustStoredWithoutReadingIt) {
    const ReportTray printer;
    BusyColleague bob;
    // The colleague steps in right after this statement has run, so the text has to be the one
    // that the window's code sends.
    bob.StandsStillAfter(R"(SELECT count(*) FROM "PR History")");
    frmPRManualCheck& window = EnterCheck("optReach1"); // in payroll only
    // The third argument runs when the message comes up. The colleague is gone before the next
    // click, so only one attempt fails.
    User.Expect(InUse, AnswerCancel, [&] { bob.Ends(); });
    Click(window, "btnNext"); // to print it
    Click(window, "btnBack");
    Click(window, "btnNext"); // stores it anew
    Click(window, "btnNext");
    EXPECT_TRUE(Find(window, "optPrinted0").isVisible());
    // Storing the check anew replaced the first card. A second one would mean that the employee is
    // paid twice.
    EXPECT_EQ(Cards(), 1);
}

TEST_F(HandwrittenCheckWindowTest, WhatFailsOnceItIsRecordedIsToldWithThat) {
    const ReportTray printer;
    BusyColleague bob;
    frmPRManualCheck& window = EnterCheck("chkPrint");
    // This statement comes after the check is recorded. The failure is therefore told together
    // with the news that the work is saved, and the window closes instead of offering to record it
    // again.
    bob.StandsStillAfter(R"(SELECT max("Starting check") FROM "PR History")");
    User.Expect(InUse + QStringLiteral("\n\n") + WorkIsSaved, AnswerCancel);
    Click(window, "btnNext");
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(HandwrittenCheckWindowTest, ACheckOnPaperIsNotPrintedAgainWhateverCannotBeSaved) {
    const ReportTray printer;
    BusyColleague bob;
    frmPRManualCheck& window = EnterCheck("optReach1"); // in payroll only
    // Lets one click on Next fail, then expects the page that asks whether the check printed
    // correctly, and answers it. The colleague ends while the message is shown, so the last click
    // of each call is not blocked by him.
    const auto failsOnce = [&] {
        bob.Reports();
        User.Expect(InUse, AnswerCancel, [&] { bob.Ends(); });
        Click(window, "btnNext");
        EXPECT_TRUE(Find(window, "optPrinted0").isVisible());
        Click(window, "optPrinted0");
        Click(window, "btnNext");
    };
    failsOnce(); // to mark it as printed
    failsOnce(); // to finish it
    Click(window, "btnNext");
    EXPECT_TRUE(OpenWindows().isEmpty());
    // Two failures after the printing and three more clicks on Next must not have sent the check
    // to the printer again.
    EXPECT_EQ(printer.Printed.size(), 1);
}

TEST_F(HandwrittenCheckWindowTest, TheSonIsPaidAndNotHisFatherWhoHasLeft) {
    clsPREmployee row;
    for (clsPREmployee& employee : Each(row)) {
        employee.FirstName = "John";
        employee.LastName = "Smith";
        if (employee.Employee().trimmed() == u"1") employee.EmployeeType = "I";
        ASSERT_TRUE(employee.Save());
    }
    frmPRManualCheck& window = OpenWindow<frmPRManualCheck>();
    TypeIn(window, "fldPayee", "joh");
    EXPECT_EQ(Shown(window, "fldPayee"), u"John Smith");
    Press(Qt::Key_F2);
    auto* list = window.findChild<QTreeWidget*>(QStringLiteral("lstDown"));
    ASSERT_TRUE(list);
    // Both have the same name, so the list adds their numbers. The one who still works here comes
    // first although his number is higher.
    EXPECT_EQ(list->topLevelItem(0)->text(0) + list->topLevelItem(1)->text(0),
              u"John Smith (2)John Smith (1)");
    Press(Qt::Key_Escape);
    Press(Qt::Key_Tab);
    // The name alone fits two employees, but only one of them still works here, so Tab settles on
    // him and shows the number with the name.
    EXPECT_EQ(Shown(window, "fldPayee"), u"John Smith (2)");

    // A third John Smith, who is active like number 2. The name alone no longer decides between
    // them, and the window has to ask rather than take the first.
    AddEmployee("3", "H", 25_usd);
    ASSERT_TRUE(row.Read("=", "3"));
    row.FirstName = "John";
    row.LastName = "Smith";
    ASSERT_TRUE(row.Save());
    User.Expect("Cancel this check?", AnswerYes);
    Click(window, "btnCancel");
    frmPRManualCheck& next = OpenWindow<frmPRManualCheck>();
    TypeIn(next, "fldPayee", "John Smith");
    User.Expect("Please select an employee from the list.");
    Click(next, "btnNext");
}
