#include "pr/HandwrittenCheck.h"

#include "ap/APLibrary.h"
#include "gl/GLBatch.h"
#include "pr/PayPeriods.h"
#include "pr/PayrollAccounts.h"
#include "pr/PayrollChecks.h"
#include "pr/PayrollTaxes.h"
#include "pr/PrintPayrollCheck.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRTax.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/report/Sheet.h"
#include "shared/values/Spread.h"

namespace {

const QString Title = QStringLiteral("Handwritten Check Wizard");

[[noreturn]] void Abandon(const QString& reason) {
    ::Abandon(reason, Title);
}

// Why no check can be recorded now, unless the last run is the check's own; empty: it can.
QString WaitingPayroll(int ownProcess = 0) {
    if (!OtherPayrollAwaitsChecks(ownProcess)) return {};
    return QStringLiteral("The checks of the last payroll are not confirmed yet.\nPlease print and confirm "
                          "them with 'Print Checks' first.");
}

// The payroll that can be taken back.
bool ReadUnprinted(clsPRHistory& run) {
    if (!run.ReadUnprocessed() || run.IsHandwritten()) return false;
    const QList<PayrollCheck> checks = ChecksOfPayroll(run);
    return !checks.isEmpty() && std::all_of(checks.begin(), checks.end(),
                                            [](const PayrollCheck& check) { return check.Number == 0; });
}

// The lines share what is typed as they would be paid, or by their hours when they have no rate. One that
// takes hours back keeps the pay for these.
void ShareTyped(clsPRTimeCardHeader& card, Money typed, Field<Money> clsPRTimeCardDetail::*pay,
                Field<double> clsPRTimeCardDetail::*hours) {
    Money paid, worked;
    for (const clsPRTimeCardDetail& line : card.Detail()) {
        if ((line.*hours)() < 0) {
            typed -= (line.*pay)();
            continue;
        }
        paid += (line.*pay)();
        worked += Money((line.*hours)());
    }
    Spread shares(typed, paid ? paid : worked);
    for (clsPRTimeCardDetail& line : card.Detail())
        if ((line.*hours)() >= 0) line.*pay = shares.Next(paid ? (line.*pay)() : Money((line.*hours)()));
}

void TakeTyped(const clsPRTimeCardHeader& typed, clsPRTimeCardHeader& card, auto... figures) {
    (..., ((card.*figures)[ThisCard] = (typed.*figures)[ThisCard]()));
}

} // namespace

HandwrittenCheck::HandwrittenCheck() {
    Run.Begin();
    Card.AddNew();
    const int next = ControlInfo().NextPayrollCheck()();
    int number = Card.NextCheckNumber();
    if (number && next > clsPRTimeCardHeader::LastNoCheck) number = next; // the highest may be another bank's
    while (number && !CheckNumberProblem(number).isEmpty()) ++number;
    Card.Check = number;
    Card.CheckDate = ControlInfo().SysDate();
    ReadItems();
}

bool HandwrittenCheck::MayBegin() {
    clsPRHistory payroll;
    QString problem = ReadUnprinted(payroll) ? QString() : WaitingPayroll();
    if (problem.isEmpty()) problem = clsPRTax(ControlInfo().SysDate()).Missing();
    if (!problem.isEmpty()) AppMsgBox(problem, InformationIcon, Title);
    return problem.isEmpty();
}

bool HandwrittenCheck::TakeBackPayroll() {
    clsPRHistory run;
    if (!ReadUnprinted(run)) return true;
    return RunInTransaction(CompanyDatabase(), Title, [&] {
        if (!ReadUnprinted(run)) return;
        clsPRTimeCardHeader cards;
        const QStringList both = cards.TypedAnew(run.Process(), "%1: %2 hours and %3");
        QString question = QStringLiteral(
            "The last payroll is calculated, but its checks are not printed.  Take it back?\n\nIf "
            "its checks are right, answer No and print them first.\n\nIf you answer Yes, its time "
            "cards wait for the next calculation.");
        if (!both.isEmpty())
            question +=
                QStringLiteral("\n\n") +
                FirstLines(QStringLiteral("Hours were typed since.  These time cards will have both:"), both);
        if (!AskCarefully(question, Title)) throw Abandoned{};
        cards.TakeBack(run.Process());
        run.Calculated = QString();
        run.ItemsAgain = false;
        run.TakenBack = true;
        SetEntered(run);
        run.Save();
    });
}

void HandwrittenCheck::ProposePeriod() {
    const PayPeriod period = ::ProposePeriod(Employee, Card.CheckDate());
    Run.PayrollPeriodStartDate = period.Start;
    Run.PayrollPeriodEndDate = period.End;
}

// His pay stays: by it the user has said whether the check is the salary.
void HandwrittenCheck::ReadTaxesAnew() {
    const QString type = Employee.EmployeeType();
    const Money rate = Employee.PayRate();
    Employee.Read("=", Employee.Employee());
    Employee.EmployeeType = type;
    Employee.PayRate = rate;
}

