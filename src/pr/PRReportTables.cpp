#include "pr/PRReportTables.h"

#include "pr/TaxableWages.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTax.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"

namespace {

bool AnyPaid(const QDate& first, const QDate& last, const QString& state = {}) {
    return !CompanyDatabase()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM "PR Time card header" )"
                                           R"(WHERE "Check date" BETWEEN ?1 AND ?2 )"
                                           R"(AND (?3 = '' OR "Working state" = ?3) LIMIT 1)"),
                            {first, last, state})
                .IsNull();
}

QString QuarterTitle(const QDate& quarter) {
    return QStringLiteral("For the quarter ending ") + MonthText(quarter.addMonths(2), QStringLiteral(", "));
}

} // namespace

bool Compute941Totals(clsReport& report, const QDate& quarter) {
    const ReadLock together(CompanyDatabase());
    const QDate last = QuarterEnd(quarter);
    if (!AnyPaid(quarter, last)) return false;

    clsPRTax tax(last);
    double rate = 0, employersRate = 0, medicareRate = 0, employersMedicareRate = 0;
    Money wageBase, unused;
    tax.FICARateAndCutoff(rate, wageBase);
    tax.EFICARateAndCutoff(employersRate, unused);
    tax.MedicareRateAndCutoff(medicareRate, unused);
    tax.EMedicareRateAndCutoff(employersMedicareRate, unused);

    const QList<PaidCheck> checks = PaidChecks(YearStart(quarter), last);
    const QList<FederalWages> employees = FederalWagesSince(quarter, checks, wageBase);
    Money pay, withheld, securityWages, medicareWages;
    for (const FederalWages& wages : employees) {
        pay += wages.Income;
        securityWages += wages.SocialSecurity;
        medicareWages += wages.Medicare;
    }
    Money liability[3][32]; // by month and day
    for (const PaidCheck& check : checks) {
        if (check.Number == 0 || check.Date < quarter) continue;
        withheld += check.Federal;
        liability[check.Date.month() - quarter.month()][check.Date.day()] +=
            check.Federal + check.SocialSecurity + check.Medicare;
    }

    rate += employersRate;
    medicareRate += employersMedicareRate;
    report.Formulas("Federal withholding", withheld.Rounded());
    report.Formulas("Medicare rate", medicareRate * 100);
    report.Formulas("Medicare tax", medicareWages.Times(medicareRate));
    report.Formulas("Medicare wages", medicareWages.Rounded());
    report.Formulas("Number of employees", int(employees.size()));
    report.Formulas("Quarter title", QuarterTitle(quarter));
    report.Formulas("SS rate", rate * 100);
    report.Formulas("SS tax", securityWages.Times(rate));
    report.Formulas("SS wages", securityWages.Rounded());
    report.Formulas("Total pay", pay.Rounded());
    for (int month = 0; month < 3; ++month)
        report.Formulas(QStringLiteral("Tax month %1").arg(month + 1),
                        QString::fromLatin1(MonthNames[size_t(quarter.month() + month)]));
    auto& days = report.WorkTable<clsPRTaxLiability>();
    for (short day = 1; day <= 31; ++day) {
        days.AddNew();
        days.Day = day;
        for (int month = 0; month < 3; ++month) days.Month[month] = liability[month][day].Rounded();
        days.Save();
    }
    return true;
}

void BuildTaxableWages(clsPRTaxableWages& rows, int year) {
    const ReadLock together(CompanyDatabase());
    const QDate first(year, 1, 1), last(year, 12, 31);
    double unused = 0;
    Money wageBase;
    clsPRTax(last).FICARateAndCutoff(unused, wageBase);
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    for (const FederalWages& wages : FederalWagesSince(first, PaidChecks(first, last), wageBase)) {
        rows.AddNew();
        rows.Employee = wages.Employee;
        rows.Federal = wages.Income;
        rows.SocialSecurity = wages.SocialSecurity;
        rows.Medicare = wages.Medicare;
        rows.Deferred = wages.Deferred;
        rows.Save();
    }
    transaction.Commit();
}

