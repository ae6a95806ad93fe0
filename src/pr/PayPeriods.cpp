#include "pr/PayPeriods.h"

#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"

namespace {

PayPeriod LastPeriod() {
    ControlInfo().Read();
    return {ControlInfo().PayrollPeriodStartDate(), ControlInfo().PayrollPeriodEndDate()};
}

// Whether the check "c" of the run "h" is all that the employee "e" gets for a period. Older checks by hand don't tell
// whether they are a salary; the rate may have more decimals.
QString IsWholePay() {
    return QStringLiteral(
               R"(c."Regular pay" > 0 AND CASE e.Type WHEN 'S' THEN h."Include salaried" AND (NOT %1 )"
               R"(OR NOT h."Include hourly" OR c."Regular pay" + %2 >= e."Pay rate") ELSE NOT %1 END)")
        .arg(QLatin1String(clsPRHistory::ByHand))
        .arg(Money(0.01).Units());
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

// How many weeks the period has, also when it is given by their working days; 0: no whole ones.
int PayPeriod::Weeks() const {
    const int days = Days(), weeks = (days + 2) / 7;
    return days <= 7 * weeks ? weeks : 0;
}

bool PayPeriod::IsMonth() const {
    return End == MonthFrom(Start);
}

// The first half has 15 days, the other one what is left of the month. In a leap year's February that may be two weeks.
bool PayPeriod::IsHalf() const {
    if (Start.day() <= 15) return Days() == 15;
    return Days() == Start.daysInMonth() - 15 && (Days() != 14 || Start.day() == 16);
}

bool PayPeriod::IsOneOf(int payPeriods) const {
    if (payPeriods == 12) return IsMonth();
    if (payPeriods == 24) return IsHalf();
    // The second half of February has 13 days, like two weeks from Monday to Saturday.
    if (const int weeks = WeeksOf(payPeriods))
        return Weeks() == weeks && (!IsHalf() || Start.dayOfWeek() == Qt::Monday);
    const int year = payPeriods * Days();
    return year >= 250 && year <= 400;
}

double PayPeriod::DistanceFrom(int payPeriods) const {
    if (!Start.isValid() || End < Start || IsOneOf(payPeriods)) return 0;
    const int weeks = WeeksOf(payPeriods);
    return 1 + qAbs(Days() - (weeks ? 7 * weeks : 365.0 / payPeriods));
}

PayPeriod PayPeriod::Next(int payPeriods) const {
    if (!Start.isValid() || !End.isValid()) return *this;
    const QDate next = End.addDays(1);
    const int weeks = Weeks();
    if (payPeriods > 0 && !IsOneOf(payPeriods)) {
        if (payPeriods == 12) return {next, MonthFrom(next)};
        if (payPeriods == 24)
            return {next, next.day() > 15 ? MonthFrom(next).addDays(-15) : next.addDays(14)};
        if (const int own = WeeksOf(payPeriods)) return {next, next.addDays(7 * own - 1)};
    }
    if (weeks && (WeeksOf(payPeriods) || (!IsMonth() && !IsHalf())))
        return {Start.addDays(7 * weeks), End.addDays(7 * weeks)};
    if (IsMonth()) return {next, MonthFrom(next)};
    if (IsHalf()) return {next, MonthFrom(Start)};
    return {next, End.addDays(Days())};
}

// Which period payroll proposes: the one whose payday is nearest to the posting date.
//
// 1. Those whom the run would pay are grouped by their pay periods a year; while that is nobody, all who are chosen.
// 2. If the last check of everybody in a group was voided and not written anew, that period comes again. Who came after a
//    period or left before it has nothing to get for it, here and below. Once he is paid, the group goes on.
// 3. Else the last nine payrolls for periods of the group's length tell its payday: it is as many days after a period's
//    end as with the middle one of all their checks. They are those that have paid these people; with fewer than three,
//    all. A week of five or six days after a longer one may be mistyped: it doesn't count until another one is as short.
// 4. From the last period that wasn't paid ahead one goes on to the one whose payday is nearest. The next one is due a
//    third of a period before its payday, or half a period when everybody has got the present one.
// 5. First comes the group whose payday has come, then the one whose payday is nearest, and last one that has got its
//    pay, unless time cards wait. If nobody was ever paid as often, a period of their own length follows these people's
//    last one, such as the first three days of new books. Without any, the one in Control Information holds until all
//    have got it.
// 6. Whom the period doesn't fit, and salaried people who came after it or left before it, the run leaves out
//    (WhoIsLeftOut). One that fits nobody in the range of employees, such as the first three days, is for those whose own
//    ones are nearest to it in length.
namespace {

// Who is paid as often
struct Group {
    int PayPeriods = 0;
    QStringList People = {};
    bool HasCards = false; // time cards that wait

    Value Codes() const { return CodesForSQL(People); } // for InGroup
};
constexpr auto InGroup = "Employee IN (SELECT value FROM json_each(?1))";

// Ranks of groups, besides the days from their payday
constexpr qint64 ToCome = 1000, Settled = 10000, ByCompany = 100000;

struct Turn {
    PayPeriod Period;
    std::optional<PayPeriod> PassedOver = {};
    qint64 Rank = 0; // the lowest comes first
};

bool HasLeft(const clsPREmployee& employee, const PayPeriod& period) {
    return employee.HasLeft(period.Start);
}
// In SQL: the same, or he came after it.
QString IsAway(const QString& start, const QString& end) {
    return QStringLiteral(R"(ifnull("Employment date" > %2 OR ("Termination date" < %1 )"
                          R"(AND ifnull("Employment date", '') <= "Termination date"), 0))")
        .arg(start, end);
}
qsizetype CountAway(Database& file, const Group& group, const PayPeriod& period) {
    return file
        .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "PR Employees" WHERE %1 AND %2)")
                        .arg(QLatin1String(InGroup), IsAway(QStringLiteral("?2"), QStringLiteral("?3"))),
                    {group.Codes(), period.Start, period.End})
        .ToInt();
}

// How many have got their pay for the period, came after it or left before it. By hand, who is paid by the hour may get
// some forgotten hours or an advance; from half a week on it is his pay.
qsizetype CountSettled(Database& file, const Group& group, const PayPeriod& period) {
    return file
        .QueryValue(
            QStringLiteral(R"(SELECT count(*) )"
                           R"(FROM (SELECT Employee FROM "PR Employees" WHERE %4 UNION SELECT e.Employee )"
                           R"(FROM "PR History" h CROSS JOIN "PR Time card header" c USING (Process) )"
                           R"(CROSS JOIN "PR Employees" e USING (Employee) )"
                           R"(WHERE h."Payroll period end date" >= ?2 AND %1 )"
                           R"(AND (%2 OR (e.Type <> 'S' AND c."Regular hours" >= 20))) WHERE %3)")
                .arg(PaysPeriod(QStringLiteral("?2"), QStringLiteral("?3")), IsWholePay(),
                     QLatin1String(InGroup), IsAway(QStringLiteral("?2"), QStringLiteral("?3"))),
            {group.Codes(), period.Start, period.End})
        .ToInt();
}

// What is recorded in payroll only isn't posted either, but has pay.
std::optional<PayPeriod> VoidedPeriod(Database& file, const Group& group) {
    const QString start = QStringLiteral(R"(h."Payroll period start date")"),
                  end = QStringLiteral(R"(h."Payroll period end date")");
    for (const Values& row : file.Query(
             QStringLiteral(R"(SELECT %2, %3, count(*) FROM json_each(?1) e )"
                            R"(JOIN "PR Employees" p ON p.Employee = e.value )"
                            R"(JOIN "PR Time card header" c ON c.rowid = )"
                            R"((SELECT rowid FROM "PR Time card header" WHERE Employee = e.value )"
                            R"(AND "Check" > ?2 AND (Posted OR NOT (%1)) ORDER BY Process DESC LIMIT 1) )"
                            R"(JOIN "PR History" h USING (Process) WHERE NOT c.Posted AND %2 IS NOT NULL )"
                            R"(AND NOT %4 AND NOT EXISTS (SELECT 1 FROM "PR Time card header" )"
                            R"(WHERE Posted AND Process > c.Process AND %5) GROUP BY 1, 2)")
                 .arg(QLatin1String(clsPRTimeCardHeader::IsPaid), start, end, IsAway(start, end),
                      QLatin1String(InGroup)),
             {group.Codes(), clsPRTimeCardHeader::LastNoCheck})) {
        const PayPeriod period{row[0].ToDate(), row[1].ToDate()};
        if (row[2].ToInt() + CountAway(file, group, period) == group.People.size() &&
            CountSettled(file, group, period) < group.People.size())
            return period;
    }
    return {};
}

struct Payroll {
    PayPeriod Period;
    qint64 DaysToPayday; // after its end
    qint64 Checks;
};

// By which a group's next period is told, the latest first
QList<Payroll> LastPayrolls(Database& file, const Group& group) {
    QList<Payroll> own, everybodys, ofOtherLength;
    for (const Values& row : file.Query(
             QStringLiteral(R"(SELECT Start, End, Payday, count(*), sum(%1) )"
                            R"(FROM (SELECT Process, "Payroll period start date" AS Start, )"
                            R"("Payroll period end date" AS End, "Post date" AS Payday )"
                            R"(FROM "PR History" h WHERE "Starting check" <> 0 AND Start <= End AND NOT %2 )"
                            R"(ORDER BY Process DESC LIMIT 100) CROSS JOIN "PR Time card header" )"
                            R"(USING (Process) GROUP BY Process ORDER BY Process DESC)")
                 .arg(QLatin1String(InGroup), QLatin1String(clsPRHistory::ByHand)),
             {group.Codes()})) {
        const PayPeriod period{row[0].ToDate(), row[1].ToDate()};
        const qint64 days = period.End.daysTo(row[2].ToDate()), checks = row[3].ToInt(),
                     theirs = row[4].ToInt();
        const bool isAlike = period.IsOneOf(group.PayPeriods);
        if (isAlike) everybodys.append({period, days, checks});
        if (theirs) (isAlike ? own : ofOtherLength).append({period, days, theirs});
    }
    if (everybodys.isEmpty()) return ofOtherLength.first(std::min<qsizetype>(1, ofOtherLength.size()));
    QList<Payroll>& last = own.size() < 3 ? everybodys : own;
    const auto former = std::find_if(
        last.begin(), last.end(), [&](const Payroll& payroll) { return payroll.Period != last[0].Period; });
    if (WeeksOf(group.PayPeriods) && former != last.end() && last[0].Period.Days() < former->Period.Days())
        last.erase(last.begin(), former);
    return last.first(std::min<qsizetype>(9, last.size()));
}

// Sorted by their distance, since of a few checks one may have been paid long ahead: it comes
// last, also when that is as many days as others wait.
qint64 MiddleDaysToPayday(const QList<Payroll>& payrolls) {
    QList<qint64> days;
    for (const Payroll& payroll : payrolls) days += QList<qint64>(payroll.Checks, payroll.DaysToPayday);
    std::sort(days.begin(), days.end(),
              [](qint64 one, qint64 two) { return std::pair(qAbs(one), -one) < std::pair(qAbs(two), -two); });
    return days[(days.size() - 1) / 2];
}

Turn TurnOf(Database& file, const Group& group, const QDate& date) {
    const auto isSettled = [&](const PayPeriod& period) {
        return CountSettled(file, group, period) == group.People.size();
    };
    if (const std::optional<PayPeriod> voided = VoidedPeriod(file, group)) return {*voided};
    const QList<Payroll> last = LastPayrolls(file, group);
    if (last.isEmpty()) {
        const PayPeriod company = LastPeriod();
        return {isSettled(company) ? company.Next(group.PayPeriods) : company, {}, ByCompany};
    }
    const auto daysTo = [&, days = MiddleDaysToPayday(last)](const PayPeriod& period) {
        return date.daysTo(period.End.addDays(days));
    };
    const auto begun = std::find_if(last.begin(), last.end(),
                                    [&](const Payroll& payroll) { return daysTo(payroll.Period) <= 0; });
    Turn turn{(begun != last.end() ? *begun : last.last()).Period};
    for (;;) {
        const PayPeriod next = turn.Period.Next(group.PayPeriods);
        const qint64 length = turn.Period.End.daysTo(next.End), days = daysTo(next);
        if (3 * days > length && (2 * days > length || !isSettled(turn.Period))) break;
        turn.PassedOver = turn.Period;
        turn.Period = next;
    }
    if (turn.PassedOver) {
        const qsizetype away = CountAway(file, group, *turn.PassedOver);
        if (away == group.People.size() || CountSettled(file, group, *turn.PassedOver) > away)
            turn.PassedOver.reset();
    }
    const qint64 days = daysTo(turn.Period);
    turn.Rank = days > 0 ? ToCome + days : -days;
    if (isSettled(turn.Period)) turn.Rank += group.HasCards ? 1 : Settled;
    return turn;
}

// Of groups with the same rank, the one that is paid more often
Turn FirstOf(Database& file, const QMap<int, Group>& groups, const QDate& date) {
    Turn first{LastPeriod(), {}, ByCompany};
    if (date.isValid())
        for (const Group& group : groups)
            if (const Turn turn = TurnOf(file, group, date); turn.Rank <= first.Rank) first = turn;
    return first;
}

} // namespace

