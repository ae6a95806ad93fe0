#include "Hurried.h"
#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "gl/GLBooks.h"
#include "pr/Payroll.h"
#include "pr/clsPRCalculation.h"
#include "pr/windows/frmPRPrintChecks.h"
#include "pr/windows/frmPRVoidChecks.h"
#include "shared/clsMultiUser.h"
#include <QPlainTextEdit>

namespace {

class PayrollChecksWindowTest : public GLBooks<WindowTest> {
protected:
    PayrollChecksWindowTest() {
        ControlInfo().NextCheckNumber = 1001;
        ControlInfo().Save();
        AddPayrollAccount();
        for (const char* code : {"1", "2", "3"}) AddEmployee(code, "S", 1000_usd);
        Run.AddNew();
        Run.PostDate = QDate(2010, 9, 15);
        Run.IncludeSalaried = true;
        SetPayrollAccounts(Run);
        Run.PayrollCashAccount = 10100;
        AddAccount(10100, "D", {});
        EXPECT_TRUE(clsPRCalculation().CalculatePayroll(Run));
    }
    static QString TextOf(QWidget& window, const char* name) { return Find<QLabel>(window, name).text(); }

    clsPRHistory Run;
    ReportTray Paper;
};

} // namespace

TEST_F(PayrollChecksWindowTest, AClerkPrintsLooksAndPosts) {
    frmPRPrintChecks* window = &OpenWindow<frmPRPrintChecks>();
    Picture(*window, "printchecks0");
    Click(*window, "btnNext");
    Picture(*window, "printchecks1");
    EXPECT_EQ(TextOf(*window, "txtCash"), QStringLiteral("Total cash required is $2,398.74."));
    TypeIn(*window, "fldStart", "0");
    User.Expect("Please enter a valid starting check number.");
    Click(*window, "btnNext");
    TypeIn(*window, "fldStart", "2001");
    Click(*window, "btnNext");
    EXPECT_EQ(TextOf(*window, "txtLast"), QStringLiteral("Last check should be #2003 for $799.58."));
    EXPECT_EQ(Paper.Printed.size(), 3);
    delete window; // the computer fails

    window = &OpenWindow<frmPRPrintChecks>();
    EXPECT_EQ(TextOf(*window, "txtFirst"), QStringLiteral("First check should be #2001 for $799.58."));
    Picture(*window, "printchecks2");
    Click(*window, "optPrinted1");
    Click(*window, "btnNext");
    Picture(*window, "printchecks3");
    TypeIn(*window, "fldFailed", "2202");
    User.Expect("Check 2202 is not one of these.  The last one printed is 2003.");
    Click(*window, "btnNext");
    TypeIn(*window, "fldFailed", "2002");
    User.Expect("You must select a check number greater than 2001.");
    Click(*window, "btnNext");
    TypeIn(*window, "fldNewStart", "2004");
    Click(*window, "btnNext");
    EXPECT_EQ(TextOf(*window, "txtCount"), QStringLiteral("There are 2 employees to be paid."));
    EXPECT_TRUE(Find(*window, "txtSomePaid").isVisible());
    Click(*window, "btnNext");
    Press(Qt::Key_Down); // in haste
    User.Expect("Please choose whether all the checks printed correctly.");
    Press(Qt::Key_Return);
    Click(*window, "optPrinted0");
    Click(*window, "btnNext");
    Picture(*window, "printchecks4");
    EXPECT_FALSE(Find(*window, "btnCancel").isEnabled());
    Click(*window, "btnNext");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(Told, u"3 checks processed: $2,398.74");
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 2006);
    ASSERT_EQ(Paper.Printed.size(), 6);
    EXPECT_TRUE(Paper.Printed.last().contains(QStringLiteral("Payroll Process Checks, Batch 2")));

    window = &OpenWindow<frmPRPrintChecks>();
    EXPECT_FALSE(Find(*window, "btnNext").isEnabled());
    Picture(*window, "printchecks5");
    Click(*window, "btnCancel");

    frmPRVoidChecks& voids = OpenWindow<frmPRVoidChecks>();
    Picture(voids, "voidchecks");
    Find<QTreeWidget>(voids, "lstChecks").selectAll();
    {
        const Hurried enter;
        Click(voids, "btnVoid");
        ASSERT_EQ(enter.Asked.size(), 1);
        EXPECT_TRUE(enter.Asked[0].startsWith(u"Void these 3 checks?\n\nCheck 2001, "))
            << qPrintable(enter.Asked[0]);
        EXPECT_TRUE(enter.Asked[0].endsWith(u", $799.58")) << qPrintable(enter.Asked[0]);
    }
    User.Expect("Void these 3 checks?", AnswerYes);
    Click(voids, "btnVoid");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(Told, u"3 checks voided: $2,398.74");
    EXPECT_TRUE(Paper.Printed.last().contains(QStringLiteral("Payroll Void Checks")));
    EXPECT_TRUE(ChecksToVoid().isEmpty());
}

