#include "pr/PayPeriods.h"

#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "shared/clsControlInfo.h"

namespace {

PayPeriod LastPeriod() {
    ControlInfo().Read();
    return {ControlInfo().PayrollPeriodStartDate(), ControlInfo().PayrollPeriodEndDate()};
}

// Whether the check "c" of the run "h" is all that the employee "e" gets for a period. Older checks by hand don't tell
// whether they are a salary; the rate may have more decimals.
QString IsWholePay() {
    return QStringLiteral(
               "c.\"Regular pay\" > 0 AND CASE e.Type WHEN 'S' THEN h.\"Include salaried\" AND (NOT "
               "%1 OR NOT h.\"Include hourly\" OR c.\"Regular pay\" + %2 >= e.\"Pay rate\") ELSE NOT %1 END")
        .arg(QLatin1String(clsPRHistory::ByHand))
        .arg(Money(0.01).Units());
}

bool IsPaid(const clsPREmployee& employee, const PayPeriod& period) {
    return !CompanyDatabase()
                .QueryValue(
                    QStringLiteral(
                        "SELECT 1 FROM \"PR Time card header\" c JOIN \"PR Employees\" e USING (Employee) "
                        "JOIN "
                        "\"PR History\" h USING (Process) WHERE c.Employee = ?1 AND %1 AND %2 LIMIT 1")
                        .arg(PaysPeriod(QStringLiteral("?2"), QStringLiteral("?3")), IsWholePay()),
                    {employee.Employee(), period.Start, period.End})
                .IsNull();
}

// That of the last payroll that has paid him, or others who are paid as often: his own may all be by hand.
PayPeriod LastPeriodOf(const clsPREmployee& employee) {
    const Rows last = CompanyDatabase().Query(
        QStringLiteral(
            "SELECT h.\"Payroll period start date\", h.\"Payroll period end date\" FROM \"PR Time card "
            "header\" c JOIN \"PR Employees\" e USING (Employee) JOIN \"PR History\" h USING (Process) WHERE "
            "e.\"Pay periods\" = ? AND c.Posted AND NOT %1 ORDER BY Process DESC LIMIT 1")
            .arg(QLatin1String(clsPRHistory::ByHand)),
        {employee.PayPeriods()});
    return last.IsEmpty() ? PayPeriod() : PayPeriod{last[0][0].ToDate(), last[0][1].ToDate()};
}

QStringList KeyOf(const QString& employee, const QString& deduction, const QString& state) {
    return {employee.toUpper(), deduction.toUpper(), state};
}

// The weeks of those who are paid every so many weeks; 0: others.
int WeeksOf(int payPeriods) {
    return payPeriods > 12 && payPeriods != 24 && payPeriods <= 53 ? qRound(52.0 / payPeriods) : 0;
}

// The last day of a month that begins on that day: from the 26th to the 25th. A short month may lack the day.
QDate MonthFrom(const QDate& start) {
    const QDate later = start.addMonths(1);
    return later.day() == start.day() ? later.addDays(-1) : later;
}

} // namespace

// They may be paid by their working days.
int PayPeriod::Weeks() const {
    const int days = Days(), weeks = (days + 2) / 7;
    return days <= 7 * weeks ? weeks : 0;
}

bool PayPeriod::IsMonth() const {
    return End == MonthFrom(Start);
}

// The first half has 15 days, the other one what is left of the month.
bool PayPeriod::IsHalf() const {
    return Days() == 15 || (Start.day() > 15 && End.daysTo(MonthFrom(Start)) == 15);
}

bool PayPeriod::IsOneOf(int payPeriods) const {
    if (payPeriods == 12) return IsMonth();
    if (payPeriods == 24) return IsHalf();
    // The second half of February has 13 days, like two weeks from Monday to Saturday.
    if (const int weeks = WeeksOf(payPeriods))
        return Weeks() == weeks && (Days() == 7 * weeks || !IsHalf() || Start.dayOfWeek() == Qt::Monday);
    const int year = payPeriods * Days();
    return year >= 250 && year <= 400;
}

PayPeriod PayPeriod::Next(int payPeriods) const {
    if (!Start.isValid() || !End.isValid()) return *this;
    const QDate next = End.addDays(1);
    const int weeks = Weeks();
    if (payPeriods > 0 && !IsOneOf(payPeriods)) {
        if (payPeriods == 12) return {next, MonthFrom(next)};
        if (payPeriods == 24) return {next, next.day() == 16 ? MonthFrom(next.addDays(-15)) : next.addDays(14)};
        if (const int own = WeeksOf(payPeriods)) return {next, next.addDays(7 * own - 1)};
    }
    if (weeks && (WeeksOf(payPeriods) || (!IsMonth() && !IsHalf())))
        return {Start.addDays(7 * weeks), End.addDays(7 * weeks)};
    if (IsMonth()) return {next, MonthFrom(next)};
    if (IsHalf()) return {next, MonthFrom(Start)};
    return {next, End.addDays(Days())};
}

QDate PayPeriod::PaidOn() const {
    return CompanyDatabase()
        .QueryValue(
            QStringLiteral(
                "SELECT min(h.\"Post date\") FROM \"PR History\" h WHERE h.\"Payroll period start date\" IS "
                "? "
                "AND h.\"Payroll period end date\" = ? AND NOT %1 AND EXISTS (SELECT 1 FROM \"PR Time card "
                "header\" c WHERE c.Process = h.Process AND c.Posted)")
                .arg(QLatin1String(clsPRHistory::ByHand)),
            {Start, End})
        .ToDate();
}