ProposedPeriod ProposePeriod(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    QMap<int, Group> groups;
    clsPREmployee employee(run.DataFile());
    for (const bool all : {false, true}) {
        if (!groups.isEmpty()) break;
        for (const QString& code : run.Employees(false, all)) {
            if (!employee.Read("=", code) || employee.EmployeeType() == u"I") continue;
            Group& group = groups[employee.PayPeriods()];
            group.PayPeriods = employee.PayPeriods();
            group.People << code;
            group.HasCards |= !all && employee.EmployeeType() == u"H";
        }
    }
    const Turn next = FirstOf(run.DataFile(), groups, run.PostDate());
    return {next.Period, next.PassedOver};
}

PayPeriod ProposePeriod(const clsPREmployee& employee, const QDate& date) {
    Database& file = employee.DataFile();
    const ReadLock together(file);
    const Group alone{employee.PayPeriods(), {employee.Employee()}};
    PayPeriod period = FirstOf(file, {{alone.PayPeriods, alone}}, date).Period;
    while (period.Start.isValid() && CountSettled(file, alone, period)) {
        const PayPeriod next = period.Next(alone.PayPeriods);
        if (HasLeft(employee, next)) break;
        period = next;
    }
    return period;
}

PaidBefore WhoIsPaid(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    QStringList employees = run.Employees(false);
    for (const NamedEmployee& each : WhoIsLeftOut(run)) employees.removeOne(each.Employee);
    PaidBefore before{{}, 0, int(employees.size())};
    QSet<QString> paid;
    for (const Values& row :
         run.DataFile().Query(QStringLiteral(R"(SELECT c.Employee, h."Post date" FROM "PR History" h )"
                                             R"(CROSS JOIN "PR Time card header" c USING (Process) )"
                                             R"(WHERE %1 AND NOT %2 ORDER BY 2 DESC)")
                                  .arg(PaysPeriod(QStringLiteral("?1"), QStringLiteral("?2")),
                                       QLatin1String(clsPRHistory::ByHand)),
                              {run.PayrollPeriodStartDate.Get(), run.PayrollPeriodEndDate.Get()}))
        if (employees.contains(row[0].ToText())) {
            paid << row[0].ToText();
            before.On = row[1].ToDate();
        }
    before.Paid = int(paid.size());
    return before;
}

