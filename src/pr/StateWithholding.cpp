#include "pr/StateWithholding.h"

#include <cmath>

namespace {

// Intermediate results keep four decimals, halves to even.
Money FourDecimals(double amount) {
    return Money::FromUnits(std::llrint(amount * Money::Scale));
}

Money Product(double factor, Money amount) {
    return FourDecimals(factor * amount.ToDouble());
}

Money operator*(int count, Money amount) {
    return Money::FromUnits(count * amount.Units());
}

Money NotNegative(Money amount) {
    return std::max(amount, Money());
}

// One check under calculation. A method that looks values up under another filing status changes only this
// copy of it.
class Calculation {
public:
    Calculation(const StateCheck& state, clsPRTax& taxes)
        : check(state), tax(taxes), filer(state.Filer), status(filer.Status), n(state.Exemptions),
          a(state.AdditionalExemptions), s(state.SpecialExemptions), wages(Yearly(state.StateWages)) {}

    Money Common() { return OnTaxable(wages - Exemptions()); }
    Money SingleForHead() {
        if (status == "H") status = "S";
        return Common();
    }
    Money WithDeduction() { return OnTaxable(wages - Deduction() - Exemptions()); }
    Money WithAdditional() { return OnTaxable(wages - Exemptions() - a * tax.AdditionalExemption(filer)); }
    Money WithDeductionAndCredit() {
        const Money taxable = wages - Deduction();
        return taxable > Money() ? NotNegative(ForPeriod(Tax(taxable) - Credit())) : Money();
    }

