#include "pr/windows/frmPRCalculate.h"

#include "ap/windows/frmCheckSetup.h"
#include "gl/GLBatch.h"
#include "gl/GLReports.h"
#include "gl/windows/PostingCheck.h"
#include "pr/PayrollChecks.h"
#include "pr/PayrollTaxes.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRTax.h"
#include "pr/windows/frmPRAccounts.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"
#include "shared/window/MainWindow.h"
#include <QLabel>

frmPRCalculate::frmPRCalculate()
    : Window(QStringLiteral("Payroll Calculation")), PayrollProcess("Payroll Calculation") {
    Cash.Check(PostingCheck(*this, Cash, "Please enter a valid Payroll cash account number.", false));
    Button("btnAccounts", QStringLiteral("&Other Posting Accounts"), [this] {
        PRHistory.EmployeeParse = Employees.List(); // stored with the accounts
        PRHistory.TakeSettings();                   // "OK" gives them back
        frmPRAccounts(PRHistory).Run();
    });
    Button("btnSetup", QStringLiteral("Check &Form Setup"), [] { frmCheckSetup().Run(); });
    SetDefault(Button("btnCalculate", QStringLiteral("Calculate"), [this] { Calculate(); }));
    ExitButton("btnExit", QStringLiteral("Exit"));
    QFont bold = OldTaxes->font();
    bold.setBold(true);
    OldTaxes->setFont(bold);
    paid = Body().Note({}, "txtPaid");
    passedOver = Body().Note({}, "txtPassedOver");
    leftOut = Body().Note({}, "txtLeftOut");
    waiting = Body().Note({}, "txtWaiting");
    PRHistory.ReadUnprocessed();
    ShowWaiting();
    Employees.SetList(PRHistory.EmployeeParse());
    const auto chooseOthers = [this] {
        calculated = {};
        FollowPeriod();
    };
    Employees.Changed = chooseOthers;
    for (Entry* type : {&Hourly, &Salaried}) type->Changed(chooseOthers);
    ShowFields();
    PostDate
        .Check([this] {
            ShowTaxYear();
            return true;
        })
        .Corrected([this](const QString&) { FollowPeriod(); });
    for (Entry* date : {&Start, &End})
        date->Check([this] {
            ShowPaid();
            return true;
        });
    ShowTaxYear();
    FollowPeriod();
}

// Until the user types his own.
void frmPRCalculate::FollowPeriod() {
    const bool isOwn = Start.IsTouched() || End.IsTouched() || Shown() != proposed.Period;
    PRHistory.EmployeeParse = Employees.List();
    proposed = ProposePeriod(PRHistory);
    if (KeepsPeriod()) proposed = {calculated.Period, {}};
    if (!isOwn) {
        Start.SetDate(proposed.Period.Start);
        End.SetDate(proposed.Period.End);
    }
    ShowPaid();
}

// Another date for checks that wait corrects a mistyped one, and the period with it. But theirs stays if their month was closed
// before they were printed, and as long as it isn't paid it gives way neither to the next one nor to one that is.
bool frmPRCalculate::KeepsPeriod() {
    if (!calculated.Date.isValid()) return false;
    ControlInfo().Read();
    return ControlInfo().IsInGLOpenMonth(calculated.Date) == 0 || proposed.PassedOver == calculated.Period ||
           (IsPaid(proposed.Period) && !IsPaid(calculated.Period));
}

bool frmPRCalculate::IsPaid(const PayPeriod& period) {
    PRHistory.PayrollPeriodStartDate = period.Start;
    PRHistory.PayrollPeriodEndDate = period.End;
    const PaidBefore before = WhoIsPaid(PRHistory);
    return before.Paid == before.Employees;
}

// Checks that are calculated keep their date.
void frmPRCalculate::DateMoved(const QDate& former) {
    if (waiting->isHidden()) Propose(PostDate, former);
}

void frmPRCalculate::ShowPaid() {
    PRHistory.PayrollPeriodStartDate = Start.Date();
    PRHistory.PayrollPeriodEndDate = End.Date();
    const PaidBefore before = WhoIsPaid(PRHistory);
    const QString what = before.Paid < before.Employees
                             ? QStringLiteral("%1 of these %2 employees for this period")
                                   .arg(before.Paid)
                                   .arg(before.Employees)
                             : QStringLiteral("this period");
    paid->setText(QStringLiteral("The payroll of %1 has already paid %2.").arg(DateText(before.On), what));
    paid->setVisible(before.On.isValid());

    const PayPeriod missed = proposed.PassedOver.value_or(PayPeriod());
    passedOver->setText(
        QStringLiteral(
            "These employees have not been paid for %1 to %2.  To pay them for that period, enter its dates.")
            .arg(DateText(missed.Start), DateText(missed.End)));
    passedOver->setVisible(proposed.PassedOver && Shown() == proposed.Period);

    QStringList names;
    for (const NamedEmployee& each : WhoIsLeftOut(PRHistory)) names << each.Text;
    leftOut->setText(
        QStringLiteral("Left out, since this isn't their pay period: %1.  To pay them, enter the dates of "
                       "their own period.  To pay one of them anyway, choose only that employee, and check "
                       "the dates.")
            .arg(FirstNames(names, 5)));
    leftOut->setVisible(!names.isEmpty());
    GrowToFit(*this);
}

// Tells of a period whose checks were forgotten: it would go without a word.
void frmPRCalculate::ShowWaiting() {
    waiting->setText(QStringLiteral("The checks for the pay period ending %1 are not confirmed yet.  They "
                                    "will be lost if you calculate another period now.")
                         .arg(DateText(PRHistory.PayrollPeriodEndDate())));
    waiting->setVisible(!ChecksOfPayroll(PRHistory).isEmpty());
    calculated = {};
    if (!waiting->isHidden())
        calculated = {PRHistory.PostDate(),
                      {PRHistory.PayrollPeriodStartDate(), PRHistory.PayrollPeriodEndDate()}};
}

