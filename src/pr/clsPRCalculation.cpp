#include "pr/clsPRCalculation.h"

#include "gl/GLBatch.h"
#include "pr/PRLibrary.h"
#include "pr/PayrollAccounts.h"
#include "pr/PayrollChecks.h"
#include "pr/PayrollTaxes.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTax.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include <set>

namespace {

const QString Title = QStringLiteral("Calculate Payroll");

[[noreturn]] void Abandon(const QString& reason) {
    ::Abandon(reason, Title);
}

// Rounds parts so that they add up to their rounded sum.
class RunningRounding {
public:
    Money Next(double part) {
        exact += part;
        const Money amount = Money(exact) - rounded;
        rounded += amount;
        return amount;
    }

private:
    double exact = 0;
    Money rounded;
};

// Checks that are printed must be neither calculated anew nor left out of the books.
void RefusePrintedRun(const clsPRHistory& run) {
    if (OtherPayrollAwaitsChecks(run.Process()))
        Abandon(QStringLiteral(
            "The checks of another payroll are not confirmed yet.  Please open this window again."));
    if (run.Process() == 0) return;
    clsPRHistory stored;
    if (stored.Read("=", run.Process()) && stored.StartingCheck() != 0)
        Abandon(QStringLiteral("The checks of this payroll are already confirmed.  Please open this window "
                               "again for the next payroll."));
    // A check by hand that is to be printed again has no number for the moment.
    if (!CompanyDatabase()
             .QueryValue(QStringLiteral(R"(SELECT 1 FROM "PR Time card header" WHERE Process = ? )"
                                        R"(AND ("Check" <> 0 OR ?) AND Posted = 0 LIMIT 1)"),
                         {run.Process(), stored.IsHandwritten()})
             .IsNull())
        Abandon(QStringLiteral(
            "Checks of this payroll are printed but not confirmed.  Please confirm or cancel them first."));
}

// The field of the card that a pay item adds to; none for an employer's contribution.
FieldArray<Money>* Total(const clsPRDeduction& item, clsPRTimeCardHeader& card) {
    const bool taxable = item.TaxBits() != 0;
    if (item.Func() == u"MP") return taxable ? &card.TaxableOtherPay : &card.NontaxableOtherPay;
    if (item.Func() != u"MD") return nullptr;
    switch (item.AddTaxBits()) {
    case 0:
        return taxable ? &card.TaxableOtherDeductions : &card.NontaxableOtherDeductions;
    case Taxes::Federal:
        return &card.FederalWithholding;
    case Taxes::FICA:
        return &card.FICAWithholding;
    case Taxes::Medicare:
        return &card.MedicareWithholding;
    case Taxes::State:
        return &card.StateWithholding;
    case Taxes::FUTA:
        return &card.EmployersFUTA;
    case Taxes::SUTA:
        return &card.EmployersSUTA;
    case Taxes::SDI:
        return &card.EmployersSDI;
    case Taxes::x401k:
        return &card.x401k;
    default:
        return nullptr;
    }
}

} // namespace

void clsPRCalculation::AddPayItem(const clsPRDeduction& item, Money amount, clsPRTimeCardHeader& card) {
    if (FieldArray<Money>* total = Total(item, card)) (*total)[ThisCard] = (*total)[ThisCard]() + amount;
}

clsPRCalculation::Rates clsPRCalculation::PayRates(const QString& craft, const clsPREmployee& employee,
                                                   double regularHours) {
    clsPRCraft known(employee.DataFile());
    if (!craft.trimmed().isEmpty() && known.Read("=", craft))
        return {known.RegularRate().ToDouble(), known.OvertimeRate().ToDouble(),
                known.PremiumRate().ToDouble()};
    double regular = employee.PayRate().ToDouble();
    if (employee.EmployeeType() != u"H")
        regular = regularHours != 0 ? regular / regularHours : regular * employee.PayPeriods() / 2080;
    return {regular, regular * ControlInfo().PayrollOvertimeRate(),
            regular * ControlInfo().PayrollPremiumRate()};
}