bool BuildUnemploymentTable(clsReport& report, const QDate& quarter, const QString& state) {
    const ReadLock together(CompanyDatabase());
    const QDate last = QuarterEnd(quarter);
    if (!AnyPaid(quarter, last, state)) return false;

    double rate = 0;
    Money wageBase;
    QString taxID;
    if (state.isEmpty()) {
        clsPRTax tax(last);
        tax.FUTARateAndCutoff(rate, wageBase);
        rate = (rate - tax.FUTAStateCredit()) * 100;
        taxID = ControlInfo().FederalTaxID();
    } else {
        if (clsPRStateTax tax; tax.Read("=", state)) {
            rate = tax.SUTEmployerRate();
            wageBase = tax.SUTEmployerCutoff();
            taxID = tax.SUTID();
        }
        const SqlCondition taxed{
            QStringLiteral(R"(FROM "PR Time card header" )"
                           R"(WHERE "Check" <> 0 AND "Working state" = ? AND "Check date" BETWEEN ? AND ?)"),
            {state, quarter, last}};
        // What the last taxed check was taxed by holds for the whole quarter.
        if (const Rows figures = CompanyDatabase().Query(
                QStringLiteral(R"(SELECT "SUTA rate", "SUTA wage base" %1 AND "SUTA kept" )"
                               R"(ORDER BY "SUTA wage base" = 0, "Check date" DESC, Process DESC LIMIT 1)")
                    .arg(taxed.Text),
                taxed.Bound);
            !figures.IsEmpty()) {
            rate = figures[0][0].ToDouble();
            wageBase = figures[0][1].ToMoney();
        }
        report.Formulas(
            "Withheld",
            CompanyDatabase()
                .QueryValue(QStringLiteral(R"(SELECT sum("SUT withholding") )") + taxed.Text, taxed.Bound)
                .ToMoney());
    }

    const QList<PaidCheck> checks = PaidChecks(YearStart(quarter), last);
    auto& rows = report.WorkTable<clsPRQuarterlyUnemployment>();
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    const auto store = [&] {
        if (rows.Employee().isEmpty()) return;
        clsPREmployee employee;
        if (employee.Read("=", rows.Employee())) {
            rows.SSN = employee.SSN();
            rows.Name = employee.FullName();
        }
        rows.Save();
    };
    rows.AddNew();
    Money earned; // by the employee this year, in other states too
    QString employee;
    const Taxes::Bits tax = state.isEmpty() ? Taxes::FUTA : Taxes::SUTA;
    for (const PaidCheck& check : checks) {
        if (check.Employee != employee) {
            employee = check.Employee;
            earned = Money();
        }
        const Money wages = check.Number != 0 ? check.Wages.Of(tax) : Money();
        const Money taxed = std::min(earned + wages, wageBase) - std::min(earned, wageBase);
        earned += wages;
        if (check.Date < quarter || (!state.isEmpty() && check.State != state)) continue;
        if (rows.Employee() != employee) {
            store();
            rows.AddNew();
            rows.Employee = employee;
        }
        if (check.Number == 0) continue;
        rows.QTDWages = rows.QTDWages() + wages;
        rows.YTDWages = earned;
        rows.ExemptWages = rows.ExemptWages() + wages - taxed;
        rows.WeeksWorked = rows.WeeksWorked() + check.WeeksWorked;
    }
    store();
    transaction.Commit();

    QString name;
    for (const CodeAndName& known : StateList())
        if (known.Code == state) name = known.Name;
    report.Formulas("State", name);
    report.Formulas("Tax ID", taxID);
    report.Formulas("Tax rate", rate);
    report.Formulas("Quarter title", QuarterTitle(quarter));
    return true;
}

bool BuildDeductionHistory(clsPRDeductionHistory& rows, const DeductionHistoryChoice& choice) {
    SqlCondition chosen{QStringLiteral(R"(h."Post date" BETWEEN ? AND ? AND c."Check date" IS NOT NULL)"),
                        {choice.From, choice.To}};
    chosen &= RangeListToSQL(QStringLiteral("d.Employee"), choice.Employees, 6);
    chosen &= RangeListToSQL(QStringLiteral("d.Deduction"), choice.Deductions, 6);
    const Rows found = CompanyDatabase().Query(
        QStringLiteral(
            R"(SELECT d.Employee, d.Process, c."Check", c."Check date", )"
            R"(iif(d.Function = '', i.Function, d.Function) AS Kind, d.Deduction, )"
            R"(coalesce(i.Name, trim(d.Deduction)), %1 )"
            R"(FROM "PR History" AS h JOIN "PR Time card header" AS c ON c.Process = h.Process )"
            R"(JOIN "PR Deduction detail" AS d ON d.Employee = c.Employee AND d.Process = c.Process )"
            R"(LEFT JOIN "PR Deductions" AS i ON i.Deduction = d.Deduction AND i.State = d.State )"
            R"(WHERE Kind IS NOT NULL AND %2 ORDER BY d.Employee, d.Process, d.Deduction, d.State)")
            .arg(clsPRDeductionDetail::TotalAmountInSQL(), chosen.Text),
        chosen.Bound);
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    int deductions = 0, pays = 0, contributions = 0; // lines of the check that are taken
    for (int i = 0; i < found.Count(); ++i) {
        const Values& item = found[i];
        if (i == 0 || item[0] != found[i - 1][0] || item[1] != found[i - 1][1])
            deductions = pays = contributions = 0;
        const QString function = item[4].ToText(), employee = item[0].ToText();
        const int process = int(item[1].ToInt());
        const int line = ++(function == u"MP" ? pays : function == u"EC" ? contributions : deductions);
        if (!rows.Read("=", employee, process, line)) {
            rows.AddNew();
            rows.Employee = employee;
            rows.Process = process;
            rows.Line = line;
            rows.Check = int(item[2].ToInt());
            rows.CheckDate = item[3].ToDate();
        }
        const auto place = [&](Field<QString>& code, Field<QString>& name, Field<Money>& amount) {
            code = item[5].ToText();
            name = item[6].ToText();
            amount = item[7].ToMoney().Rounded();
        };
        if (function == u"MP")
            place(rows.Pay, rows.PayName, rows.PayAmount);
        else if (function == u"EC")
            place(rows.EC, rows.ECName, rows.ECAmount);
        else
            place(rows.Deduction, rows.DeductionName, rows.DeductionAmount);
        rows.Save();
    }
    transaction.Commit();
    return !found.IsEmpty();
}