bool HandwrittenCheck::IsWholeSalary() const { // the rate may have more decimals
    return Employee.EmployeeType() == u"S" && Card.RegularPay[ThisCard]() > Money() &&
           Card.RegularPay[ThisCard]() + Money(0.01) >= Employee.PayRate();
}

double HandwrittenCheck::WaitingHours() const {
    clsPRTimeCardHeader card;
    if (!Employee.BookMark() || !card.Read("=", Employee.Employee(), clsPRTimeCardHeader::Waiting)) return 0;
    return FNR(card.TypedHours(), 2);
}

void HandwrittenCheck::ReadItems() {
    const ReadLock together(CompanyDatabase());
    const QList<PayItem> before = std::exchange(Items, {});
    clsPRDeduction items;
    for (const clsPRDeduction& item : Each(items)) {
        if (item.IsLocalTax()) continue;
        Items.append({item.Deduction(), item.State(), item.Name(), item.Func(), item.AddTaxBits(), {}});
        for (const PayItem& former : before)
            if (former.Deduction == item.Deduction() && former.State == item.State())
                Items.last().Amount = former.Amount;
    }
}

Money HandwrittenCheck::TotalPay() const {
    Money total = Card.RegularPay[ThisCard]() + Card.OvertimePay[ThisCard]();
    for (const PayItem& item : Items)
        if (item.Function == u"MP") total += item.Amount;
    return total;
}

Money HandwrittenCheck::TotalDeductions() const {
    Money total = Card.FederalWithholding[ThisCard]() + Card.FICAWithholding[ThisCard]() +
                  Card.MedicareWithholding[ThisCard]() + Card.StateWithholding[ThisCard]() +
                  Card.SUTWithholding[ThisCard]() + Card.SDIWithholding[ThisCard]();
    // What a deduction adds to a tax is part of the withholding that was typed.
    for (const PayItem& item : Items)
        if (item.Function == u"MD" && (item.AddTax == 0 || item.AddTax == Taxes::x401k)) total += item.Amount;
    return total;
}

QString HandwrittenCheck::NumberProblem() const {
    return IsRecorded() && Card.Check() == Run.EndingCheck() ? QString() : CheckNumberProblem(Card.Check());
}

bool HandwrittenCheck::Record(bool toLedger) {
    clsPRHistory recorded;
    const bool done = RunInTransaction(CompanyDatabase(), Title, [&] {
        if (!(toLedger ? CheckPostingDate(Card.CheckDate(), Title) : IsYearRight(Card.CheckDate(), Title)))
            throw Abandoned{};
        clsPRTax tax(Card.CheckDate());
        for (const QString& problem :
             {tax.Missing(), TaxProblem(Employee, tax), WaitingPayroll(IsRecorded() ? Run.Process() : 0)})
            if (!problem.isEmpty()) Abandon(problem);

        clsPRHistory run; // copies, since the work may start anew
        clsPRTimeCardHeader card;
        StoreRun(run);
        StoreCard(run, card);
        StorePayItems(card);
        StoreTaxes(run, tax, card);
        if (toLedger) {
            PayrollAccounts accounts(run);
            accounts.Check(Employee, card);
            if (!accounts.Missing().isEmpty())
                Abandon(
                    QStringLiteral("The check was not recorded, since these amounts have no General Ledger "
                                   "posting account:\n\n") +
                    accounts.Missing().join(u'\n') + accounts.Hint());
        }
        recorded.Assign(run);
    });
    if (done) Run.Assign(recorded);
    return done;
}

// In place of what was recorded before.
void HandwrittenCheck::StoreRun(clsPRHistory& run) const {
    if (IsRecorded()) {
        if (!run.Read("=", Run.Process()) || !run.IsHandwritten())
            Abandon(QStringLiteral("This check is already confirmed or cancelled."));
        clsPRTimeCardHeader cards;
        for (clsPRTimeCardHeader& former : Each(cards, "ByProcess", run.Process())) former.Delete();
    }
    if (const QString problem = CheckNumberProblem(Card.Check()); !problem.isEmpty()) Abandon(problem);
    run.Assign(Run);
    if (!ChecksOfPayroll(run).isEmpty()) run.Process = 0; // another payroll has taken it meanwhile
    run.RenewNumber();
    run.StartingCheck = 0; // until it is confirmed
    run.EndingCheck = Card.Check();
    run.EmployeeParse = Employee.Employee().trimmed();
    run.Calculated = QString();
    run.PostDate = Card.CheckDate();
    run.IncludeHourly = Employee.EmployeeType() == u"H";
    run.IncludeSalaried = IsSalary && IsWholeSalary();
    SetEntered(run);
    run.Save();
}

