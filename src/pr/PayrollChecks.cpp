#include "pr/PayrollChecks.h"

#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "gl/GLPeriodClose.h"
#include "jc/BilledCosts.h"
#include "pr/PRLibrary.h"
#include "pr/PayPeriods.h"
#include "pr/PrintPayrollCheck.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRDistribution.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/report/Sheet.h"

namespace {

const QString PrintTitle = QStringLiteral("Print Payroll Checks"), VoidTitle = QStringLiteral("Void Checks");

void ReadUnconfirmed(clsPRHistory& stored, const clsPRHistory& run) {
    if (!stored.Read("=", run.Process()) || stored.StartingCheck() != 0)
        Abandon(QStringLiteral("These checks are already confirmed or cancelled."), PrintTitle);
}

PayrollCheck CheckOf(const clsPRTimeCardHeader& card) {
    clsPREmployee employee;
    employee.Read("=", card.Employee());
    return {card.Employee(), employee.FullName(), card.Process(),
            card.Check(),    card.CheckDate(),    card.NetPay()};
}

// Gives a check its number before it is printed: what exists on paper must be known. Another user may have
// calculated the payroll anew since it was listed; the card stays empty when it pays nothing any more.
void Number(clsPRTimeCardHeader& card, const clsPRHistory& run, const PayrollCheck& check, int number) {
    clsPRHistory stored;
    ReadUnconfirmed(stored, run);
    if (!card.Read("=", check.Employee, check.Process) || card.Check() != 0 || card.TotalPay().IsZero())
        return card.AddNew();
    if (CheckNumberUsed(number))
        Abandon(QStringLiteral("Check %1 has already been issued.\n%2 has not received a check.")
                    .arg(number)
                    .arg(check.Name),
                PrintTitle);
    card.Check = number;
    card.CheckDate = stored.PostDate();
    card.Printed = false;
    card.Save();
}

// A pay item of a voided check
struct VoidedItem {
    QString Employee, Deduction, State, Text;
    PayPeriod Period;
};

QString ItemOf(const clsPRDeduction& item, const clsPREmployee& employee) {
    return QStringLiteral("%1 of %2").arg(item.NameOrCode(), employee.FullName());
}

void NoteItems(const clsPREmployee& employee, const clsPRTimeCardHeader& card, const clsPRHistory& run,
               QList<VoidedItem>& items) {
    clsPRDeductionDetail details;
    clsPRDeduction item;
    for (const clsPRDeductionDetail& detail : Each(details, "PrimaryKey", card.Employee(), card.Process()))
        if (item.Read("=", detail.Deduction(), detail.State()))
            items.append({card.Employee(),
                          detail.Deduction(),
                          detail.State(),
                          ItemOf(item, employee) + QStringLiteral(": ") + detail.TotalAmount().ToText(),
                          {run.PayrollPeriodStartDate(), run.PayrollPeriodEndDate()}});
}

// Whether a one-time item has ended by itself or been taken out of use by the user is not known, so that it
// can't come back by itself.
void TellWhatIsLeftOut(const QList<VoidedItem>& items) {
    clsPRDeduction item;
    clsPRHistory next;
    next.Process = next.NextProcess();
    QStringList leftOut, periods;
    for (const VoidedItem& voided : items) {
        next.PayrollPeriodStartDate = voided.Period.Start;
        next.PayrollPeriodEndDate = voided.Period.End;
        if (!item.Read("=", voided.Deduction, voided.State) || item.IsInUse(next, voided.Employee)) continue;
        leftOut << voided.Text;
        periods << DateText(voided.Period.End);
    }
    leftOut.removeDuplicates();
    if (leftOut.isEmpty()) return;
    periods.removeDuplicates();
    AppMsgBox(
        FirstLines(
            QStringLiteral(
                "If you calculate payroll for the pay period ending %1 again, these items will be left out:")
                .arg(periods.join(QStringLiteral(" or "))),
            leftOut) +
            QStringLiteral("\n\nTo include them, see \"Somebody missed a bonus\" in the help."),
        InformationIcon, VoidTitle);
}

// False when the user keeps it.
bool Void(const PayrollCheck& check, const QDate& date, QList<clsPRDistribution::VoidedCost>& costs,
          BilledCosts& billed, QList<VoidedItem>& items) {
    clsPREmployee employee;
    clsPRTimeCardHeader card;
    clsPRHistory run;
    if (!employee.Read("=", check.Employee) || !card.Read("=", check.Employee, check.Process) ||
        card.Check() != check.Number || card.TotalPay().IsZero() || !run.Read("=", check.Process))
        Abandon(QStringLiteral("Check %1 has changed, so nothing was voided.\nPlease open this window again.")
                    .arg(check.Number),
                VoidTitle);
    if (card.Cleared())
        Abandon(QStringLiteral(
                    "You can't void check %1.\nThe bank has cleared it.  If that was marked by mistake, "
                    "select 'Previous' in the bank reconciliation and unclear it first.")
                    .arg(check.Number),
                VoidTitle);
    clsPRTimeCardHeader row;
    QList<int> unpaid; // deleted only when the user agrees to all
    for (const clsPRTimeCardHeader& later : Each(row, "PrimaryKey", check.Employee)) {
        const bool isVoided = later.Check() != 0 && later.TotalPay().IsZero();
        if (later.Process() <= check.Process || isVoided) continue;
        if (later.Check() != 0)
            Abandon(QStringLiteral("%1 has been paid since check %2.  Nothing was voided.")
                        .arg(employee.FullName())
                        .arg(check.Number),
                    VoidTitle);
        if (!AskCarefully(
                QStringLiteral("You have entered a time card for %1 since writing check %2.\nVoiding this "
                               "check will also delete that time card.\n\nVoid the check and the time card?")
                    .arg(employee.FullName())
                    .arg(check.Number),
                VoidTitle))
            return false;
        unpaid << later.Process();
    }
    for (const int process : std::as_const(unpaid)) row.Delete(check.Employee, process);
    run.PostDate = date;
    clsPRDistribution distribution(run, clsPRDistribution::Void);
    distribution.Billed = &billed;
    distribution.PostEmployee(employee, card);
    costs << distribution.Voided;
    NoteItems(employee, card, run, items);
    card.Delete();
    clsPRTimeCardHeader empty;
    empty.AddNew();
    empty.Employee = check.Employee;
    empty.Process = check.Process;
    empty.Check = check.Number;
    empty.CheckDate = check.Date;
    empty.Save();
    return true;
}

// A payroll that has no cards, since only its accounts were entered or it was taken back, is found as long as it is the
// last run.
void KeepLast(const clsPRHistory& byHand) {
    clsPRHistory payroll;
    if (!payroll.Read("=", byHand.Process()) || !payroll.MovePrevious() || payroll.StartingCheck() != 0 ||
        payroll.IsHandwritten() || !ChecksOfPayroll(payroll).isEmpty())
        return;
    const int process = payroll.Process();
    payroll.RenewNumber();
    if (payroll.Save()) clsPRHistory().Delete(process);
}

} // namespace