// "Ann Miller / 12 Main Street / Springfield, IL 62703"
static QString NameAndAddress(const clsPREmployee& employee) {
    QString text = employee.FullName();
    for (const QString& line : {employee.Address1(), employee.Address2()})
        if (!line.isEmpty()) text += QStringLiteral(" / ") + line;
    if ((employee.City() + employee.State() + employee.Zip()).isEmpty()) return text;
    text += QStringLiteral(" / ") + employee.City();
    if (!employee.City().isEmpty()) text += QStringLiteral(", ");
    return text + (employee.State() + u' ' + employee.Zip()).trimmed();
}

// "Ann Miller (8.00)"
static QStringList HoursWithoutDay(const QString& lines, const Values& bound) {
    QStringList names;
    clsPREmployee employee;
    for (const Values& line : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT l.Employee, )"
                            R"(sum(l."Regular hours" + l."Overtime hours" + l."Premium hours") AS Hours %1 )"
                            R"(AND l.Day NOT BETWEEN 1 AND 7 )"
                            R"(GROUP BY 1 HAVING round(Hours, 2) <> 0 ORDER BY 1)")
                 .arg(lines),
             bound)) {
        const QString code = line[0].ToText();
        names << QStringLiteral("%1 (%2)")
                     .arg(employee.Read("=", code) ? employee.FullName() : code.trimmed())
                     .arg(line[1].ToDouble(), 0, 'f', 2);
    }
    return names;
}

