#include "pr/PayPeriods.h"

#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/clsControlInfo.h"
#include <map>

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

// By hand, who is paid by the hour may get some forgotten hours or an advance. From half a week on it is his pay.
bool IsPaid(const clsPREmployee& employee, const PayPeriod& period) {
    return !CompanyDatabase()
                .QueryValue(
                    QStringLiteral(
                        "SELECT 1 FROM \"PR Time card header\" c JOIN \"PR Employees\" e USING (Employee) "
                        "JOIN "
                        "\"PR History\" h USING (Process) WHERE c.Employee = ?1 AND %1 AND (%2 OR (e.Type <> "
                        "'S' AND c.\"Regular hours\" >= 20)) LIMIT 1")
                        .arg(PaysPeriod(QStringLiteral("?2"), QStringLiteral("?3")), IsWholePay()),
                    {employee.Employee(), period.Start, period.End})
                .IsNull();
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

// The first half has 15 days, the other one what is left of the month. In a leap year's February that may be two weeks.
bool PayPeriod::IsHalf() const {
    return Days() == 15 ||
           (Start.day() > 15 && Days() == Start.daysInMonth() - 15 && (Days() != 14 || Start.day() == 16));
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

namespace {

// Which period somebody has next
struct Turn {
    PayPeriod Period;
    QDate Payday = {}; // on which it was paid, or is to be paid
    QList<PayPeriod> PassedOver = {};
    bool IsDue = false;    // not paid yet
    bool IsVoided = false; // its check was
};

class PayCalendar {
public:
    PayCalendar(Database& file, const QDate& date) : file(file), date(date) {}

    struct Person {
        QString Code;
        bool IsHourly;
        int PayPeriods;
        QDate Hired;
    };
    static Person PersonOf(const clsPREmployee& employee) {
        return {employee.Employee(), employee.EmployeeType() == u"H", employee.PayPeriods(),
                employee.EmploymentDate()};
    }
    // What most of them have next, in whose turn it is. Without any payrolls it is the company's period.
    Turn TurnOf(const QList<Person>& people);
    // Whose salary was left out, or whose check was voided, while the others have got theirs. Who is paid by the hour
    // may not have worked.
    QStringList MissedBy(const QList<Person>& people, const Turn& proposed);
    QStringList Keep();

private:
    struct PaidCheck {
        PayPeriod Period;
        QDate Date;
        bool IsPosted, IsByHand, IsWholePay;
    };
    QList<PaidCheck> ChecksOf(const QString& employee) const;
    enum Length { Own, Other };
    struct Past {
        QList<PayPeriod> Paid;   // by payrolls, the last ones in their order
        QList<PayPeriod> Voided; // and not written anew
    };
    static Past PastOf(const QList<PaidCheck>& checks, const Person& person, Length length);
    struct Payday {
        QDate On;
        QList<qint64> Days; // as noted, from the ends of the last periods up to this one
    };
    Payday PaydayOf(const PayPeriod& period);
    QList<qint64> DaysToPaydays(const QList<PayPeriod>& paid);
    // The period that was paid last, with the days to the paydays of those up to it, if more are known
    Turn Follow(const PayPeriod& last, int payPeriods, QList<qint64> days = {});
    std::optional<Turn> TurnOf(const Person& person, Length length);
    std::optional<Turn> MostOf(const QList<Person>& people, Length length);
    std::optional<Turn> FollowPayroll(int payPeriods);
    std::optional<Turn> TurnOfThoseAlike(const QList<Person>& people);
    void NotePaydays();
    bool IsForOthers(const PayPeriod& period, const QList<Person>& people) const;
    QList<PayPeriod> DueBefore(const PayPeriod& period, QList<Person> people);
    QList<Person> Everybody(bool isActive = true) const;

    Database& file;
    QDate date;
    QMap<std::pair<QDate, QDate>, Payday> paydays;
};

// The latest ones, in their order. Those of older books have no payroll.
QList<PayCalendar::PaidCheck> PayCalendar::ChecksOf(const QString& employee) const {
    QList<PaidCheck> checks;
    for (const Values& row : file.Query(
             QStringLiteral(
                 "SELECT h.\"Payroll period start date\", h.\"Payroll period end date\", h.\"Post date\", "
                 "c.Posted, %1, iif(c.Posted, %2, NOT %1 OR (e.Type = 'S' AND h.\"Include salaried\")) FROM "
                 "\"PR Time card header\" c JOIN \"PR Employees\" e USING (Employee) JOIN \"PR History\" h "
                 "USING (Process) WHERE c.Employee = ? AND c.\"Check\" > ? AND (c.Posted OR NOT (%3)) ORDER "
                 "BY "
                 "c.Process DESC LIMIT 30")
                 .arg(QLatin1String(clsPRHistory::ByHand), IsWholePay(),
                      QLatin1String(clsPRTimeCardHeader::IsPaid)),
             {employee, clsPRTimeCardHeader::LastNoCheck}))
        if (const PayPeriod period{row[0].ToDate(), row[1].ToDate()};
            period.Start.isValid() && period.End.isValid())
            checks.prepend(
                {period, row[2].ToDate(), row[3].ToInt() != 0, row[4].ToInt() != 0, row[5].ToInt() != 0});
    return checks;
}

// When a payroll has paid just this period; none: not yet. Of several it is the one that has paid most people: one man
// may get his pay ahead, or his check anew. Of as many it is the first that was not long before the period's end. Its
// checks may have been removed, and those of the periods before it.
PayCalendar::Payday PayCalendar::PaydayOf(const PayPeriod& period) {
    const std::pair key(period.Start, period.End);
    if (const auto known = paydays.constFind(key); known != paydays.constEnd()) return *known;
    const Rows found = file.Query(
        QStringLiteral(
            "SELECT h.\"Post date\", h.\"Days to payday\" <> '', (SELECT max(\"Days to payday\") FROM \"PR "
            "History\" WHERE \"Payroll period start date\" IS ?1 AND \"Payroll period end date\" = ?2) FROM "
            "\"PR History\" h LEFT JOIN \"PR Time card header\" c ON c.Process = h.Process AND c.\"Check\" "
            "<> 0 WHERE h.\"Payroll period start date\" IS ?1 AND h.\"Payroll period end date\" = ?2 AND "
            "h.\"Starting check\" <> 0 AND NOT %1 GROUP BY h.Process ORDER BY count(c.Process) DESC, "
            "h.\"Post date\" < ?3, 1 LIMIT 1")
            .arg(QLatin1String(clsPRHistory::ByHand)),
        {period.Start, period.End, period.End.addDays(-period.Start.daysTo(period.End) / 3)});
    Payday payday;
    if (!found.IsEmpty()) {
        payday.On = found[0][0].ToDate();
        for (const QString& days : found[0][2].ToText().split(u' ', Qt::SkipEmptyParts))
            payday.Days << days.toInt();
        if (found[0][1].ToInt() != 0)
            payday.On = period.End.addDays(payday.Days.last());
        else if (!payday.Days.isEmpty()) // most of them were paid since
            payday.Days.last() = period.End.daysTo(payday.On);
    }
    return paydays[key] = payday;
}

// Of the last five periods
QList<qint64> PayCalendar::DaysToPaydays(const QList<PayPeriod>& paid) {
    QList<qint64> days;
    for (const PayPeriod& period : paid.last(std::min<qsizetype>(5, paid.size()))) {
        const Payday payday = PaydayOf(period);
        if (payday.Days.isEmpty())
            days << period.End.daysTo(payday.On);
        else
            days = payday.Days;
    }
    return days.last(std::min<qsizetype>(5, days.size()));
}

// Holidays bring a payday forward or put it off, and forgotten hours are paid in the first days after it.
Turn PayCalendar::Follow(const PayPeriod& last, int payPeriods, QList<qint64> days) {
    Turn turn{last, PaydayOf(last).On};
    if (!date.isValid() || !turn.Payday.isValid()) return turn;
    if (days.isEmpty()) days << last.End.daysTo(turn.Payday);
    // One that was paid late or ahead doesn't tell it for the next one.
    if (days.size() > 2) std::sort(days.begin(), days.end());
    const qint64 daysToPayday = days[days.size() > 2 ? (days.size() - 1) / 2 : 0];
    for (;;) {
        const PayPeriod next = turn.Period.Next(payPeriods);
        const QDate payday = next.End.addDays(daysToPayday);
        const qint64 length = turn.Period.End.daysTo(next.End);
        if (length <= 0 || 3 * date.daysTo(payday) > length) return turn;
        if (turn.IsDue) turn.PassedOver << turn.Period;
        turn.Period = next;
        turn.Payday = payday;
        turn.IsDue = true;
    }
}

bool Overlap(const PayPeriod& one, const PayPeriod& other) {
    return one.Start <= other.End && one.End >= other.Start;
}

PayCalendar::Past PayCalendar::PastOf(const QList<PaidCheck>& checks, const Person& person, Length length) {
    Past past;
    auto& [paid, voided] = past;
    for (const PaidCheck& check : checks) {
        const bool isOwn = check.Period.IsOneOf(person.PayPeriods);
        if (!check.IsPosted) {
            if (check.IsWholePay && (isOwn || !check.IsByHand) && !voided.contains(check.Period))
                voided << check.Period;
        } else if (check.IsByHand) {
            if (check.IsWholePay || person.IsHourly)
                voided.removeIf([&](const PayPeriod& each) { return Overlap(each, check.Period); });
        } else if (!voided.removeOne(check.Period)) {
            voided.clear(); // he was not to get them
        }
        // Hours that were forgotten for an earlier period don't bring that back, what was paid ahead doesn't last.
        if (check.IsByHand || isOwn != (length == Own)) continue;
        if (!paid.isEmpty() && paid.last().End > std::max(check.Date, check.Period.End)) paid.removeLast();
        if (paid.isEmpty() || check.Period.End > paid.last().End) paid << check.Period;
    }
    return past;
}

// By his own payrolls; none: he has had none for periods of that length.
std::optional<Turn> PayCalendar::TurnOf(const Person& person, Length length) {
    const QList<PaidCheck> checks = ChecksOf(person.Code);
    const auto [paid, voided] = PastOf(checks, person, length);
    if (!voided.isEmpty()) {
        const PayPeriod& first =
            *std::min_element(voided.begin(), voided.end(), [](const PayPeriod& one, const PayPeriod& other) {
                return one.End < other.End;
            });
        const QDate payday = PaydayOf(first).On;
        return Turn{first, payday.isValid() ? payday : date, {}, true, true};
    }
    if (paid.isEmpty()) return {};
    Turn turn = Follow(paid.last(), person.PayPeriods, DaysToPaydays(paid));
    for (const PaidCheck& check : checks) {
        if (!check.IsPosted || !check.IsByHand || !check.IsWholePay) continue;
        const auto isPaid = [&](const PayPeriod& each) { return Overlap(each, check.Period); };
        if (isPaid(turn.Period)) turn.IsDue = false;
        turn.PassedOver.removeIf(isPaid);
    }
    return turn;
}

QStringList PayCalendar::Keep() {
    QStringList needed;
    const auto keep = [&](const QString& condition, const Values& values) {
        for (const Values& row :
             file.Query(QStringLiteral("SELECT c.rowid FROM \"PR Time card header\" c JOIN "
                                       "\"PR History\" h USING (Process) WHERE ") +
                            condition,
                        values))
            needed << row[0].ToText();
    };
    const auto keepPeriod = [&](const Values& dates) {
        keep(QStringLiteral("h.\"Payroll period start date\" = ? AND h.\"Payroll period end date\" = ?"),
             dates);
    };
    // Who was paid without a one-time item before that came is still to get it.
    for (const Values& dates :
         file.Query(QStringLiteral("SELECT DISTINCT h.\"Payroll period start date\", h.\"Payroll period end "
                                   "date\" FROM \"PR Deductions\" "
                                   "i JOIN \"PR Deduction detail\" d USING (Deduction, State) JOIN \"PR "
                                   "History\" h USING (Process) WHERE "
                                   "i.Frequency IN ('OT', 'OP')")))
        keepPeriod(dates);

    QMap<int, QList<Person>> groups;
    for (const Person& person : Everybody()) groups[person.PayPeriods].append(person);
    for (const QList<Person>& group : std::as_const(groups)) {
        const std::optional<Turn> common = MostOf(group, Own);
        for (const Person& person : group) {
            QList<PaidCheck> checks = ChecksOf(person.Code);
            if (checks.isEmpty()) continue;
            Past past = PastOf(checks, person, Own);
            if (past.Paid.isEmpty()) past.Paid = PastOf(checks, person, Other).Paid;
            PayPeriod last = checks.last().Period; // by payroll, else by hand
            for (const bool isByHand : {true, false})
                for (const PaidCheck& check : std::as_const(checks))
                    if (check.IsPosted && check.IsByHand == isByHand &&
                        (isByHand || past.Paid.contains(check.Period)))
                        last = check.Period;
            QDate since = last.Start;
            if (common) since = std::min(since, common->Period.Start); // he may have been paid ahead

            // A check that was voided may be written anew, with what the others have got for its period. So may an
            // earlier one when the last is voided too.
            for (qsizetype i = checks.size(); i-- > 0;) {
                if (!checks[i].IsPosted) continue;
                checks.removeAt(i);
                break;
            }
            for (const PayPeriod& voided : past.Voided + PastOf(checks, person, Own).Voided) {
                since = std::min(since, voided.Start);
                keepPeriod({voided.Start, voided.End});
            }
            keep(QStringLiteral("c.Employee = ? AND h.\"Payroll period end date\" >= ?"),
                 {person.Code, since});
        }
    }
    NotePaydays();
    needed.removeDuplicates();
    return needed;
}

// Those of a crew that has left tell them for the next one.
void PayCalendar::NotePaydays() {
    QMap<std::pair<QDate, QDate>, QList<qint64>> told;
    for (const Person& person : Everybody() + Everybody(false)) {
        const QList<PaidCheck> checks = ChecksOf(person.Code);
        QList<PayPeriod> paid = PastOf(checks, person, Own).Paid;
        if (paid.isEmpty()) paid = PastOf(checks, person, Other).Paid;
        for (qsizetype i = 0; i < paid.size(); ++i) {
            const QList<qint64> days = DaysToPaydays(paid.first(i + 1));
            if (QList<qint64>& most = told[{paid[i].Start, paid[i].End}]; days.size() > most.size())
                most = days;
        }
    }
    for (auto period = told.constBegin(); period != told.constEnd(); ++period) {
        QStringList days;
        for (const qint64 each : *period) days << QString::number(each);
        file.Execute(
            QStringLiteral("UPDATE \"PR History\" AS h SET \"Days to payday\" = ? WHERE \"Payroll period "
                           "start date\" = ? AND \"Payroll period end date\" = ? AND \"Starting check\" <> 0 "
                           "AND NOT %1")
                .arg(QLatin1String(clsPRHistory::ByHand)),
            {days.join(u' '), period.key().first, period.key().second});
    }
}

// Of as many, those go first who have lost no check, and then the earlier period.
std::optional<Turn> PayCalendar::MostOf(const QList<Person>& people, Length length) {
    struct Tally {
        Turn Next;
        int People = 0, Due = 0;
    };
    QMap<std::pair<QDate, QDate>, Tally> tallies;
    for (const Person& person : people) {
        const std::optional<Turn> turn = TurnOf(person, length);
        if (!turn) continue;
        Tally& tally = tallies[{turn->Period.End, turn->Period.Start}];
        Turn& next = tally.Next;
        if (tally.People++ == 0) next = *turn;
        if (next.IsVoided || (turn->IsDue && tally.Due == 0)) next.Payday = turn->Payday;
        tally.Due += turn->IsDue;
        next.IsDue = 2 * tally.Due >= tally.People; // who alone was left out doesn't hold up others
        next.IsVoided &= turn->IsVoided;
        next.PassedOver.removeIf([&](const PayPeriod& each) { return !turn->PassedOver.contains(each); });
    }
    std::optional<Turn> most;
    int points = 0;
    for (const Tally& tally : std::as_const(tallies))
        if (const int own = 2 * tally.People - tally.Next.IsVoided; own > points) {
            most = tally.Next;
            points = own;
        }
    return most;
}

// The last one for people who were paid as often, when its checks are removed, as those of a crew that has left for the
// winter.
std::optional<Turn> PayCalendar::FollowPayroll(int payPeriods) {
    for (const Values& row : file.Query(
             QStringLiteral("SELECT \"Payroll period start date\", \"Payroll period end date\", Process IN "
                            "(SELECT Process FROM \"PR Time card header\") FROM \"PR History\" h WHERE "
                            "\"Starting check\" <> 0 AND NOT %1 ORDER BY Process DESC")
                 .arg(QLatin1String(clsPRHistory::ByHand))))
        if (const PayPeriod period{row[0].ToDate(), row[1].ToDate()};
            period.Start.isValid() && period.End.isValid() && period.IsOneOf(payPeriods)) {
            if (row[2].ToInt() != 0) return {};
            return Follow(period, payPeriods, DaysToPaydays({period}));
        }
    return {};
}

// Of people who are paid as often. Who has never been paid goes with the others.
std::optional<Turn> PayCalendar::TurnOfThoseAlike(const QList<Person>& people) {
    std::optional<Turn> turn = MostOf(people, Own);
    if (turn) return turn;
    const auto alike = [&](bool isActive) {
        QList<Person> others = Everybody(isActive);
        others.removeIf([&](const Person& each) { return each.PayPeriods != people[0].PayPeriods; });
        return others;
    };
    turn = MostOf(alike(true), Own);
    if (!turn) turn = MostOf(people, Other);
    if (!turn) turn = MostOf(alike(true), Other);
    if (!turn) turn = FollowPayroll(people[0].PayPeriods);
    if (!turn) turn = MostOf(alike(false), Own); // whom he follows
    if (!turn) return turn;
    QDate hired = people[0].Hired;
    for (const Person& person : people) hired = std::min(hired, person.Hired);
    turn->PassedOver.removeIf([&](const PayPeriod& each) { return each.End < hired; });
    const PayPeriod next = turn->Period.Next(people[0].PayPeriods);
    if (hired > turn->Period.End && hired <= next.End) {
        turn->Period = next;
        turn->PassedOver = {};
        turn->IsDue = true;
    }
    return turn;
}

// A period in Control Information may be that of others, whose payroll was calculated and given up.
bool PayCalendar::IsForOthers(const PayPeriod& period, const QList<Person>& people) const {
    const auto isOwn = [&](const Person& person) { return period.IsOneOf(person.PayPeriods); };
    const QList<Person> everybody = Everybody();
    return !people.isEmpty() && std::none_of(people.begin(), people.end(), isOwn) &&
           std::any_of(everybody.begin(), everybody.end(), isOwn);
}

// One that was calculated ahead for somebody and given up is still in Control Information when the others are paid.
QList<PayPeriod> PayCalendar::DueBefore(const PayPeriod& period, QList<Person> people) {
    people.removeIf([&](const Person& each) { return !period.IsOneOf(each.PayPeriods); });
    const std::optional<Turn> turn = MostOf(people, Own);
    if (!turn || !turn->IsDue || turn->IsVoided) return {};
    QList<PayPeriod> due = turn->PassedOver + QList{turn->Period};
    due.removeIf([&](const PayPeriod& each) { return each.End >= period.Start; });
    return due;
}

QList<PayCalendar::Person> PayCalendar::Everybody(bool isActive) const {
    QList<Person> everybody;
    for (const Values& row :
         file.Query(QStringLiteral("SELECT Employee, Type, \"Pay periods\", \"Employment "
                                   "date\" FROM \"PR Employees\" WHERE (Type <> 'I') = ?"),
                    {isActive}))
        everybody.append({row[0].ToText(), row[1].ToText() == u"H", int(row[2].ToInt()), row[3].ToDate()});
    return everybody;
}

Turn PayCalendar::TurnOf(const QList<Person>& people) {
    const PayPeriod company = LastPeriod();
    const bool isNew = company.End.isValid() && !PaydayOf(company).On.isValid();
    if (isNew && !IsForOthers(company, people)) return {company, {}, DueBefore(company, people)};
    QMap<int, QList<Person>> groups;
    for (const Person& person : people.isEmpty() ? Everybody() : people)
        groups[-person.PayPeriods].append(person);

    // First those whose payday has come, since the next working day may be a holiday. Then those with forgotten hours.
    const QDate nextWorkingDay = date.addDays(date.dayOfWeek() < Qt::Friday ? 1 : 8 - date.dayOfWeek());
    const auto rank = [&](const Turn& turn, const QList<Person>& group) {
        const bool hasCards =
            std::any_of(group.begin(), group.end(), [](const Person& each) { return each.IsHourly; });
        const qint64 days = date.daysTo(turn.Payday);
        if (turn.IsDue) return std::pair(turn.Payday <= nextWorkingDay ? 0 : 3, days);
        return std::pair(hasCards ? 1 : 2, qAbs(days));
    };
    std::map<std::pair<int, qint64>, Turn> turns;
    for (const QList<Person>& group : std::as_const(groups))
        if (const std::optional<Turn> turn = TurnOfThoseAlike(group))
            turns.try_emplace(rank(*turn, group), *turn);
    return !turns.empty() ? turns.begin()->second : isNew ? Turn{company} : Follow(company, 0);
}

QStringList PayCalendar::MissedBy(const QList<Person>& people, const Turn& proposed) {
    QStringList missed;
    clsPREmployee employee(file);
    for (const Person& person : people) {
        if (!proposed.Period.IsOneOf(person.PayPeriods)) continue;
        const std::optional<Turn> turn = TurnOf(person, Own);
        if (!turn || (person.IsHourly && !turn->IsVoided)) continue;
        QList<PayPeriod> periods = turn->IsVoided ? QList{turn->Period} : turn->PassedOver;
        periods.removeIf([&](const PayPeriod& each) {
            return each.End >= proposed.Period.Start || proposed.PassedOver.contains(each);
        });
        if (!periods.isEmpty() && employee.Read("=", person.Code))
            missed << QStringLiteral("%1 for %2 to %3")
                          .arg(employee.FullName(), DateText(periods.first().Start),
                               DateText(periods.last().End));
    }
    return missed;
}

// Whom the run would pay
QList<PayCalendar::Person> PeopleOf(clsPRHistory& run) {
    QList<PayCalendar::Person> people;
    clsPREmployee employee(run.DataFile());
    for (const QString& code : run.Employees(false))
        if (employee.Read("=", code)) people << PayCalendar::PersonOf(employee);
    return people;
}

} // namespace

ProposedPeriod ProposePeriod(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    const QList<PayCalendar::Person> people = PeopleOf(run);
    PayCalendar calendar(run.DataFile(), run.PostDate());
    const Turn turn = calendar.TurnOf(people);
    return {turn.Period, turn.PassedOver, calendar.MissedBy(people, turn)};
}

PayPeriod ProposePeriod(const clsPREmployee& employee, const QDate& date) {
    const ReadLock together(employee.DataFile());
    PayPeriod period =
        PayCalendar(employee.DataFile(), date).TurnOf(QList{PayCalendar::PersonOf(employee)}).Period;
    while (period.Start.isValid() && IsPaid(employee, period)) period = period.Next(employee.PayPeriods());
    return period;
}

QStringList KeepPayPeriods(Database& file) {
    return PayCalendar(file, {}).Keep();
}

PaidBefore WhoIsPaid(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    const QStringList employees = run.Employees(false);
    PaidBefore before{{}, 0, int(employees.size())};
    QSet<QString> paid;
    for (const Values& row :
         run.DataFile().Query(QStringLiteral("SELECT c.Employee, h.\"Post date\" FROM \"PR History\" h JOIN "
                                             "\"PR Time card header\" c USING "
                                             "(Process) WHERE h.\"Payroll period start date\" IS ? AND "
                                             "h.\"Payroll period end date\" = ? AND "
                                             "c.Posted AND NOT %1 ORDER BY 2 DESC")
                                  .arg(QLatin1String(clsPRHistory::ByHand)),
                              {run.PayrollPeriodStartDate.Get(), run.PayrollPeriodEndDate.Get()}))
        if (employees.contains(row[0].ToText())) {
            paid << row[0].ToText();
            before.On = row[1].ToDate();
        }
    before.Paid = int(paid.size());
    return before;
}

QString PaysPeriod(const QString& start, const QString& end) {
    return QStringLiteral(
               "(c.Posted AND (h.\"Payroll period end date\" = %2 OR (%3 AND h.\"Payroll period start "
               "date\" <= %2 AND h.\"Payroll period end date\" >= %1)))")
        .arg(start, end, QLatin1String(clsPRHistory::ByHand));
}

QList<NamedEmployee> PaidByOtherPeriods(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    const PayPeriod period{run.PayrollPeriodStartDate(), run.PayrollPeriodEndDate()};
    QList<NamedEmployee> others;
    const QStringList employees = run.Employees(false);
    clsPREmployee employee(run.DataFile());
    for (const QString& code : employees)
        if (employee.Read("=", code) && !period.IsOneOf(employee.PayPeriods()))
            others.append({code, QStringLiteral("%1: %2 pay periods a year")
                                     .arg(employee.FullName())
                                     .arg(employee.PayPeriods())});
    return others.size() < employees.size() ? others : QList<NamedEmployee>();
}

QList<NamedEmployee> PaidSalaries(clsPRHistory& run) {
    const ReadLock together(run.DataFile());
    QList<NamedEmployee> paid;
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