bool CheckNumberUsed(int number) {
    return clsPRTimeCardHeader().CheckExists(number) ||
           (!ControlInfo().SeparatePRCheckNumbers() && clsAPCheck().CheckExists(number, false));
}

QString CheckNumberProblem(int number) {
    if (number > 0 && number <= clsPRTimeCardHeader::LastNoCheck)
        return QStringLiteral(
                   "Payroll check numbers begin with %1.  Lower ones stand for balances brought forward.")
            .arg(clsPRTimeCardHeader::LastNoCheck + 1);
    return CheckNumberUsed(number) ? QStringLiteral("Check number %1 has already been used.").arg(number)
                                   : QString();
}

int NextPayrollCheck(const clsPRHistory& run) {
    int highest = 0;
    for (const PayrollCheck& check : ChecksOfPayroll(run)) highest = std::max(highest, check.Number);
    ControlInfo().Read();
    const int next = highest ? highest + 1 : ControlInfo().NextPayrollCheck()();
    return FreePayrollCheck(std::max(next, clsPRTimeCardHeader::LastNoCheck + 1));
}

int FreePayrollCheck(int from) {
    while (CheckNumberUsed(from)) ++from;
    return from;
}

QList<PayrollCheck> ChecksOfPayroll(const clsPRHistory& run) {
    const ReadLock together(CompanyDatabase());
    QList<PayrollCheck> checks;
    clsPRTimeCardHeader cards;
    if (run.Process() > clsPRTimeCardHeader::Waiting)
        for (const clsPRTimeCardHeader& card : Each(cards, "ByProcess", run.Process()))
            if (card.TotalPay() || card.Check() != 0) checks << CheckOf(card);
    return checks;
}