// Holidays bring a payday forward or put it off, and forgotten hours are paid in the first days after it.
PayPeriod ProposedPeriod(const QDate& postDate) {
    PayPeriod period = LastPeriod();
    while (period.Start.isValid()) {
        const QDate paid = period.PaidOn();
        const qint64 days = period.Start.daysTo(period.End.addDays(1));
        if (!paid.isValid() || 3 * paid.daysTo(postDate) < 2 * days) break;
        period = period.Next();
    }
    return period;
}

PayPeriod ProposedPeriod(const clsPREmployee& employee) {
    PayPeriod period = LastPeriod();
    if (!period.IsOneOf(employee.PayPeriods()))
        if (const PayPeriod own = LastPeriodOf(employee); own.End.isValid()) period = own;
    const auto isHiredLater = [&] {
        const QDate hired = employee.EmploymentDate();
        return hired > period.End && hired <= period.Next().End;
    };
    while (period.Start.isValid() && (IsPaid(employee, period) || isHiredLater())) period = period.Next();
    return period;
}

QString PaysPeriod(const QString& start, const QString& end) {
    return QStringLiteral(
               "(c.Posted AND (h.\"Payroll period end date\" = %2 OR (%3 AND h.\"Payroll period start "
               "date\" <= %2 AND h.\"Payroll period end date\" >= %1)))")
        .arg(start, end, QLatin1String(clsPRHistory::ByHand));
}

QList<PaidSalary> PaidSalaries(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    QList<PaidSalary> paid;
    const Rows found = run.DataFile().Query(
        QStringLiteral(
            "SELECT DISTINCT e.Employee, iif(%1, c.\"Check\", 0) AS Number, iif(%1, c.\"Check date\", ''), "
            "iif(%1, c.\"Regular pay\", 0) FROM \"PR History\" h CROSS JOIN \"PR Time card header\" c USING "
            "(Process) CROSS JOIN \"PR Employees\" e USING (Employee) WHERE e.Type = 'S' AND h.Process <> ?1 "
            "AND "
            "%2 AND %3 ORDER BY e.Employee, Number")
            .arg(QLatin1String(clsPRHistory::ByHand), PaysPeriod(QStringLiteral("?2"), QStringLiteral("?3")),
                 IsWholePay()),
        {run.Process(), run.PayrollPeriodStartDate.Get(), run.PayrollPeriodEndDate.Get()});
    if (found.IsEmpty()) return paid;
    const QStringList again = run.Employees(false);
    clsPREmployee employee(run.DataFile());
    for (const Values& row : found) {
        if (!again.contains(row[0].ToText()) || !employee.Read("=", row[0].ToText())) continue;
        QString text = employee.FullName();
        if (row[1].ToInt() != 0)
            text += QStringLiteral(": check %1 of %2, regular pay %3")
                        .arg(row[1].ToText(), DateText(row[2].ToDate()), row[3].ToMoney().ToText());
        paid.append({employee.Employee(), text});
    }
    return paid;
}

TakenItems::TakenItems(const clsPRHistory& run) {
    for (const Values& row : run.DataFile().Query(
             QStringLiteral("SELECT d.Employee, d.Deduction, d.State, sum(%1) FROM \"PR History\" h CROSS "
                            "JOIN \"PR Time card "
                            "header\" c ON c.Process = h.Process CROSS JOIN \"PR Deduction detail\" d ON "
                            "d.Employee = c.Employee "
                            "AND d.Process = c.Process WHERE h.Process <> ?1 AND %2 GROUP BY 1, 2, 3")
                 .arg(clsPRDeductionDetail::TotalAmountInSQL(),
                      PaysPeriod(QStringLiteral("?2"), QStringLiteral("?3"))),
             {run.Process(), run.PayrollPeriodStartDate.Get(), run.PayrollPeriodEndDate.Get()}))
        taken.insert(KeyOf(row[0].ToText(), row[1].ToText(), row[2].ToText()), row[3].ToMoney());
}

Money TakenItems::Of(const QString& employee, const clsPRDeduction& item) const {
    if (taken.isEmpty() || !item.IsOncePerPeriod()) return {};
    return taken.value(KeyOf(employee, item.Deduction(), item.State.Get().ToText()));
}

QStringList TakenItems::Employees(clsPRHistory& run) const {
    QStringList employees;
    if (taken.isEmpty()) return employees;
    const ReadLock together(run.DataFile());
    clsPRDeductionAssignment assignments(run.DataFile());
    clsPRDeduction item(run.DataFile());
    const clsPRDeductionDetail none(run.DataFile());
    for (const QString& employee : run.Employees(false))
        for (const clsPRDeductionAssignment& assigned : Each(assignments, "PrimaryKey", employee))
            if (item.Read("=", assigned.Deduction(), assigned.State()) && Of(employee, item) &&
                (item.IsTimeToPay(run, employee, true, none) ||
                 item.IsTimeToPay(run, employee, false, none)) &&
                !employees.contains(employee))
                employees << employee;
    return employees;
}