QString PaysPeriod(const QString& start, const QString& end) {
    const QString first = QStringLiteral(R"(h."Payroll period start date")"),
                  last = QStringLiteral(R"(h."Payroll period end date")");
    const auto days = [](const QString& from, const QString& to) {
        return QStringLiteral("(julianday(%2) - julianday(%1) + 1)").arg(from, to);
    };
    const QString shared =
        days(QStringLiteral("max(%1, %2)").arg(first, start), QStringLiteral("min(%1, %2)").arg(last, end));
    return QStringLiteral(
               "(c.Posted AND (%4 = %2 OR (%5 AND %3 <= %2 AND %4 >= %1) OR 2 * %6 > max(%7, %8)))")
        .arg(start, end, first, last, QLatin1String(clsPRHistory::ByHand), shared, days(first, last),
             days(start, end));
}

QList<NamedEmployee> WhoIsLeftOut(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    const PayPeriod period{run.PayrollPeriodStartDate(), run.PayrollPeriodEndDate()};
    if (!period.Start.isValid() || !period.End.isValid()) return {}; // not entered yet
    const QStringList paid = run.Employees(false);
    QList<NamedEmployee> leftOut;
    QList<std::pair<double, NamedEmployee>> others; // with the distance from their own periods
    double nearest = std::numeric_limits<double>::max();
    bool areOnlyAway = !run.EmployeeParse().isEmpty();
    clsPREmployee employee(run.DataFile());
    for (const QString& code : run.Employees(false, true)) {
        if (!employee.Read("=", code) || employee.EmployeeType() == u"I") continue;
        if (employee.PayPeriods() <= 0) continue; // the calculation asks for them
        const double distance = period.DistanceFrom(employee.PayPeriods());
        const bool cameLater = employee.EmploymentDate() > period.End,
                   isAway = employee.EmployeeType() == u"S" && (cameLater || HasLeft(employee, period));
        nearest = std::min(nearest, distance);
        areOnlyAway &= isAway;
        if (!paid.contains(code)) continue;
        if (isAway)
            leftOut.append(
                {code, employee.FullName() + (cameLater ? QStringLiteral(" (employment date %1)")
                                                              .arg(DateText(employee.EmploymentDate()))
                                                        : QStringLiteral(" (termination date %1)")
                                                              .arg(DateText(employee.TerminationDate())))});
        else
            others.append({distance, {code, employee.FullName()}});
    }
    if (areOnlyAway) leftOut.clear();
    for (const auto& [distance, each] : others)
        if (distance > nearest) leftOut << each;
    return leftOut;
}

QList<NamedEmployee> PaidSalaries(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    QList<NamedEmployee> paid;
    const Rows found = run.DataFile().Query(
        QStringLiteral(
            R"(SELECT DISTINCT e.Employee, iif(%1, c."Check", 0) AS Number, iif(%1, c."Check date", ''), )"
            R"(iif(%1, c."Regular pay", 0) )"
            R"(FROM "PR History" h CROSS JOIN "PR Time card header" c USING (Process) )"
            R"(CROSS JOIN "PR Employees" e USING (Employee) WHERE e.Type = 'S' AND h.Process <> ?1 )"
            R"(AND %2 AND %3 ORDER BY e.Employee, Number)")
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
             QStringLiteral(R"(SELECT d.Employee, d.Deduction, d.State, sum(%1) FROM "PR History" h )"
                            R"(CROSS JOIN "PR Time card header" c ON c.Process = h.Process )"
                            R"(CROSS JOIN "PR Deduction detail" d ON d.Employee = c.Employee )"
                            R"(AND d.Process = c.Process WHERE h.Process <> ?1 AND %2 GROUP BY 1, 2, 3)")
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