QStringList LostChecks(const clsPRHistory& run) {
    const ReadLock together(CompanyDatabase());
    QStringList names;
    clsPRHistory stored;
    if (!stored.Read("=", run.Process()) || stored.Calculated().isEmpty()) return names;
    const QStringList calculated = stored.Calculated().split(u'\n');
    QSet<QString> paid;
    for (const PayrollCheck& check : ChecksOfPayroll(run)) paid << check.Employee;
    stored.EmployeeParse = QString();
    stored.IncludeHourly = stored.IncludeSalaried = true;
    clsPREmployee employee;
    clsPRTimeCardHeader card;
    for (const QString& code : stored.Employees(false)) { // without those who have nothing to get any more
        if (!calculated.contains(code) || paid.contains(code) || !employee.Read("=", code)) continue;
        if (!card.Read("=", code)) card.AddNew(); // a salary needs none
        if (clsPRCalculation().GrossPay(employee, card)) names << employee.FullName();
    }
    return names;
}

QStringList ChangedChecks(const clsPRHistory& run) {
    clsPRHistory stored;
    if (run.IsHandwritten() || !stored.Read("=", run.Process())) return {};
    return clsPRCalculation().ChangesSince(stored);
}

bool OtherPayrollAwaitsChecks(int process) {
    clsPRHistory last;
    return last.ReadUnprocessed() && last.Process() != process && !ChecksOfPayroll(last).isEmpty();
}

bool MayChangePayroll(const clsPRHistory& run) {
    if (OtherPayrollAwaitsChecks(run.Process())) return false;
    clsPRHistory stored;
    return run.Process() == 0 || !stored.Read("=", run.Process()) || stored.StartingCheck() == 0;
}

void PrintPayrollChecks(const clsPRHistory& run, int& nextCheck) {
    ControlInfo().Read();
    clsPRTimeCardHeader card;
    clsPREmployee employee;
    const QList<PayrollCheck> checks = ChecksOfPayroll(run);
    Progress progress(PrintTitle, int(checks.size()));
    for (const PayrollCheck& check : checks) {
        if (check.Number != 0 || !employee.Read("=", check.Employee)) continue;
        progress.Reached(check.Name);
        if (!RunInTransaction(CompanyDatabase(), PrintTitle, [&] { Number(card, run, check, nextCheck); }))
            return;
        if (card.Check() == 0) continue;
        const bool isPrinted = PrintPayrollCheck(employee, card);
        const bool isStored = RunInTransaction(CompanyDatabase(), PrintTitle, [&] {
            clsPRHistory stored;
            ReadUnconfirmed(stored, run);
            card.Printed = isPrinted;
            if (!isPrinted) {
                card.Check = 0;
                card.CheckDate = QDate();
            }
            card.Save();
        });
        if (!isPrinted)
            AppMsgBox(QStringLiteral("Failed to print check %1.").arg(nextCheck) + NoPrinterText());
        if (!isPrinted || !isStored) return;
        ++nextCheck;
        progress.Advance();
    }
}

bool TakeBackPayrollChecks(const clsPRHistory& run, int firstFailed) {
    return RunInTransaction(CompanyDatabase(), PrintTitle, [&] {
        clsPRHistory stored;
        ReadUnconfirmed(stored, run);
        CompanyDatabase().Execute(
            QStringLiteral(
                R"(UPDATE "PR Time card header" SET "Check" = 0, "Check date" = NULL, Printed = 0, )"
                R"(Cleared = 0 WHERE Process = ? AND "Check" >= ? AND Posted = 0)"),
            {run.Process(), firstFailed});
    });
}

