#include "pr/clsPRTimeCardHeader.h"

#include "ap/APLibrary.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include <map>
#include <sqlite3.h>

const QList<QByteArray>& PeriodNames(const char* name) {
    static std::map<QByteArray, QList<QByteArray>> lists;
    QList<QByteArray>& names = lists[name];
    if (names.isEmpty()) names = {name, QByteArray("QTD ") + name, QByteArray("YTD ") + name};
    return names;
}

void clsPRTimeCardHeader::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Employee", "Process"});
    layout.Index("ByCheck", {"Check"});
    layout.Index("ByProcess", {"Process", "Employee"});
    layout.Index("ByYear", {"Employee", "Check date"}); // the calculation sums up each employee's year
    layout.Index("ByDate", {"Check date"});
    layout.Index("ByCleared", {"Cleared", "Check"}); // the bank's statements ask for the open ones
}

double clsPRTimeCardHeader::TypedHours() {
    double hours = 0;
    for (const clsPRTimeCardDetail& line : Detail()) hours += line.TotalHours();
    return hours;
}

double clsPRTimeCardHeader::TotalHours(Period period) const {
    return FNR(RegularHours[period]() + OvertimeHours[period]() + PremiumHours[period]() +
                   UndistributedHours[period]() + VacationHours[period]() + SickHours[period]() +
                   PersonalHours[period](),
               2);
}

Money clsPRTimeCardHeader::TotalPay(Period period) const {
    return RegularPay[period]() + OvertimePay[period]() + PremiumPay[period]() + UndistributedPay[period]() +
           VacationPay[period]() + SickPay[period]() + PersonalPay[period]() + OtherPay(period);
}

Money clsPRTimeCardHeader::OtherPay(Period period) const {
    return NontaxableOtherPay[period]() + TaxableOtherPay[period]();
}

Money clsPRTimeCardHeader::OtherDeductions(Period period) const {
    return NontaxableOtherDeductions[period]() + TaxableOtherDeductions[period]();
}

Money clsPRTimeCardHeader::TaxablePay(Period period) const {
    return TotalPay(period) - NontaxableOtherPay[period]() - NontaxableOtherDeductions[period]();
}

Money clsPRTimeCardHeader::TotalDeductions(Period period) const {
    return FederalWithholding[period]() + FICAWithholding[period]() + MedicareWithholding[period]() +
           x401k[period]() + StateWithholding[period]() + SUTWithholding[period]() +
           SDIWithholding[period]() + OtherDeductions(period);
}

QList<FieldArray<double>*> clsPRTimeCardHeader::SummedHours() {
    return {&RegularHours, &OvertimeHours, &PremiumHours};
}

QList<FieldArray<Money>*> clsPRTimeCardHeader::SummedAmounts() {
    return {&RegularPay,
            &OvertimePay,
            &PremiumPay,
            &FederalWithholding,
            &StateWithholding,
            &FICAWithholding,
            &MedicareWithholding,
            &SDIWithholding,
            &SUTWithholding,
            &x401k,
            &NontaxableOtherPay,
            &TaxableOtherPay,
            &NontaxableOtherDeductions,
            &TaxableOtherDeductions,
            &EmployersFICA,
            &EmployersMedicare,
            &EmployersFUTA,
            &EmployersSUTA,
            &EmployersSDI};
}

void clsPRTimeCardHeader::RefreshHistoricalTotals(const clsPRHistory& run) {
    const QDate quarter = QuarterStart(run.PostDate()), year = YearStart(run.PostDate());
    const QList<FieldArray<double>*> hours = SummedHours();
    const QList<FieldArray<Money>*> amounts = SummedAmounts();
    QStringList sums;
    for (const FieldArray<double>* field : hours)
        sums << QStringLiteral(R"(sum("%1"))").arg(QLatin1String((*field)[ThisCard].Name()));
    for (const FieldArray<Money>* field : amounts)
        sums << QStringLiteral(R"(sum("%1"))").arg(QLatin1String((*field)[ThisCard].Name()));
    const QString sql = QStringLiteral(R"(SELECT %1 FROM %2 WHERE Employee = ? )"
                                       R"(AND Process < ? AND "Check date" BETWEEN ? AND ?)")
                            .arg(sums.join(u','), TableName());
    const auto refresh = [&](Period period, const QDate& first, const QDate& last) {
        const Rows found = DataFile().Query(sql, {Employee(), run.Process(), first, last});
        int column = 0;
        for (FieldArray<double>* field : hours) (*field)[period] = found[0][column++].ToDouble();
        for (FieldArray<Money>* field : amounts) (*field)[period] = found[0][column++].ToMoney();
    };
    refresh(QuarterToDate, quarter, quarter.addMonths(3).addDays(-1));
    refresh(YearToDate, year, year.addYears(1).addDays(-1));
}

