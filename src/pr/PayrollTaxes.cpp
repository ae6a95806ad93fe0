#include "pr/PayrollTaxes.h"

#include "pr/StateWithholding.h"
#include "pr/TaxableWages.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTimeCardHeader.h"

namespace {

const QString Exempt = QStringLiteral("TE"); // from income tax

// A rate on the wages, up to what it comes to on a year's wages of the base.
Money CappedTax(Money wages, double rate, Money base, Money earlier) {
    if (wages <= Money()) return {};
    const Money most = base.Times(rate) - earlier;
    return std::clamp(wages.Times(rate), Money(), std::max(most, Money()));
}

// Sets a tax of the employee, besides what deductions have added to it before.
void Withhold(FieldArray<Money>& field, Money amount, Money added, Money& netPay) {
    ToTheLimitsOfNetPay(amount, netPay);
    field[ThisCard] = added + amount;
}

} // namespace

EarlierWages::EarlierWages(const QDate& postDate, int process, const QString& employee) {
    for (const PaidCheck& check : PaidChecks(YearStart(postDate), YearEnd(postDate), employee))
        if (check.Process < process)
            for (const int tax : {Taxes::FUTA, Taxes::SUTA, Taxes::SDI})
                sums[{check.Employee.toUpper(), tax}] += check.Wages.Taxed(Taxes::Bits(tax));
}

// A tax whose rate may change within the year, and from state to state: the wages count against its yearly
// limit.
Money EarlierWages::TaxOn(const TaxableWages& wages, const QString& employee, int tax, double rate,
                          Money base) const {
    return std::clamp(base - sums.value({employee.toUpper(), tax}), Money(),
                      std::max(wages.Of(Taxes::Bits(tax)), Money()))
        .Times(rate);
}

void ToTheLimitsOfNetPay(Money& amount, Money& netPay) {
    amount = std::clamp(amount.Rounded(), Money(), std::max(netPay, Money()));
    netPay -= amount;
}

QString TaxProblem(clsPREmployee& employee, clsPRTax& tax) {
    if (employee.PayPeriods() <= 0)
        return QStringLiteral("Please enter the number of pay periods for %1.").arg(employee.FullName());
    const QString federal = employee.FederalMaritalStatus();
    if (federal != Exempt && tax.FederalTaxTable(federal).isEmpty())
        return QStringLiteral("Please enter a Federal marital status for %1.").arg(employee.FullName());
    if (employee.WorkingState().isEmpty()) // as older books may have it
        return QStringLiteral("Please enter a tax state for %1.").arg(employee.FullName());
    const TaxFiler filer{employee.WorkingState(), employee.MaritalStatus()};
    if (!HasStateMethod(filer.State) || filer.Status == Exempt) return {};
    if (!tax.HasState(filer.State))
        return QStringLiteral("%1 works in %2, but there are no %2 income tax tables for %3.  To pay without "
                              "that tax, enter the marital status \"TE\" for %2 in Employee Setup.")
            .arg(employee.FullName(), filer.State, DateText(tax.PostDate()));
    QStringList statuses;
    QString exemptionKinds;
    if (!tax.EmployeeStateEntry(filer.State, statuses, exemptionKinds) || statuses.contains(filer.Status))
        return {};
    // The table for any status is mostly that of singles. Who has left is paid only by hand, with the tax that is typed.
    const bool isMissing = filer.Status.isEmpty() && statuses.size() > 1 && employee.EmployeeType() != u"I";
    if (isMissing || tax.TaxTable(filer).isEmpty())
        return QStringLiteral("Please enter a state filing status for %1 in %2.")
            .arg(employee.FullName(), filer.State);
    return {};
}

void FederalTax(clsPREmployee& employee, clsPRTimeCardHeader& card, clsPRTax& tax, Money& netPay,
                const EarlierWages& earlier) {
    const TaxableWages wages(card, tax);
    const QString status = employee.FederalMaritalStatus();
    const int periods = employee.PayPeriods();
    const Money yearly =
        Money::FromUnits(wages.Of(Taxes::Federal).Units() * periods -
                         tax.FederalWithholdingAllowance(status).Units() * employee.FederalExemptions());
    Money income;
    if (yearly > Money() && status != Exempt)
        income = Money(BracketTax(yearly, tax.FederalTaxTable(status)).ToDouble() / periods);
    Withhold(card.FederalWithholding, income, wages.AddedTo(Taxes::Federal), netPay);

    const auto share = [&](bool (clsPRTax::*read)(double&, Money&), Taxes::Bits kind, Money earlier) {
        double rate = 0;
        Money base;
        if (status == u"FE" || !(tax.*read)(rate, base)) return Money();
        const Money taxed = wages.Of(kind);
        if (base.IsZero()) return std::max(taxed, Money()).Times(rate); // of all wages
        return CappedTax(taxed, rate, base, earlier);
    };
    Withhold(card.FICAWithholding,
             share(&clsPRTax::FICARateAndCutoff, Taxes::FICA, card.FICAWithholding[YearToDate]()),
             wages.AddedTo(Taxes::FICA), netPay);
    card.EmployersFICA[ThisCard] =
        share(&clsPRTax::EFICARateAndCutoff, Taxes::FICA, card.EmployersFICA[YearToDate]());
    Withhold(card.MedicareWithholding,
             share(&clsPRTax::MedicareRateAndCutoff, Taxes::Medicare, card.MedicareWithholding[YearToDate]()),
             wages.AddedTo(Taxes::Medicare), netPay);
    card.EmployersMedicare[ThisCard] =
        share(&clsPRTax::EMedicareRateAndCutoff, Taxes::Medicare, card.EmployersMedicare[YearToDate]());

    double rate = 0;
    Money base;
    tax.FUTARateAndCutoff(rate, base);
    card.EmployersFUTA[ThisCard] =
        wages.AddedTo(Taxes::FUTA) +
        earlier.TaxOn(wages, card.Employee(), Taxes::FUTA, rate - tax.FUTAStateCredit(), base);
}