bool ConfirmPayrollChecks(clsPRHistory& run, int nextCheck, bool post) {
    clsPRHistory stored;
    const bool done = RunInTransaction(CompanyDatabase(), PrintTitle, [&] {
        ReadUnconfirmed(stored, run);
        const bool isHandwritten = stored.IsHandwritten();
        if (post) clsPRDistribution(stored).PostPayroll(isHandwritten);
        int first = 0, last = 0;
        for (const PayrollCheck& check : ChecksOfPayroll(stored)) {
            if (check.Number == 0)
                Abandon(QStringLiteral("%1 has not received a check.").arg(check.Name), PrintTitle);
            first = first ? std::min(first, check.Number) : check.Number;
            last = std::max(last, check.Number);
        }
        stored.StartingCheck = first;
        stored.EndingCheck = last;
        SetEntered(stored);
        stored.Save();
        if (isHandwritten) KeepLast(stored);
        ControlInfo().Update([&](clsControlInfo& company) {
            Field<int>& next = company.NextPayrollCheck();
            const int free = FreePayrollCheck(nextCheck);
            if (isHandwritten)
                MoveByHand(next, last, free);
            else
                MoveByRun(next, first, free, stored.PayrollCashAccount() != company.PayrollCashAccount());
        });
    });
    if (done)
        run.Assign(stored);
    else
        ControlInfo().Read();
    return done;
}

bool CancelPayrollChecks(clsPRHistory& run) {
    if (!run.IsHandwritten()) return TakeBackPayrollChecks(run, 0);
    return RunInTransaction(CompanyDatabase(), PrintTitle, [&] {
        clsPRHistory stored;
        if (!stored.Read("=", run.Process()) || !stored.IsHandwritten()) return; // confirmed meanwhile
        clsPRTimeCardHeader cards;
        for (clsPRTimeCardHeader& card : Each(cards, "ByProcess", run.Process())) card.Delete();
        clsPRHistory().Delete(run.Process());
    });
}

QList<PayrollCheck> ChecksToVoid() {
    const ReadLock together(CompanyDatabase());
    QList<PayrollCheck> checks;
    clsPREmployee employees;
    clsPRTimeCardHeader card;
    clsPRHistory run;
    for (const clsPREmployee& employee : Each(employees)) {
        bool found = card.Read("MoveLast", employee.Employee());
        while (found && (card.Check() == 0 || card.TotalPay().IsZero()))
            found = card.MovePrevious() && card.Employee() == employee.Employee();
        if (found && card.Check() > clsPRTimeCardHeader::LastNoCheck &&
            (card.Posted() || (run.Read("=", card.Process()) && run.StartingCheck() != 0)))
            checks << CheckOf(card);
    }
    return checks;
}

bool VoidPayrollChecks(const QList<PayrollCheck>& checks, const QDate& postingDate,
                       QList<clsPRDistribution::VoidedCost>* costs, QList<PayrollCheck>* voided) {
    QList<clsPRDistribution::VoidedCost> taken;
    QList<PayrollCheck> gone;
    const bool done = RunInTransaction(CompanyDatabase(), VoidTitle, [&] {
        ControlInfo().Update([&](clsControlInfo& company) { company.MoveSysDate(postingDate); });
        taken.clear();
        BilledCosts billed;
        QList<VoidedItem> items;
        gone.clear();
        for (const PayrollCheck& check : checks)
            if (Void(check, postingDate, taken, billed, items)) gone << check;
        if (gone.isEmpty()) throw Abandoned{};
        billed.Tell(QStringLiteral("The voided checks"), VoidTitle);
        TellWhatIsLeftOut(items);
    });
    if (!done) ControlInfo().Read();
    if (costs) *costs = taken;
    if (voided) *voided = gone;
    return done;
}

static const WaitsForClose waiting([](const QDate& monthEnd) {
    clsPRHistory run;
    if (!run.ReadUnprocessed() || run.PostDate() > monthEnd || ChecksOfPayroll(run).isEmpty())
        return QStringList();
    return QStringList{
        QStringLiteral("Payroll: the checks of %1 are not confirmed").arg(DateText(run.PostDate()))};
});