void clsPRTimeCardHeader::ReturnToWaiting(int process) {
    if (!Init()) return;
    Transaction transaction(DataFile());
    clsPRDeductionDetail(DataFile()).ClearPayroll(process);
    DataFile().Execute(
        QStringLiteral(R"(DELETE FROM %1 WHERE Process = ? AND "Check" = 0 AND Employee IN (SELECT Employee )"
                       R"(FROM %1 WHERE Process = ?))")
            .arg(TableName()),
        {process, Waiting});
    DataFile().Execute(
        QStringLiteral(R"(UPDATE %1 SET Process = ? WHERE Process = ? AND "Check" = 0)").arg(TableName()),
        {Waiting, process});
    transaction.Commit();
}

void clsPRTimeCardHeader::TakeBack(int process) {
    clsPRTimeCardHeader cards(DataFile());
    for (clsPRTimeCardHeader& card : Each(cards, "ByProcess", process)) {
        if (card.Check() != 0) continue;
        clsPRTimeCardHeader typed(DataFile());
        if (!typed.Read("=", card.Employee(), Waiting)) {
            typed.AddNew();
            typed.Employee = card.Employee;
            typed.EnteredBy = card.EnteredBy;
            typed.EnteredAt = card.EnteredAt;
        }
        typed.WeeksWorked = short(typed.WeeksWorked() + card.WeeksWorked());
        for (const clsPRTimeCardDetail& line : card.Detail()) {
            clsPRTimeCardDetail& kept = typed.Detail.Add();
            kept.Assign(line);
            kept.Counter = 0;
            kept.RegularPay = kept.OvertimePay = kept.PremiumPay = Money();
        }
        card.Delete();
        // A salary needs no card.
        if (!typed.Detail().empty() || typed.WeeksWorked()) typed.Save();
    }
}

QStringList clsPRTimeCardHeader::TypedAnew(int process, const char* text) {
    const auto hours = [](clsPRTimeCardHeader& card) { return QString::number(card.TypedHours(), 'f', 2); };
    QStringList texts;
    clsPRTimeCardHeader cards(DataFile()), typed(DataFile());
    clsPREmployee employee(DataFile());
    for (clsPRTimeCardHeader& card : Each(cards, "ByProcess", process))
        if (card.Check() == 0 && typed.Read("=", card.Employee(), Waiting) &&
            employee.Read("=", card.Employee()))
            texts << QString::fromLatin1(text).arg(employee.FullName(), hours(typed), hours(card));
    return texts;
}

void clsPRTimeCardHeader::AddCurrentToHistoricalTotals() {
    for (const Period period : {QuarterToDate, YearToDate}) {
        for (FieldArray<double>* hours : SummedHours())
            (*hours)[period] = (*hours)[period]() + (*hours)[ThisCard]();
        for (FieldArray<Money>* amount : SummedAmounts())
            (*amount)[period] = (*amount)[period]() + (*amount)[ThisCard]();
    }
}

static void RefusePaidCard(const QString& title) {
    Abandon(QStringLiteral("This time card has already been paid."), title);
}

bool clsPRTimeCardHeader::SaveTyped(const QString& title) {
    return RunInTransaction(DataFile(), title, [&] {
        const Value type = DataFile().QueryValue(
            QStringLiteral("SELECT Type FROM %1 WHERE Employee = ?").arg(TableName("PR Employees")),
            {Employee()});
        if (type.IsNull()) Abandon(QStringLiteral("This employee has been deleted."), title);
        if (type.ToText() == u"I")
            Abandon(QStringLiteral("This employee is now inactive and is not paid."), title);
        clsPRTimeCardHeader card(DataFile());
        if (BookMark() && card.GoTo(BookMark()) && card.Employee() == Employee() && card.Check() != 0)
            RefusePaidCard(title);
        if (!card.Read("=", Employee())) {
            card.AddNew();
            card.Employee = Employee();
        } else if (card.EnteredAt() != EnteredAt() && !card.Detail().empty() &&
                   !AskCarefully(
                       QStringLiteral("Replace the hours that %1 has just entered for this employee?")
                           .arg(card.EnteredBy().isEmpty() ? QStringLiteral("another user")
                                                           : card.EnteredBy()),
                       title)) {
            throw Abandoned{};
        }
        card.Process = Waiting;
        card.WeeksWorked = WeeksWorked();
        SetEntered(card);
        card.Detail().clear();
        for (const clsPRTimeCardDetail& line : Detail()) card.Detail.Add().Assign(line);
        card.Save();
    });
}

bool clsPRTimeCardHeader::DeleteUnpaid(const QString& title) {
    return RunInTransaction(DataFile(), title, [&] {
        clsPRTimeCardHeader card(DataFile());
        if (BookMark() && card.GoTo(BookMark()) && card.Employee() == Employee() && card.Check() != 0)
            RefusePaidCard(title);
        if (!card.Read("=", Employee())) return;
        const bool waited = card.Process() == Waiting;
        card.Delete();
        if (waited && card.Read("MoveLast", Employee(), Waiting) && card.Check() == 0) card.Delete();
    });
}