TEST_F(PayrollChecksWindowTest, ChecksThatFailedCountUntilTheyAreTakenBack) {
    BusyColleague bob;
    frmPRPrintChecks& window = OpenWindow<frmPRPrintChecks>();
    for (int page = 0; page < 2; ++page) Click(window, "btnNext");
    Click(window, "optPrinted1");
    Click(window, "btnNext");
    bob.Reports();
    User.Expect(InUse, AnswerCancel);
    Click(window, "btnNext");
    EXPECT_TRUE(Find(window, "fldFailed").isVisible());
    bob.Ends();
    Click(window, "btnNext");
    EXPECT_EQ(TextOf(window, "txtCount"), u"There are 3 employees to be paid.");

    Click(window, "btnNext");
    bob.Reports();
    User.Expect("Cancel checks", AnswerYes);
    User.Expect(InUse, AnswerCancel);
    Click(window, "btnCancel");
    EXPECT_EQ(OpenWindows().size(), 1);
    bob.Ends();
    User.Expect("Cancel checks", AnswerYes);
    Click(window, "btnCancel");
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(PayrollChecksWindowTest, AVoidOfAnEarlierQuarterNamesTheFormsThatChange) {
    int next = 1001;
    PrintPayrollChecks(Run, next);
    ASSERT_TRUE(ConfirmPayrollChecks(Run, next));
    const auto question = [](const QDate& date) {
        ControlInfo().CompanyDate = date;
        ControlInfo().Save();
        frmPRVoidChecks& window = OpenWindow<frmPRVoidChecks>();
        const Hurried enter;
        Click(window, "btnVoid");
        window.close();
        Settle();
        return enter.Asked.value(0);
    };
    {
        ControlInfo().CompanyDate = QDate(2010, 9, 13); // two days before payday
        ControlInfo().Save();
        frmPRVoidChecks& window = OpenWindow<frmPRVoidChecks>();
        EXPECT_EQ(Shown(window, "ddDate"), u"09/15/2010");
        window.close();
        Settle();
    }
    EXPECT_EQ(question({2010, 9, 30}), u"Void this check?\n\nCheck 1001, Ann Miller 1, $799.58");
    const QString quarter = QStringLiteral(
        "Void this check?\n\nCheck 1001 of 09/15/2010, Ann Miller 1, $799.58\n\nThis changes forms that you "
        "may have filed already:\n\nThe 941 and the unemployment reports for the quarter ending 09/30/2010");
    EXPECT_EQ(question({2010, 10, 1}), quarter);
    EXPECT_EQ(question({2011, 1, 3}), quarter + QStringLiteral("\nThe W-2s for 2010"));
}

TEST_F(PayrollChecksWindowTest, WhoseCardWasCorrectedIsNamed) {
    frmPRPrintChecks& window = OpenWindow<frmPRPrintChecks>();
    Click(window, "btnNext");
    EXPECT_EQ(TextOf(window, "txtCount"), QStringLiteral("There are 3 employees to be paid."));
    TypeTimeCard("2", {{"", 30}});
    User.Expect("The next payroll calculation includes them:\n\nAnn Miller 2");
    Click(window, "btnNext");
    EXPECT_EQ(Paper.Printed.size(), 2);
    User.Expect("Cancel checks 1001 to 1002?\n\nWhat was printed will not be recorded", AnswerYes);
    Click(window, "btnCancel");
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(PayrollChecksWindowTest, WhoWouldGetAnotherCheckIsNamedBeforePrinting) {
    const auto named = [](const char* picture) {
        frmPRPrintChecks& window = OpenWindow<frmPRPrintChecks>();
        if (Find(window, "btnNext").isEnabled()) Click(window, "btnNext");
        Picture(window, picture);
        QStringList texts;
        for (const char* name : {"txtMissing", "lstChanged", "txtAdvice"})
            for (const QWidget* part : window.findChildren<QWidget*>(QString::fromLatin1(name)))
                if (part->isVisible()) {
                    const auto* list = qobject_cast<const QPlainTextEdit*>(part);
                    texts << (list ? list->toPlainText() : qobject_cast<const QLabel*>(part)->text());
                }
        Click(window, "btnCancel"); // nothing is printed: no question
        EXPECT_TRUE(OpenWindows().isEmpty());
        return texts.join(u'\n');
    };
    AddEmployee("4", "S", 1000_usd); // waits for a payroll of his own
    EXPECT_EQ(named("printchecks-as-calculated"), u"");
    TypeTimeCard("2", {{"", 30}});
    EXPECT_EQ(named("printchecks-lost"),
              u"Changed since the calculation.  If you print now, they get:\nAnn Miller 2: no check until "
              u"a new calculation\nTo correct this, press Cancel and calculate the whole payroll again.");
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "1"));
    employee.PayRate = 1200_usd;
    ASSERT_TRUE(employee.Save());
    EXPECT_EQ(
        named("printchecks-changed"),
        u"Changed since the calculation.  If you print now, they get:\nAnn Miller 2: no check until a "
        u"new calculation\nAnn Miller 1: $799.58 instead of $934.28\nIf a change begins with a later pay "
        u"period, "
        u"go on.  Otherwise press Cancel and calculate the whole payroll again.");
    Run.EmployeeParse = "1";
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
    TypeTimeCard("1", {{"", 30}});
    EXPECT_TRUE(named("printchecks-none").contains(u"Ann Miller 1, Ann Miller 2, Ann Miller 3."));
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET "Pay rate" = 0)"));
    EXPECT_TRUE(TextOf(OpenWindow<frmPRPrintChecks>(), "txtNoChecks").startsWith(u"Nobody gets a check"));
    Click(*OpenWindows().first(), "btnCancel");
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET "Pay rate" = 10000000)"));
    Run.EmployeeParse = "1-3";
    ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
    EXPECT_EQ(named("printchecks-again"), u"");

    // The advice stays in sight, however many there are.
    int last = 4;
    for (const int people : {5, 60}) {
        for (; last < people; ++last) AddEmployee(QByteArray::number(last + 1).constData(), "S", 1000_usd);
        Run.EmployeeParse = QString();
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET "Pay rate" = 10000000)"));
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR Employees" SET "Pay rate" = 11000000)"));
        EXPECT_EQ(named(people == 5 ? "printchecks-changed5" : "printchecks-changed60").count(u'\n'),
                  people + 1);
    }
}