void frmPRCalculate::ShowTaxYear() {
    const QString year = clsPRTax(PostDate.Date()).FederalYear();
    const int posted = PostDate.Date().year();
    TaxYear.SetText(year);
    OldTaxes->setText(QStringLiteral("The payroll taxes for %1 are missing: this payroll uses those for %2.  "
                                     "See \"A new year's payroll taxes\" in the help.")
                          .arg(posted)
                          .arg(year));
    OldTaxes->setVisible(!year.isEmpty() && year.toInt() < posted);
}

bool frmPRCalculate::ValidateCalculation() {
    const QDate postDate = PostDate.Date(), start = Start.Date(), end = End.Date();
    if (!postDate.isValid()) return Refuse(QStringLiteral("Please enter a posting date."), PostDate);
    ControlInfo().Read();
    if (ControlInfo().IsInGLOpenMonth(postDate) == 0) {
        const QString month = OpenMonthText();
        return Refuse(QStringLiteral("General Ledger is accepting postings from %1.\nPlease enter a posting "
                                     "date for %2 or later.")
                          .arg(month, month.section(u',', 0, 0)),
                      PostDate);
    }
    if (!IsYearRight(postDate, windowTitle())) {
        PostDate.Focus();
        return false;
    }
    if (!start.isValid()) return Refuse(QStringLiteral("Please enter a period start date."), Start);
    if (!end.isValid()) return Refuse(QStringLiteral("Please enter a period end date."), End);
    if (end < start)
        return Refuse(QStringLiteral("The start date must be on or before the end date."), Start);
    if (!clsGLAccount().IsGLPostingAccount(Cash.Text()))
        return Refuse(QStringLiteral("Please enter a cash account number."), Cash);
    if (!Hourly.IsChecked() && !Salaried.IsChecked())
        return Refuse(QStringLiteral("Please select salaried and/or hourly employee types."), Hourly);
    return true;
}

int frmPRCalculate::Ask(const QString& heading, const QStringList& names, const QString& question) {
    const int answer = Message(FirstLines(heading, names) + QStringLiteral("\n\n") + question +
                                   QStringLiteral("  Cancel takes you back to the dates."),
                               YesNoCancel | QuestionIcon | SecondButtonDefault);
    if (answer != AnswerYes && answer != AnswerNo) Start.Focus();
    return answer;
}

void frmPRCalculate::Calculate() {
    if (!ValidateCalculation()) return;
    PRHistory.TakeSettings(); // they may have been corrected since the window opened
    PRHistory.EmployeeParse = Employees.List();
    const int nextRun = clsPRHistory().NextProcess();
    const QString already =
        QStringLiteral("For the pay period ending %1, these employees have already ").arg(End.Text());
    QStringList others, salaried, names;
    for (const NamedEmployee& each : WhoIsLeftOut(PRHistory)) others << each.Employee;
    for (const NamedEmployee& each : PaidSalaries(PRHistory)) {
        if (others.contains(each.Employee)) continue;
        salaried << each.Employee;
        names << each.Text;
    }
    int answer = AnswerYes;
    if (!names.isEmpty())
        answer = Ask(already + QStringLiteral("been paid their salary:"), names,
                     QStringLiteral("Do you want to pay it again?\n\nNo calculates only the others."));
    if (answer == AnswerCancel) return;
    if (answer == AnswerNo) others << salaried;

    names.clear();
    clsPREmployee employee;
    for (const QString& code : TakenItems(PRHistory).Employees(PRHistory))
        if (!others.contains(code) && employee.Read("=", code)) names << employee.FullName();
    answer = AnswerNo;
    if (!names.isEmpty())
        answer = Ask(already + QStringLiteral("had their flat deductions, pays and contributions:"), names,
                     QStringLiteral("Do you want to include these again?\n\nNo leaves them out."));
    if (answer == AnswerCancel) return;
    if (clsPRHistory().NextProcess() != nextRun)
        return Calculate(); // a colleague may have paid them meanwhile
    if (!clsPRCalculation().CalculatePayroll(PRHistory, others, answer == AnswerYes)) return;
    AfterSave([this] { ShowCalculated(); });
}

void frmPRCalculate::ShowCalculated() {
    ShowWaiting();
    GrowToFit(*this);
    if (const QStringList missing = MissingStateTaxes(PRHistory.Process()); !missing.isEmpty())
        Message(missing.join(u'\n') +
                QStringLiteral("\nEnter it in the menu Payroll under \"State Tax\" and calculate again."));
    clsReport report;
    InitReport(report, QStringLiteral("prcalc.rpt"));
    report.Formulas(
        "Period",
        QStringLiteral("Pay period %1 to %2, posted %3").arg(Start.Text(), End.Text(), PostDate.Text()));
    QStringList conditions{
        RangeListToFormula(QStringLiteral("{PR Time card header.Employee}"), PRHistory.EmployeeParse(), 6),
        QStringLiteral("({PR Time card header.Process} = %1)").arg(PRHistory.Process())};
    conditions.removeAll(QString());
    report.SelectionFormula = conditions.join(QStringLiteral(" and "));
    report.Destination = clsReport::Window;
    report.Action(true);
    ShowOutcomeOf(ChecksOfPayroll(PRHistory), "calculated");
}

static const Command calculate(
    "mnuPRProcessChecks", [] { return !CheckPayrollFormsClosed<frmPRCalculate>(); },
    [] { OpenWindow<frmPRCalculate>(); });