bool BuildCertifiedPayroll(clsReport& report, const CertifiedPayrollChoice& choice) {
    const ReadLock together(CompanyDatabase());
    constexpr const char* Kinds[] = {"Regular", "Overtime", "Premium"};
    QStringList sums;
    for (const char* kind : Kinds) {
        for (int day = 1; day <= 7; ++day)
            sums << QStringLiteral(R"(sum(CASE l.Day WHEN %1 THEN l."%2 hours" ELSE 0.0 END))")
                        .arg(day)
                        .arg(QLatin1String(kind));
        sums << QStringLiteral(R"(sum(l."%1 pay"), )"
                               R"(sum(CASE WHEN l.Day BETWEEN 1 AND 7 THEN l."%1 pay" ELSE 0 END))")
                    .arg(QLatin1String(kind));
    }
    // Only the cards of those who are paid by craft name these, or days, also when they no longer are.
    SqlCondition chosen{
        QStringLiteral(
            R"(c."Check date" BETWEEN ? AND ? )"
            R"(AND l.Job <> '' AND (e."Variable rate" OR EXISTS (SELECT 1 FROM "PR Time Card Detail" )"
            R"(WHERE Employee = c.Employee AND Process = c.Process AND (Craft <> '' OR Day <> 0))))"),
        {choice.From, choice.To}};
    chosen &= RangeListToSQL(QStringLiteral("l.Employee"), choice.Employees, 6);
    chosen &= RangeListToSQL(QStringLiteral("l.Job"), choice.Jobs, 6);
    const QString lines = QStringLiteral(R"(FROM "PR Time card header" AS c JOIN "PR Time Card Detail" AS l )"
                                         R"(ON l.Employee = c.Employee AND l.Process = c.Process )"
                                         R"(LEFT JOIN "PR Employees" AS e ON e.Employee = c.Employee )"
                                         R"(LEFT JOIN "PR History" AS h ON h.Process = c.Process WHERE )") +
                          chosen.Text;
    const Rows found = CompanyDatabase().Query(
        QStringLiteral(
            R"(SELECT l.Employee, h."Payroll period start date", l.Job, l.Craft, %1 %2 GROUP BY 1, 2, 3, 4 )"
            R"(ORDER BY 1, 2)")
            .arg(sums.join(QStringLiteral(", ")), lines),
        chosen.Bound);
    if (found.IsEmpty()) return false;
    const Rows worked = CompanyDatabase().Query(
        QStringLiteral(R"(SELECT min(h."Payroll period start date"), max(h."Payroll period end date"), )"
                       R"(count(DISTINCT ifnull(h."Payroll period start date", '')) %1)")
            .arg(lines),
        chosen.Bound);
    if (const QDate first = worked[0][0].ToDate(), last = worked[0][1].ToDate();
        first.isValid() && last.isValid())
        report.Formulas("Period", QStringLiteral("Work of %1 to %2").arg(DateText(first), DateText(last)));
    report.Formulas("SeveralPeriods", worked[0][2].ToInt() > 1);

    if (const QStringList left = HoursWithoutDay(lines, chosen.Bound); !left.isEmpty())
        report.Notes << QStringLiteral("Hours without a day are left out: ") + FirstNames(left, 6);

    auto& rows = report.WorkTable<clsPRCertified>();
    auto& pay = report.WorkTable<clsPRCertifiedPay>();
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    clsPREmployee employee;
    clsPRTimeCardHeader card;
    clsPRHistory run;
    for (const Values& line : found) {
        const QDate start = line[1].ToDate();
        const int period = start.isValid() ? int(start.toJulianDay()) : 0;
        if (const QString code = line[0].ToText(); code != employee.Employee() || period != pay.Period()) {
            if (!employee.Read("=", code)) {
                employee.AddNew();
                employee.Employee = code;
            }
            pay.AddNew();
            pay.Employee = employee.Employee();
            pay.Period = period;
            for (const Values& paid : CompanyDatabase().Query(
                     QStringLiteral(R"(SELECT Process FROM "PR Time card header" )"
                                    R"(WHERE Employee = ? AND "Check date" BETWEEN ? AND ?)"),
                     {code, choice.From, choice.To})) {
                const int process = int(paid[0].ToInt());
                if (!card.Read("=", code, process) ||
                    (run.Read("=", process) ? run.PayrollPeriodStartDate() : QDate()) != start)
                    continue;
                pay.Gross = pay.Gross() + card.TotalPay();
                pay.Federal = pay.Federal() + card.FederalWithholding[ThisCard]();
                pay.FICA =
                    pay.FICA() + card.FICAWithholding[ThisCard]() + card.MedicareWithholding[ThisCard]();
                pay.State = pay.State() + card.StateWithholding[ThisCard]();
                pay.Net = pay.Net() + card.NetPay();
            }
            pay.Other = pay.Gross() - pay.Federal() - pay.FICA() - pay.State() - pay.Net();
            pay.Save();
        }
        int column = 4;
        for (const int kind : {clsPRCertified::Regular, clsPRCertified::Overtime, clsPRCertified::Premium}) {
            rows.AddNew();
            rows.Employee = line[0].ToText();
            rows.Period = period;
            rows.PeriodStart = DateText(start);
            rows.Job = line[2].ToText();
            rows.Craft = line[3].ToText();
            rows.Kind = short(kind);
            rows.StateExemptions = short(employee.PersonalExemptions() + employee.AdditionalExemptions() +
                                         employee.SpecialExemptions());
            rows.NameAddress = NameAndAddress(employee);
            bool anyHours = false;
            for (int day = 0; day < 7; ++day) {
                rows.Hours[day] = line[column++].ToDouble();
                anyHours |= rows.Hours[day]() != 0;
            }
            rows.Pay = line[column++].ToMoney();
            rows.DayPay = line[column++].ToMoney();
            // Lines without a day are listed too.
            if (anyHours || rows.Pay() || kind == clsPRCertified::Regular) rows.Save();
        }
    }
    transaction.Commit();
    return true;
}

QStringList PayrollYears() {
    QStringList years;
    for (const Values& row :
         CompanyDatabase().Query(QStringLiteral(R"(SELECT DISTINCT substr("Post date", 1, 4) )"
                                                R"(FROM "PR History" )"
                                                R"(WHERE "Post date" IS NOT NULL ORDER BY 1)")))
        years << row[0].ToText();
    return years;
}