void HandwrittenCheck::StoreCard(const clsPRHistory& run, clsPRTimeCardHeader& card) {
    card.Assign(Card);
    card.Employee = Employee.Employee();
    card.Process = run.Process();
    card.State = Employee.WorkingState();
    for (const clsPRTimeCardDetail& line : Card.Detail()) {
        if (line.Account() == 0) continue;
        clsPRTimeCardDetail& kept = card.Detail.Add();
        kept.Assign(line);
        if (Employee.VarRate()) continue;
        kept.Craft = QString(); // typed before the check became his
        kept.Day = 0;
    }
    clsPRCalculation().GrossPay(Employee, card);
    ShareTyped(card, Card.RegularPay[ThisCard](), &clsPRTimeCardDetail::RegularPay,
               &clsPRTimeCardDetail::RegularHours);
    ShareTyped(card, Card.OvertimePay[ThisCard](), &clsPRTimeCardDetail::OvertimePay,
               &clsPRTimeCardDetail::OvertimeHours);
    TakeTyped(Card, card, &clsPRTimeCardHeader::RegularHours, &clsPRTimeCardHeader::OvertimeHours,
              &clsPRTimeCardHeader::RegularPay, &clsPRTimeCardHeader::OvertimePay);
    SetEntered(card);
    card.Save(); // pay items belong to it
    card.RefreshHistoricalTotals(run);
}

void HandwrittenCheck::StorePayItems(clsPRTimeCardHeader& card) const {
    clsPRDeduction item;
    for (const PayItem& entered : Items) {
        if (entered.Amount.IsZero()) continue;
        if (!item.Read("=", entered.Deduction, entered.State))
            Abandon(QStringLiteral("%1 is no longer on file.").arg(entered.Name));
        if (item.Func().isEmpty()) Abandon(item.Problem());
        clsPRDeductionDetail detail;
        detail.Begin(card, item);
        item.TakeTyped(entered.Amount, card, detail);
        detail.Save();
        clsPRCalculation::AddPayItem(item, entered.Amount, card);
    }
}

// The employee's taxes stand as they were typed, and the employer's share of them follows. His others are computed.
void HandwrittenCheck::StoreTaxes(const clsPRHistory& run, clsPRTax& tax, clsPRTimeCardHeader& card) {
    Money netPay = card.TotalPay();
    const EarlierWages earlier(run.PostDate(), run.Process(), Employee.Employee());
    FederalTax(Employee, card, tax, netPay, earlier);
    StateTax(Employee, run, card, tax, netPay, earlier);
    TakeTyped(Card, card, &clsPRTimeCardHeader::FederalWithholding, &clsPRTimeCardHeader::FICAWithholding,
              &clsPRTimeCardHeader::MedicareWithholding, &clsPRTimeCardHeader::StateWithholding,
              &clsPRTimeCardHeader::SUTWithholding, &clsPRTimeCardHeader::SDIWithholding);
    const auto atHisRate = [&](Money withheld, auto readEmployees, auto readEmployers) {
        double employees = 0, employers = 0;
        Money cutoff;
        (tax.*readEmployees)(employees, cutoff);
        (tax.*readEmployers)(employers, cutoff);
        return employees > 0 ? withheld.Times(employers / employees) : withheld;
    };
    card.EmployersFICA[ThisCard] = atHisRate(Card.FICAWithholding[ThisCard](), &clsPRTax::FICARateAndCutoff,
                                             &clsPRTax::EFICARateAndCutoff);
    card.EmployersMedicare[ThisCard] =
        atHisRate(Card.MedicareWithholding[ThisCard](), &clsPRTax::MedicareRateAndCutoff,
                  &clsPRTax::EMedicareRateAndCutoff);
    card.AddCurrentToHistoricalTotals();
    card.Save();
}

bool HandwrittenCheck::Print() {
    clsPRTimeCardHeader card;
    if (!card.Read("=", Employee.Employee(), Run.Process())) return false;
    const bool isPrinted = PrintPayrollCheck(Employee, card);
    card.Printed = isPrinted;
    if (!isPrinted)
        AppMsgBox(QStringLiteral("Failed to print check %1.").arg(card.Check()) + NoPrinterText());
    SayErrors([&] { card.Save(); }, Title); // it is on paper all the same
    return isPrinted;
}

bool HandwrittenCheck::Confirm(bool toLedger) {
    clsPRHistory confirmed;
    const bool done = RunInTransaction(CompanyDatabase(), Title, [&] {
        confirmed.Assign(Run);
        ConfirmPayrollChecks(confirmed, Run.EndingCheck() + 1, toLedger);
        confirmed.SaveInControlInformation(true);
    });
    if (done)
        Run.Assign(confirmed);
    else
        ControlInfo().Read();
    return done;
}

bool HandwrittenCheck::Cancel() {
    return !IsRecorded() || CancelPayrollChecks(Run);
}