bool clsPRTimeCardHeader::ReadKeys(const char* operation, const Values& keys) {
    const QByteArray comparison(operation);
    const bool isExact = comparison.isEmpty() || comparison == "=";
    if (keys.isEmpty() || (keys.size() == 1 && comparison.startsWith("Move") && comparison != "MoveLast"))
        return Seek(0, operation, keys);
    if (IsBlank(keys[0])) {
        error = IncompleteKeys;
        return false;
    }
    if (!isExact || keys.size() > 1) return Seek(0, operation, keys, keys.mid(0, 1));
    if (Seek(0, operation, {keys[0], Waiting}, keys)) return true;
    if (!Init()) return false;
    const Rows latest = DataFile().Query(
        QStringLiteral(R"(SELECT rowid, "Check" FROM %1 WHERE Employee = ? ORDER BY Process DESC LIMIT 1)")
            .arg(TableName()),
        {Employee.Convert(keys[0])});
    return !latest.IsEmpty() && latest[0][1].ToInt() == 0 && GoTo(latest[0][0].ToInt());
}

bool clsPRTimeCardHeader::DeleteKeys(const Values& keys) {
    if (!Record::DeleteKeys(keys)) return false;
    Detail.Forget();
    PayItems.Forget();
    return true;
}

bool clsPRTimeCardHeader::SaveAt(Bookmark at) {
    if (Process() == 0) Process = Waiting;
    return Record::SaveAt(at ? at : BookMark());
}

void clsPRTimeCardHeader::Store(Bookmark at) {
    Transaction transaction(DataFile());
    int highest = 0;
    for (const clsPRTimeCardDetail& line : Detail.InMemory()) highest = std::max(highest, line.Counter());
    for (clsPRTimeCardDetail& line : Detail.InMemory())
        if (line.Counter() == 0) line.Counter = ++highest;
    if (at) {
        const Values bound{at, Employee(), Process()};
        if (Check() == 0 &&
            !DataFile()
                 .QueryValue(QStringLiteral(R"(SELECT 1 FROM %1 WHERE rowid = ?1 AND "Check" <> 0 )"
                                            R"(AND (Employee, Process) <> (?2, ?3))")
                                 .arg(TableName()),
                             bound)
                 .IsNull())
            throw DatabaseError(SQLITE_ABORT, QStringLiteral("This time card has already been paid."));
        DataFile().Execute(
            QStringLiteral("DELETE FROM %1 WHERE (Employee, Process) = (SELECT Employee, Process "
                           "FROM %2 WHERE rowid = ?1 AND (Employee, Process) <> (?2, ?3))")
                .arg(TableName("PR Deduction detail"), TableName()),
            bound);
        DataFile().Execute(
            QStringLiteral(R"(DELETE FROM %1 WHERE rowid <> ?1 AND Employee = ?2 AND Process = ?3 )"
                           R"(AND "Check" = 0)")
                .arg(TableName()),
            bound);
    }
    Write(at);
    if (Detail.InUse()) Detail.Save();
    if (PayItems.InUse()) PayItems.Save();
    transaction.Commit();
}

Value clsPRTimeCardHeader::Among(const char* figure, const char* condition, const Values& bound) {
    if (!Init()) return {};
    return DataFile().QueryValue(QStringLiteral("SELECT %1 FROM %2 WHERE %3")
                                     .arg(QLatin1String(figure), TableName(), QLatin1String(condition)),
                                 bound);
}

bool clsPRTimeCardHeader::CheckExists(int number, bool reuseVoided) {
    return CountRows(QStringLiteral(R"("Check" = ?)") +
                         (reuseVoided ? QStringLiteral(" AND ") + QLatin1String(IsPaid) : QString()),
                     {number}) > 0;
}

static const OtherChecks shared(
    [](int number, bool reuseVoided) { return clsPRTimeCardHeader().CheckExists(number, reuseVoided); },
    [](int most) { return std::max(clsPRTimeCardHeader().NextCheckNumber(most) - 1, 0); });

int clsPRTimeCardHeader::NextCheckNumber(int most) {
    const Value highest = Among(R"(max("Check"))", R"("Check" <= ?)", {most});
    if (highest.IsNull()) return 0;
    const Value removed = DataFile().QueryValue(
        QStringLiteral(R"(SELECT max("Ending check") FROM %1 WHERE "Ending check" <= ?)")
            .arg(TableName("PR History")),
        {most});
    return int(std::max(highest.ToInt(), removed.ToInt())) + 1;
}

QList<int> clsPRTimeCardHeader::Numbers(const QString& condition) {
    QList<int> numbers;
    if (!Init()) return numbers;
    for (const Values& row :
         DataFile().Query(QStringLiteral(R"(SELECT "Check" FROM %1 WHERE "Check" > ?%2 ORDER BY "Check")")
                              .arg(TableName(), condition),
                          {LastNoCheck}))
        numbers.append(int(row[0].ToInt()));
    return numbers;
}

int clsPRTimeCardHeader::ProcessOfTheYear(const char* which, int year) {
    const QByteArray figure = QByteArray(which) + "(Process)";
    const QByteArray condition = QByteArray(R"(Employee = ? AND "Check date" BETWEEN ? AND ? AND )") + IsPaid;
    return int(
        Among(figure.constData(), condition.constData(), {Employee(), QDate(year, 1, 1), QDate(year, 12, 31)})
            .ToInt());
}