bool clsPRCalculation::GrossPay(clsPREmployee& employee, clsPRTimeCardHeader& card) {
    for (FieldArray<double>* hours :
         {&card.RegularHours, &card.OvertimeHours, &card.PremiumHours, &card.UndistributedHours,
          &card.VacationHours, &card.SickHours, &card.PersonalHours})
        (*hours)[ThisCard] = 0;
    for (FieldArray<Money>* amount :
         {&card.RegularPay, &card.OvertimePay, &card.PremiumPay, &card.UndistributedPay, &card.VacationPay,
          &card.SickPay, &card.PersonalPay, &card.NontaxableOtherPay, &card.TaxableOtherPay,
          &card.NontaxableOtherDeductions, &card.TaxableOtherDeductions})
        (*amount)[ThisCard] = Money();

    std::list<clsPRTimeCardDetail>& lines = card.Detail();
    double worked = 0; // without the hours that lines take back
    for (const clsPRTimeCardDetail& line : lines) {
        worked += std::max(line.RegularHours(), 0.0);
        card.RegularHours[ThisCard] = card.RegularHours[ThisCard]() + line.RegularHours();
        card.OvertimeHours[ThisCard] = card.OvertimeHours[ThisCard]() + line.OvertimeHours();
        card.PremiumHours[ThisCard] = card.PremiumHours[ThisCard]() + line.PremiumHours();
    }
    const auto ratesOf = [&](const clsPRTimeCardDetail& line) {
        const bool takesBack = line.RegularHours() < 0 || line.OvertimeHours() < 0 || line.PremiumHours() < 0;
        return PayRates(line.Craft(), employee, takesBack ? 0 : worked);
    };
    // A line that takes hours back lowers the salary by those of an average period. The others share the rest
    // as their crafts would pay them.
    double scale = 1;
    const bool isSalaried = employee.EmployeeType() == u"S";
    const double average = isSalaried ? PayRates({}, employee, 0).Regular : 0;
    if (isSalaried) {
        card.RegularPay[ThisCard] = employee.PayRate().Rounded();
        double worth = 0, shared = card.RegularPay[ThisCard]().ToDouble();
        for (const clsPRTimeCardDetail& line : lines) {
            if (line.RegularHours() < 0)
                shared -= line.RegularHours() * average;
            else
                worth += line.RegularHours() * ratesOf(line).Regular;
        }
        if (worth != 0) scale = shared / worth;
    }
    RunningRounding regular, overtime, premium;
    for (clsPRTimeCardDetail& line : lines) {
        const Rates rates = ratesOf(line);
        const bool isAverage = isSalaried && line.RegularHours() < 0;
        line.RegularPay = regular.Next(line.RegularHours() * (isAverage ? average : rates.Regular * scale));
        line.OvertimePay = overtime.Next(line.OvertimeHours() * rates.Overtime);
        line.PremiumPay = premium.Next(line.PremiumHours() * rates.Premium);
        if (!isSalaried) card.RegularPay[ThisCard] = card.RegularPay[ThisCard]() + line.RegularPay();
        card.OvertimePay[ThisCard] = card.OvertimePay[ThisCard]() + line.OvertimePay();
        card.PremiumPay[ThisCard] = card.PremiumPay[ThisCard]() + line.PremiumPay();
    }
    return !card.TotalPay().IsZero();
}

void clsPRCalculation::DeductionsAndPays(const clsPRHistory& run, clsPRTimeCardHeader& card, bool beforeTaxes,
                                         Money& netPay) {
    clsPRDeductionAssignment assignments(card.DataFile());
    clsPRDeduction item(card.DataFile());
    std::set<std::pair<QString, QString>> calculated;
    for (const clsPRDeductionAssignment& assigned : Each(assignments, "PrimaryKey", card.Employee())) {
        if (!item.Read("=", assigned.Deduction(), assigned.State())) continue;
        if (const QString problem = item.Problem(); !problem.isEmpty()) {
            if (item.IsInUse(run, card.Employee()) && !problems.contains(problem)) problems << problem;
            continue;
        }
        if (!calculated.insert({item.Deduction().toUpper(), item.State()}).second) continue; // assigned twice
        clsPRDeductionDetail& detail = card.PayItems.Add();
        detail.Begin(card, item);
        if (!item.IsTimeToPay(run, card.Employee(), beforeTaxes, detail)) {
            card.PayItems().pop_back();
            continue;
        }
        if (item.IsForLines()) {
            for (const clsPRTimeCardDetail& line : card.Detail())
                if (item.IsTimeToPayDetail(line)) item.CalculateDetail(run, line, detail, netPay);
        } else {
            item.Calculate(card, run, detail, netPay, taken.Of(card.Employee(), item));
        }
        // Income tax ends at 0, whatever a credit for children comes to.
        const FieldArray<Money>* total = Total(item, card);
        if (!beforeTaxes && (total == &card.FederalWithholding || total == &card.StateWithholding))
            if (const Money tax = (*total)[ThisCard]() + detail.TotalAmount(); tax < Money()) {
                detail.Amount[0] = detail.Amount[0]() - tax;
                detail.Post(item.DebitAccount(), item.CreditAccount(), -tax);
                netPay += tax;
            }
        const Money amount = detail.TotalAmount();
        if (amount.IsZero())
            card.PayItems().pop_back();
        else
            AddPayItem(item, amount, card);
    }
}

