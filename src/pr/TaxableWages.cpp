#include "pr/TaxableWages.h"

#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTax.h"
#include "pr/clsPRTimeCardHeader.h"
#include <map>

void TaxableWages::Defer(Money amount, Money thisYear, Money limit, const clsPRStateTax& state) {
    deferred = amount;
    aboveLimit = std::clamp(thisYear - limit, Money(), std::max(amount, Money()));
    taxedDeferrals = Taxes::FICA | Taxes::Medicare | Taxes::FUTA;
    if (state.Tax401k()) taxedDeferrals |= Taxes::State;
    if (state.SUT401k()) taxedDeferrals |= Taxes::SUTA;
    if (state.SDI401k()) taxedDeferrals |= Taxes::SDI;
}

TaxableWages::TaxableWages(clsPRTimeCardHeader& card, clsPRTax& tax)
    : pay(card.TotalPay() - card.UndistributedPay[ThisCard]() - card.NontaxableOtherPay[ThisCard]()) {
    const Money amount = card.x401k[ThisCard]();
    clsPRStateTax state(card.DataFile());
    if (!state.Read("=", card.State())) state.AddNew();
    Defer(amount, card.x401k[YearToDate]() + amount, tax.Federal401kCutoff(), state);

    clsPRDeduction item(card.DataFile());
    for (const clsPRDeductionDetail& detail : card.PayItems())
        if (item.ReadTaken(detail))
            items.append(
                {item.Func(), item.TaxBits(), item.AddTaxBits(), item.TaxBits(), detail.TotalAmount()});
}

Money TaxableWages::Sum(Taxes::Bits tax, int Item::*taxability) const {
    Money wages = pay;
    if (tax == Taxes::Federal)
        wages += aboveLimit - deferred;
    else if (!(taxedDeferrals & tax))
        wages -= deferred;
    for (const Item& item : items) {
        const bool isCounted = item.*taxability & tax;
        if (item.Func == u"MP") { // the card has it in the pay when any tax counted it
            if (isCounted && !item.Taxed) wages += item.Amount;
            if (!isCounted && item.Taxed) wages -= item.Amount;
        }
        // Deferrals are told by the card, and what the employer contributes is no pay.
        if (item.Func == u"MD" && !isCounted && !(item.AddTax & Taxes::x401k)) wages -= item.Amount;
    }
    return wages;
}

Money TaxableWages::AddedTo(Taxes::Bits tax) const {
    Money added;
    for (const Item& item : items)
        if (item.Func != u"MP" && item.AddTax == tax) added += item.Amount;
    return added;
}

// Two queries for all: there may be a year's checks of a thousand people.
QList<PaidCheck> PaidChecks(const QDate& first, const QDate& last, const QString& employee) {
    QString chosen = QStringLiteral(R"(c."Check date" BETWEEN ? AND ?)");
    Values bound{first, last};
    if (!employee.isEmpty()) {
        chosen += QStringLiteral(" AND c.Employee = ?");
        bound.append(FormatKey(employee, 6));
    }
    const Money limit = clsPRTax(last).Federal401kCutoff();
    std::map<QString, clsPRStateTax> states;
    QList<PaidCheck> checks;
    QHash<std::pair<QString, qint64>, qsizetype> places;
    for (const Values& card : CompanyDatabase().Query(
             QStringLiteral(
                 R"sql(SELECT Employee, Process, "Working state", "Check", "Weeks worked", )sql"
                 R"sql("Check date", "Federal withholding", "FICA withholding" + "Employer's FICA", )sql"
                 R"sql("Medicare withholding" + "Employer's Medicare", )sql"
                 R"sql("Regular pay" + "Overtime pay" + "Premium pay" + "Vacation pay" + "Sick pay" )sql"
                 R"sql(+ "Personal pay" + "Taxable other pay", "401(k)", "YTD 401(k)" )sql"
                 R"sql(FROM "PR Time card header" c WHERE %1 ORDER BY Employee, "Check date", Process)sql")
                 .arg(chosen),
             bound)) {
        PaidCheck check{card[0].ToText(),     card[2].ToText(), int(card[1].ToInt()), int(card[3].ToInt()),
                        int(card[4].ToInt()), card[5].ToDate(), card[6].ToMoney(),    card[7].ToMoney(),
                        card[8].ToMoney(),    TaxableWages()};
        clsPRStateTax& state = states[check.State];
        if (state.State().isEmpty()) state.Read("=", check.State);
        check.Wages.pay = card[9].ToMoney();
        check.Wages.Defer(card[10].ToMoney(), card[11].ToMoney(), limit, state);
        places[{check.Employee, check.Process}] = checks.size();
        checks.append(check);
    }
    for (const Values& item : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT d.Employee, d.Process, )"
                            R"(coalesce(i.Function, d.Function), coalesce(i.Taxable, d."Wages taxable"), )"
                            R"(coalesce(i."Add to tax", d."Add to tax"), coalesce(i.Taxable, d.Taxable), %1 )"
                            R"(FROM "PR Time card header" c )"
                            R"(JOIN "PR Deduction detail" d ON d.Employee = c.Employee )"
                            R"(AND d.Process = c.Process LEFT JOIN "PR Deductions" i ON d.Function = '' )"
                            R"(AND i.Deduction = d.Deduction AND i.State = d.State WHERE %2)")
                 .arg(clsPRDeductionDetail::TotalAmountInSQL(), chosen),
             bound))
        checks[places[{item[0].ToText(), item[1].ToInt()}]].Wages.items.append(
            {item[2].ToText(), int(item[3].ToInt()) & Taxes::All, int(item[4].ToInt()) & Taxes::All,
             int(item[5].ToInt()) & Taxes::All, item[6].ToMoney()});
    return checks;
}

QList<FederalWages> FederalWagesSince(const QDate& first, const QList<PaidCheck>& checks, Money wageBase) {
    const auto limited = [&](Money wages) { return wageBase ? std::min(wages, wageBase) : wages; };
    QList<FederalWages> employees;
    QString employee;
    Money subject; // the employee's wages of the year on which social security is due
    for (const PaidCheck& check : checks) {
        if (check.Employee != employee) subject = Money();
        employee = check.Employee;
        const bool isExempt = check.SocialSecurity.IsZero() && check.Medicare.IsZero();
        const Money earlier = subject;
        if (check.Number != 0 && !isExempt) subject += check.Wages.Of(Taxes::FICA);
        if (check.Date < first) continue;
        if (employees.isEmpty() || employees.last().Employee != employee) employees.append({employee});
        if (check.Number == 0) continue;
        FederalWages& wages = employees.last();
        wages.Income += check.Wages.Of(Taxes::Federal);
        wages.SocialSecurity += limited(subject) - limited(earlier);
        if (!isExempt) wages.Medicare += check.Wages.Of(Taxes::Medicare);
        wages.Deferred += check.Wages.Deferred();
    }
    return employees;
}