    Money StateTaxAL() {
        const QString own = status;
        status = own == "H" || own == "M" ? "M" : "S";
        const Money personal = own == "ZE" ? Money() : tax.PersonalExemption(filer);
        status = own == "M" ? "M" : "S";
        return OnTaxable(wages - personal - n * tax.AdditionalExemption(filer) - Deduction() - FederalTax());
    }
    Money StateTaxAZ() { return check.FederalWithholding.Times(tax.FederalWithholdingDeductionRate(filer)); }
    Money StateTaxAR() { return NotNegative(ForPeriod(Tax(wages - Deduction()) - Credit())); }
    Money StateTaxCA() {
        if (status == "M2") status = "S";
        const QString own = status;
        if (own == "M1" && n + a <= 1) status = "S";
        const Money lowIncome = tax.SurplusTaxCutoff(filer), deduction = Deduction();
        status = own;
        const Money taxable = wages - Exemptions() - deduction;
        if (wages <= lowIncome || taxable <= Money()) return {};
        return NotNegative(ForPeriod(Tax(taxable) - a * tax.AdditionalExemptionCredit(filer)));
    }
    Money StateTaxCT() {
        if (status == "NON") return {};
        Money exemption = tax.StandardDeductionMax(filer);
        const Money step = tax.PersonalExemption(filer), start = tax.StandardDeductionMin(filer);
        if (wages > start && !step.IsZero()) // it falls by a step for each step of wages above the start
            exemption -= int((wages - start - 0.01_usd).ToDouble() / step.ToDouble() + 1) * step;
        const TaxBrackets credits = tax.PersonalTaxCreditRateTable(filer);
        if (status == "RD") status = "RA";
        const Money yearly = Tax(wages - NotNegative(exemption));
        return NotNegative(ForPeriod(Product(1 - StepTableValue(wages, credits), yearly)));
    }
    Money StateTaxGA() {
        return OnTaxable(wages - Exemptions() - a * tax.AdditionalExemption(filer) -
                         s * tax.SpecialExemptionCredit(filer) - Deduction());
    }
    Money StateTaxHI() {
        if (status == "UH") status = "S";
        return Common();
    }
    Money StateTaxIA() {
        const Money deduction = n > 1 ? tax.StandardDeductionMax(filer) : tax.StandardDeductionMin(filer);
        const Money taxable = wages - deduction - FederalTax();
        if (taxable <= Money()) return {};
        const int credits = n <= 2 ? n : 2 + (n - 2) * 2; // double from the third exemption on
        return NotNegative(ForPeriod(Tax(taxable) - credits * tax.PersonalExemptionCredit(filer)));
    }
    Money StateTaxLA() {
        const Money exempt = Exemptions() + a * tax.AdditionalExemption(filer);
        return NotNegative(ForPeriod(Tax(wages)) - ForPeriod(Tax(exempt)));
    }
    Money StateTaxMA() {
        const Money contributions = AtMostFederal(Yearly(check.FICAWithholding + check.MedicareWithholding));
        const Money exempt = n > 0 ? Exemptions() + tax.AdditionalExemption(filer) : Money();
        const Money taxable = wages - contributions - exempt;
        if (taxable <= tax.LowIncomeCredit(filer)) return {};
        Money yearly = Tax(taxable);
        if (a != 0) yearly -= tax.AdditionalExemptionCredit(filer);
        if (s != 0) yearly -= tax.SpecialExemptionCredit(filer);
        return NotNegative(ForPeriod(yearly));
    }
    Money StateTaxMD() {
        const Money taxable = wages - Exemptions() - Deduction();
        if (taxable <= Money()) return {};
        return ForPeriod(Tax(taxable) + Product(s / 10000.0, taxable)); // s: the local rate, 3.20 % as 320
    }
    Money StateTaxME() {
        const Money yearly = Tax(wages - Exemptions()).Rounded();
        return yearly < tax.LowIncomeCredit(filer) ? Money() : ForPeriod(yearly);
    }
    Money StateTaxMO() {
        const int exemptions = status == "H" ? std::max(n + a, 0) : n;
        return OnTaxable(wages - exemptions * tax.PersonalExemption(filer) - Deduction() -
                         AtMostFederal(FederalTax()));
    }
    Money StateTaxNC() {
        if (status == "W") status = "M";
        const Money exemption = wages >= tax.SurplusTaxCutoff(filer) ? tax.AdditionalExemption(filer)
                                                                     : tax.PersonalExemption(filer);
        return OnTaxable(wages - n * exemption - Deduction());
    }
    Money StateTaxND() {
        if (tax.PostDate() >= QDate(2002, 2, 1)) return Common();
        return Product(tax.FederalWithholdingDeductionRate(filer), check.FederalWithholding).Rounded();
    }
    Money StateTaxOK() {
        if (status == "MS")
            status = "S";
        else if (status == "H" || status == "W")
            status = "MJ";
        const Money cutoff = tax.SurplusTaxCutoff(filer);
        const Money surplus = NotNegative(wages - cutoff), usual = wages - surplus;
        const Money federal =
            NotNegative(Product(tax.FederalWithholdingDeductionRate(filer),
                                usual - n * tax.FederalWithholdingAllowance(check.FederalStatus) -
                                    tax.FederalStandardDeduction(check.FederalStatus)));
        const Money yearly =
            Tax(usual - Deduction() - Exemptions() - federal) + surplus.Times(tax.SurplusTaxRate(filer));
        return NotNegative(ForPeriod(yearly));
    }
    Money StateTaxOR() {
        if (n > 2) status = "M";
        const Money taxable = Yearly(check.FederalWages) - AtMostFederal(FederalTax());
        return taxable > Money() ? NotNegative(ForPeriod(Tax(taxable) - Credit())) : Money();
    }
    Money StateTaxPA() { return OnTaxable(wages); }
    Money StateTaxPR() {
        const QString own = status;
        const bool none = own == "MZ" || own == "SZ" || own == "HZ";
        if (own == "HC") status = "MC";
        const Money personal = none ? Money() : tax.PersonalExemption(filer);
        status = own;
        const int dependents = (own == "HC" || own == "HZ") && n > 0 ? n - 1 : n;
        return OnTaxable(wages - personal - dependents * tax.AdditionalExemption(filer) -
                         a * tax.AdditionalExemptionCredit(filer));
    }
    Money StateTaxSC() { return OnTaxable(wages - Exemptions() - (n != 0 ? Deduction() : Money())); }
    Money StateTaxWI() {
        const Money lower = tax.StandardDeductionMin(filer), upper = tax.StandardDeductionMax(filer);
        Money deduction;
        if (wages < upper || wages < lower) deduction = tax.StandardDeductionValue(filer);
        if (wages >= lower && wages < upper)
            deduction -= Product(tax.StandardDeductionRate(filer), wages - lower);
        const Money taxable = wages - deduction - Exemptions();
        if (taxable > Money()) return NotNegative(ForPeriod(Tax(taxable) - Credit()));
        if (n != 0) return {};
        return NotNegative(Product(tax.FederalWithholdingDeductionRate(filer), check.StateWages));
    }

private:
    Money Yearly(Money amount) const { return check.PayPeriods * amount; }
    Money ForPeriod(Money yearly) const { return Money(yearly.ToDouble() / check.PayPeriods); }
    Money Tax(Money taxable) { return BracketTax(taxable, tax.TaxTable(filer)); }
    Money OnTaxable(Money taxable) { return taxable > Money() ? ForPeriod(Tax(taxable)) : Money(); }
    Money Exemptions() { return n * tax.PersonalExemption(filer); }
    Money Credit() { return n * tax.PersonalExemptionCredit(filer); }
    Money Deduction() { return tax.StandardDeduction(filer, wages); }
    Money FederalTax() const { return Yearly(check.FederalWithholding); }
    Money AtMostFederal(Money amount) { return std::min(amount, tax.FederalWithholdingDeductionMax(filer)); }