void clsPRCalculation::FromGrossToNet(clsPREmployee& employee, const clsPRHistory& run,
                                      clsPRTimeCardHeader& card, clsPRTax& tax, const EarlierWages& earlier) {
    card.State = employee.WorkingState();
    card.Process = run.Process();
    card.PayItems().clear();
    card.x401k[ThisCard] = Money();
    card.RefreshHistoricalTotals(run);
    Money netPay = card.TotalPay();
    DeductionsAndPays(run, card, true, netPay);
    FederalTax(employee, card, tax, netPay, earlier);
    StateTax(employee, run, card, tax, netPay, earlier);
    DeductionsAndPays(run, card, false, netPay);
}

QStringList clsPRCalculation::ChangesSince(clsPRHistory& run) {
    const ReadLock together(CompanyDatabase());
    clsPRTax tax(run.PostDate());
    const ReadLock taxes(tax.DataFile());
    ControlInfo().Read();
    // The employer's taxes leave the net pay as it is.
    const bool limitsMatter =
        !CompanyDatabase()
             .QueryValue(QStringLiteral(R"(SELECT 1 FROM "PR State Tax" )"
                                        R"(WHERE "SUT Employee rate" <> 0 OR "SDI Employee rate" <> 0)"))
             .IsNull();
    const EarlierWages earlier = limitsMatter ? EarlierWages(run.PostDate(), run.Process()) : EarlierWages();
    taken = run.ItemsAgain() ? TakenItems() : TakenItems(run);
    const QStringList calculated = run.Calculated().split(u'\n'); // not by an older program
    QStringList leftOut;                                          // such as who has left before the period
    for (const NamedEmployee& each : WhoIsLeftOut(run)) leftOut << each.Employee;
    QStringList changes;
    clsPREmployee employee;
    const auto compare = [&](clsPRTimeCardHeader& card, Money pay, Money net) {
        const bool isOut = employee.EmployeeType() == u"I" || leftOut.contains(card.Employee());
        const bool isPaid = !isOut && GrossPay(employee, card);
        if (const QString problem = TaxProblem(employee, tax); isPaid && !problem.isEmpty()) {
            changes << problem;
            return;
        }
        if (isPaid) FromGrossToNet(employee, run, card, tax, earlier);
        const Money newNet = isPaid ? card.NetPay() : Money();
        const QString text = employee.FullName() + QStringLiteral(": %1 instead of %2");
        if (newNet != net)
            changes << text.arg(net.ToText(), newNet.ToText());
        else if (card.TotalPay() != pay) // deductions take what is left
            changes << text.arg(pay.ToText(), card.TotalPay().ToText()) +
                           QStringLiteral(" before deductions");
    };
    clsPRTimeCardHeader cards;
    for (clsPRTimeCardHeader& card : Each(cards, "ByProcess", run.Process()))
        if (card.Check() == 0 && calculated.contains(card.Employee()) && employee.Read("=", card.Employee()))
            compare(card, card.TotalPay(), card.NetPay());

    // Whose time card was late
    for (const NamedEmployee& each : PaidSalaries(run)) leftOut << each.Employee;
    clsPRTimeCardHeader late;
    if (!run.Calculated().isEmpty())
        for (const QString& code : run.Employees(false))
            if (!calculated.contains(code) && !leftOut.contains(code) && employee.Read("=", code) &&
                late.Read("=", code, clsPRTimeCardHeader::Waiting))
                compare(late, {}, {});
    return changes;
}