TEST_F(PayrollChecksWindowTest, ChecksThatAColleagueHasConfirmedAreNotCancelled) {
    int next = 1001;
    PrintPayrollChecks(Run, next);
    frmPRPrintChecks& window = OpenWindow<frmPRPrintChecks>();
    ASSERT_TRUE(ConfirmPayrollChecks(Run, next));
    Click(window, "btnCancel"); // asks nothing
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(PayrollChecksWindowTest, WhatAnotherUserDoesMeanwhileIsLeftToHim) {
    int next = 1001;
    PrintPayrollChecks(Run, next);
    frmPRPrintChecks& window = OpenWindow<frmPRPrintChecks>();
    Click(window, "optPrinted0");
    Click(window, "btnNext");
    CancelPayrollChecks(Run);
    User.Expect("Ann Miller 1 has not received a check.");
    Click(window, "btnNext");
    EXPECT_TRUE(OpenWindows().isEmpty());

    Run.EndingCheck = 77; // as if it were written by hand
    Run.Save();
    clsMultiUser locks;
    ASSERT_TRUE(locks.LockMe("M05S2F03", {}, {}, nullptr, "BOB"));
    User.Expect("Another user is still recording a handwritten check.\n");
    EXPECT_FALSE(ConditionOf("mnuPRPrintChecks"));
    locks.ReleaseAll("BOB");
    EXPECT_TRUE(ConditionOf("mnuPRPrintChecks"));
}