    const StateCheck& check;
    clsPRTax& tax;
    TaxFiler filer;
    QString& status; // of the filer
    int n, a, s;     // personal, additional and special exemptions
    Money wages;     // of a year
};

using Method = Money (Calculation::*)();
const QHash<QString, Method>& Methods() {
    using C = Calculation;
    static const QHash<QString, Method> methods{{"AL", &C::StateTaxAL},
                                                {"AZ", &C::StateTaxAZ},
                                                {"AR", &C::StateTaxAR},
                                                {"CA", &C::StateTaxCA},
                                                {"CO", &C::Common},
                                                {"CT", &C::StateTaxCT},
                                                {"DE", &C::WithDeductionAndCredit},
                                                {"DC", &C::Common},
                                                {"GA", &C::StateTaxGA},
                                                {"HI", &C::StateTaxHI},
                                                {"ID", &C::SingleForHead},
                                                {"IL", &C::WithAdditional},
                                                {"IN", &C::WithAdditional},
                                                {"IA", &C::StateTaxIA},
                                                {"KS", &C::Common},
                                                {"KY", &C::WithDeductionAndCredit},
                                                {"LA", &C::StateTaxLA},
                                                {"ME", &C::StateTaxME},
                                                {"MD", &C::StateTaxMD},
                                                {"MA", &C::StateTaxMA},
                                                {"MI", &C::Common},
                                                {"MN", &C::Common},
                                                {"MS", &C::WithDeduction},
                                                {"MO", &C::StateTaxMO},
                                                {"MT", &C::Common},
                                                {"NE", &C::Common},
                                                {"NJ", &C::Common},
                                                {"NM", &C::Common},
                                                {"NY", &C::WithDeduction},
                                                {"NC", &C::StateTaxNC},
                                                {"ND", &C::StateTaxND},
                                                {"OH", &C::Common},
                                                {"OK", &C::StateTaxOK},
                                                {"OR", &C::StateTaxOR},
                                                {"PA", &C::StateTaxPA},
                                                {"PR", &C::StateTaxPR},
                                                {"RI", &C::SingleForHead},
                                                {"SC", &C::StateTaxSC},
                                                {"UT", &C::Common},
                                                {"VT", &C::Common},
                                                {"VA", &C::WithDeduction},
                                                {"WV", &C::Common},
                                                {"WI", &C::StateTaxWI}};
    return methods;
}

} // namespace

bool HasStateMethod(const QString& state) {
    return Methods().contains(state);
}

Money StateWithholding(const StateCheck& check, clsPRTax& tax) {
    const Method method = Methods().value(check.Filer.State);
    return method ? (Calculation(check, tax).*method)() : Money();
}

Money BracketTax(Money amount, const TaxBrackets& brackets) {
    Money tax, lower;
    for (const TaxBracket& bracket : brackets) {
        const bool last = bracket.Limit.IsZero() || amount < bracket.Limit;
        const Money within = (last ? amount : bracket.Limit) - lower;
        tax = FourDecimals(tax.ToDouble() + bracket.Rate * within.ToDouble());
        if (last) break;
        lower = bracket.Limit;
    }
    return tax;
}

double StepTableValue(Money amount, const TaxBrackets& brackets) {
    for (const TaxBracket& bracket : brackets)
        if (bracket.Limit.IsZero() || amount < bracket.Limit) return bracket.Rate;
    return 0;
}