bool clsPRCalculation::CalculatePayroll(clsPRHistory& history, const QStringList& leftOut, bool itemsAgain) {
    clsPRHistory stored;
    bool calculated = false;
    const bool done = RunInTransaction(CompanyDatabase(), Title, [&] {
        calculated = false;
        if (!CheckPostingDate(history.PostDate(), Title)) throw Abandoned{};
        clsPRTax tax(history.PostDate());
        const ReadLock together(tax.DataFile());
        if (const QString missing = tax.Missing(); !missing.isEmpty()) Abandon(missing);
        RefusePrintedRun(history);
        ControlInfo().Read();

        clsPRHistory run; // a copy, since the work may start anew
        run.Assign(history);
        run.EndingCheck = 0; // may be left of a check by hand
        run.RenewNumber();
        run.PROTRate = ControlInfo().PayrollOvertimeRate();
        run.PayrollPremiumRate = ControlInfo().PayrollPremiumRate();
        run.ItemsAgain = itemsAgain;
        run.TakenBack = false;
        SetEntered(run);
        run.Save();
        if (const QStringList anew = clsPRTimeCardHeader().TypedAnew(run.Process());
            !anew.isEmpty() &&
            !AskCarefully(FirstLines(QStringLiteral("Replace the hours of this payroll with those that "
                                                    "were typed after its checks were printed?"),
                                     anew) +
                              QStringLiteral("\n\nIf the new hours are for the next payroll, answer No, and "
                                             "print the checks again."),
                          Title))
            throw Abandoned{};
        clsPRTimeCardHeader().ReturnToWaiting(run.Process());
        const EarlierWages earlier(run.PostDate(), run.Process());
        taken = itemsAgain ? TakenItems() : TakenItems(run);

        QStringList codes = run.Employees(false), known = run.Calculated().split(u'\n', Qt::SkipEmptyParts);
        for (QStringList* list : {&codes, &known})
            list->removeIf([&](const QString& code) { return leftOut.contains(code); });
        Progress progress(QStringLiteral("Payroll Calculation"), int(codes.size()));
        PayrollAccounts accounts(run);
        QStringList skipped;
        problems.clear();
        clsPREmployee employee;
        for (const QString& code : codes) {
            clsPRTimeCardHeader card;
            if (!employee.Read("=", code) || card.Read("=", code, run.Process())) continue; // paid by the run
            progress.Reached(employee.FullName());
            progress.Advance();
            if (!card.Read("=", code)) {
                card.AddNew();
                card.Employee = code;
                SetEntered(card);
            }
            if (!GrossPay(employee, card)) continue;
            if (const QString problem = TaxProblem(employee, tax); !problem.isEmpty()) {
                (employee.PayPeriods() > 0 ? problems : skipped) << problem;
                continue;
            }
            FromGrossToNet(employee, run, card, tax, earlier);
            if (card.NetPay() < Money())
                problems << QStringLiteral("The pay of %1 comes to %2.")
                                .arg(employee.FullName(), card.NetPay().ToText());
            card.AddCurrentToHistoricalTotals();
            card.Save();
            accounts.Check(employee, card);
            if (!known.contains(code)) known << code;
            calculated = true;
        }
        if (!problems.isEmpty()) Abandon(FirstLines(QStringLiteral("No payroll was calculated."), problems));
        if (!accounts.Missing().isEmpty())
            Abandon(FirstLines(QStringLiteral(
                                   "No payroll was calculated, since these amounts have no General Ledger "
                                   "posting account:"),
                               accounts.Missing()) +
                    accounts.Hint());
        if (!skipped.isEmpty())
            AppMsgBox(FirstLines(QStringLiteral("These employees were left out:"), skipped), InformationIcon,
                      Title);
        if (!calculated) {
            if (skipped.isEmpty())
                AppMsgBox(QStringLiteral("There are no qualified employees in the range you specified."),
                          InformationIcon, Title);
            if (history.Process() == 0) throw Abandoned{};
        }
        run.Calculated = known.join(u'\n');
        run.Save();
        run.SaveInControlInformation();
        stored.Assign(run);
    });
    if (!done) {
        ControlInfo().Read();
        return false;
    }
    history.Assign(stored);
    return calculated;
}