void StateTax(clsPREmployee& employee, const clsPRHistory& run, clsPRTimeCardHeader& card, clsPRTax& tax,
              Money& netPay, const EarlierWages& earlier) {
    const TaxableWages wages(card, tax);
    StateCheck check{{employee.WorkingState(), employee.MaritalStatus()}, employee.PayPeriods()};
    Money income;
    if (check.Filer.Status != Exempt) {
        check.Exemptions = employee.PersonalExemptions();
        check.AdditionalExemptions = employee.AdditionalExemptions();
        check.SpecialExemptions = employee.SpecialExemptions();
        check.StateWages = wages.Of(Taxes::State);
        check.FederalWages = wages.Of(Taxes::Federal);
        check.FederalWithholding = card.FederalWithholding[ThisCard]();
        check.FICAWithholding = card.FICAWithholding[ThisCard]();
        check.MedicareWithholding = card.MedicareWithholding[ThisCard]();
        check.FederalStatus = employee.FederalMaritalStatus();
        income = StateWithholding(check, tax);
        if (tax.Rounding(check.Filer)) income = income.Rounded(0);
    }
    Withhold(card.StateWithholding, income, wages.AddedTo(Taxes::State), netPay);

    clsPRStateTax state(card.DataFile());
    if (!state.Read("=", check.Filer.State)) state.AddNew();
    card.StateWithholdingAccount = state.TaxAccount() ? state.TaxAccount() : run.PayrollStateWHAccount();
    card.StateSUTAccount = state.SUTAccount();
    card.StateSDIAccount = state.SDIAccount();
    card.SUTAKept = true;
    card.SUTARate = state.SUTEmployerRate();
    card.SUTABase = state.SUTEmployerCutoff();

    const auto share = [&](Taxes::Bits kind, double percentage, Money cutoff) {
        return earlier.TaxOn(wages, card.Employee(), kind, percentage / 100, cutoff);
    };
    Withhold(card.SUTWithholding, share(Taxes::SUTA, state.SUTEmployeeRate(), state.SUTEmployeeCutoff()), {},
             netPay);
    card.EmployersSUTA[ThisCard] =
        wages.AddedTo(Taxes::SUTA) + share(Taxes::SUTA, state.SUTEmployerRate(), state.SUTEmployerCutoff());
    Withhold(card.SDIWithholding, share(Taxes::SDI, state.SDIEmployeeRate(), state.SDIEmployeeCutoff()), {},
             netPay);
    card.EmployersSDI[ThisCard] =
        wages.AddedTo(Taxes::SDI) + share(Taxes::SDI, state.SDIEmployerRate(), state.SDIEmployerCutoff());
}

QStringList MissingStateTaxes(int process) {
    QStringList states, withoutCutoff, missing;
    clsPRStateTax tax;
    const QString ofRun =
        QStringLiteral(R"(SELECT DISTINCT "Working state" FROM "PR Employees" WHERE Employee IN )"
                       R"((SELECT Employee FROM "PR Time card header" WHERE Process = ?) ORDER BY 1)");
    for (const Values& row : CompanyDatabase().Query(ofRun, {process}))
        if (const QString state = row[0].ToText(); !tax.Read("=", state))
            states << state;
        else if (tax.LacksCutoff())
            withoutCutoff << state;
    if (!states.isEmpty())
        missing << QStringLiteral("There is no State Tax Information for %1, so no unemployment tax was "
                                  "calculated there.")
                       .arg(states.join(QStringLiteral(", ")));
    if (!withoutCutoff.isEmpty())
        missing << QStringLiteral("For %1 a rate has no cutoff, so that tax was not calculated.  ")
                           .arg(withoutCutoff.join(QStringLiteral(", "))) +
                       HowToTaxAllWages;
    return missing;
}
