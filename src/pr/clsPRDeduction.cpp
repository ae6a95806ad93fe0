#include "pr/clsPRDeduction.h"

#include "jc/JCLibrary.h"
#include "pr/PRLibrary.h"
#include "pr/PayPeriods.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/values/RangeList.h"
#include "shared/values/Spread.h"

bool clsPRDeduction::SaveAt(Bookmark at) {
    if (OnPay() != 255) OnPay = 255;
    if (Frequency() == u"OT" && Init()) {
        clsPRDeduction stored(DataFile());
        if (!stored.Read("=", Deduction(), State()) || stored.Frequency() != u"OT")
            FirstProcess = int(DataFile()
                                   .QueryValue(QStringLiteral(R"(SELECT max(Process) )"
                                                              R"(FROM %1 WHERE "Starting check" <> 0)")
                                                   .arg(TableName("PR History")))
                                   .ToInt()) +
                           1;
    }
    return Record::SaveAt(at);
}

// Takes the employees' entries of the item along: else a later one with the same code would be taken from them.
bool clsPRDeduction::DeleteKeys(const Values& keys) {
    if (!Init()) return false;
    const Values item{Deduction.Convert(keys.value(0, Deduction.Get())),
                      State.Convert(keys.value(1, State.Get()))};
    Transaction transaction(DataFile());
    if (!Record::DeleteKeys(item)) return false;
    DataFile().Execute(QStringLiteral("DELETE FROM %1 WHERE Deduction = ? AND State = ?")
                           .arg(TableName("PR Deduction Assignment")),
                       item);
    transaction.Commit();
    return true;
}

bool clsPRDeduction::ReadTaken(const clsPRDeductionDetail& detail) {
    const bool isOnFile = Read("=", detail.Deduction(), detail.State());
    if (detail.Func().isEmpty()) return isOnFile;
    if (!isOnFile) {
        AddNew();
        Deduction = detail.Deduction;
        State = detail.State();
        Name = detail.Deduction().trimmed();
    }
    Func = detail.Func;
    Taxable = detail.Taxable;
    AddTax = detail.AddTax;
    return true;
}

void clsPRDeduction::CorrectWages(const QDate& since) {
    if (!Init()) return;
    DataFile().Execute(
        QStringLiteral(R"(UPDATE %1 AS d SET "Wages taxable" = ? )"
                       R"(WHERE Deduction = ? AND State = ? AND Function = ? AND "Add to tax" & ? = 0 )"
                       R"(AND EXISTS (SELECT 1 FROM %2 c WHERE c.Employee = d.Employee )"
                       R"(AND c.Process = d.Process AND (c."Check date" >= ? OR c."Check date" IS NULL)))")
            .arg(TableName("PR Deduction detail"), TableName("PR Time card header")),
        {Taxable(), Deduction(), State.Get(), Func(), int(Taxes::x401k), since});
}

QString clsPRDeduction::Problem() const {
    const char* missing = Func().isEmpty()                ? "a function"
                          : Frequency().isEmpty()         ? "a frequency"
                          : Method().isEmpty()            ? "a method"
                          : Cutoff() && Reset().isEmpty() ? "when to reset the cutoff"
                                                          : nullptr;
    if (!missing) return {};
    return QStringLiteral("Please choose %1 for %2 in the menu Payroll under \"Deductions, Pays, "
                          "Contributions\".")
        .arg(QLatin1String(missing), NameOrCode());
}

bool clsPRDeduction::IsTimeToPay(const clsPRHistory& run, const QString& employee, bool beforeTaxes,
                                 const clsPRDeductionDetail& detail) {
    const bool isBeforeTaxes = Func() == u"MP"   ? TaxBits() != 0
                               : Func() == u"MD" ? TaxBits() != Taxes::All
                                                 : false;
    if (beforeTaxes != isBeforeTaxes || IsLocalTax() || !IsInUse(run, employee)) return false;
    return Cutoff().IsZero() || AmountToDate(run, employee, detail) < Cutoff();
}

bool clsPRDeduction::IsInUse(const clsPRHistory& run, const QString& employee) {
    if (Frequency() == u"SA" || Frequency() == u"AN") return false;
    if (!IsOneTime()) return true;
    clsPREmployee assigned(DataFile());
    if (!assigned.Read("=", employee)) return false;
    const PayPeriod period{run.PayrollPeriodStartDate(), run.PayrollPeriodEndDate()};
    const int since = OneTimeSince(run);
    const std::optional<PayPeriod> own = OneTimePeriod(assigned.PayPeriods(), since);
    return (!own || own->End == period.End) &&
           !IsGiven(assigned, own ? *own : period, since, own.has_value());
}

// Older files don't tell it of items that no payroll has given yet.
int clsPRDeduction::OneTimeSince(const clsPRHistory& run) const {
    if (Frequency() != u"OT") return FirstProcess();
    const Value before = DataFile().QueryValue(
        QStringLiteral(
            "SELECT max(d.Process) FROM %1 d JOIN %2 c USING (Employee, Process) JOIN %3 h USING (Process) "
            "WHERE d.Deduction = ? AND d.State = ? AND c.Posted AND NOT %4 AND d.Process < ?")
            .arg(TableName("PR Deduction detail"), TableName("PR Time card header"), TableName("PR History"),
                 QLatin1String(clsPRHistory::ByHand)),
        {Deduction(), State.Get(), run.Process()});
    return std::max(FirstProcess(), int(before.ToInt()) + 1);
}

// Whether a payroll that meets the condition has paid those who are paid that often. In the condition it is "h".
static bool HasPaid(Database& file, int payPeriods, const char* condition, const Values& values) {
    return !file.QueryValue(
                    QStringLiteral(R"(SELECT 1 FROM "PR History" h CROSS JOIN "PR Time card header" c )"
                                   R"(USING (Process) CROSS JOIN "PR Employees" e USING (Employee) )"
                                   R"(WHERE %1 AND c.Posted AND NOT %2 AND e."Pay periods" = ? LIMIT 1)")
                        .arg(QLatin1String(condition), QLatin1String(clsPRHistory::ByHand)),
                    values + Values{payPeriods})
                .IsNull();
}

// A period that was paid without the item before it came doesn't count: some get forgotten hours or a lost check for it.
std::optional<PayPeriod> clsPRDeduction::OneTimePeriod(int payPeriods, int since) const {
    constexpr auto PaidWithout =
        R"(h.Process < ?1 AND h."Payroll period start date" IS ?2 )"
        R"(AND h."Payroll period end date" = ?3 AND NOT EXISTS (SELECT 1 FROM "PR Deduction detail" d )"
        R"(JOIN "PR History" o USING (Process) WHERE d.Deduction = ?4 AND d.State = ?5 AND d.Process < ?1 )"
        R"(AND o."Payroll period start date" IS ?2 AND o."Payroll period end date" = ?3))";
    for (const Values& row : DataFile().Query(
             QStringLiteral(
                 R"(SELECT h."Payroll period start date", h."Payroll period end date" FROM %1 d JOIN %2 c )"
                 R"(USING (Employee, Process) JOIN %3 h USING (Process) JOIN %4 e USING (Employee) )"
                 R"(WHERE d.Deduction = ? AND d.State = ? AND d.Process >= ? )"
                 R"(AND c.Posted AND e."Pay periods" = ? AND NOT %5 GROUP BY 1, 2 ORDER BY min(d.Process))")
                 .arg(TableName("PR Deduction detail"), TableName("PR Time card header"),
                      TableName("PR History"), TableName("PR Employees"),
                      QLatin1String(clsPRHistory::ByHand)),
             {Deduction(), State.Get(), since, payPeriods}))
        if (const PayPeriod period{row[0].ToDate(), row[1].ToDate()};
            (!period.Start.isValid() || period.IsOneOf(payPeriods)) &&
            !HasPaid(DataFile(), payPeriods, PaidWithout,
                     {since, period.Start, period.End, Deduction(), State.Get()}))
            return period;
    return {};
}

bool clsPRDeduction::IsGiven(const clsPREmployee& employee, const PayPeriod& period, int since,
                             bool byPayroll) const {
    return !DataFile()
                .QueryValue(QStringLiteral(
                                "SELECT 1 FROM %1 d JOIN %2 c USING (Employee, Process) JOIN %3 h USING "
                                "(Process) WHERE d.Deduction = ?1 AND d.State = ?2 AND d.Employee = ?3 AND "
                                "c.Posted AND (d.Process >= ?4 OR (%4 AND (?5 OR %5))) LIMIT 1")
                                .arg(TableName("PR Deduction detail"), TableName("PR Time card header"),
                                     TableName("PR History"),
                                     PaysPeriod(QStringLiteral("?6"), QStringLiteral("?7")),
                                     QLatin1String(clsPRHistory::ByHand)),
                            {Deduction(), State.Get(), employee.Employee(), since, byPayroll, period.Start,
                             period.End})
                .IsNull();
}

QStringList clsPRDeduction::EndOneTimeItems(const clsPRHistory& run) {
    QStringList missed;
    const PayPeriod present{run.PayrollPeriodStartDate(), run.PayrollPeriodEndDate()};
    clsPRDeduction items(DataFile());
    clsPRDeductionAssignment assignments(DataFile());
    clsPREmployee employee(DataFile());
    for (clsPRDeduction& item : Each(items)) {
        if (!item.IsOneTime()) continue;
        const int since = item.OneTimeSince(run);
        bool isGiven = false, isOwed = false;
        QStringList late;
        for (const clsPRDeductionAssignment& assigned : Each(assignments, "By deduction", item.Deduction())) {
            if (assigned.State() != item.State() || !employee.Read("=", assigned.Employee()) ||
                employee.EmployeeType() == u"I")
                continue;
            const std::optional<PayPeriod> own = item.OneTimePeriod(employee.PayPeriods(), since);
            if (item.IsGiven(employee, own ? *own : present, since, own.has_value()))
                isGiven = true;
            else if (!own ||
                     !HasPaid(DataFile(), employee.PayPeriods(),
                              R"(h."Payroll period end date" > ? AND h.Process >= ?)", {own->End, since}))
                isOwed = true;
            else
                late << QStringLiteral("%1 of %2: %3")
                            .arg(item.NameOrCode(), DateText(own->End), employee.FullName());
        }
        if (!isGiven && late.isEmpty()) continue;
        item.FirstProcess = since;
        item.Frequency = isOwed ? "OP" : "SA";
        item.Save();
        if (!isOwed) missed << late;
    }
    return missed;
}

bool clsPRDeduction::IsTimeToPayDetail(const clsPRTimeCardDetail& line) const {
    return IsForLines() && JobInList(JobParse(), line.Job()) &&
           KeyInRangeList(CatParse(), line.Category(), 6) && KeyInRangeList(ClassParse(), line.Class(), 1) &&
           CraftInParse(CraftParse(), line.Craft());
}

Money clsPRDeduction::AmountToDate(const clsPRHistory& run, const QString& employee,
                                   const clsPRDeductionDetail& detail) {
    Money total = detail.TotalAmount();
    const QDate posted = run.PostDate();
    QDate start(1980, 1, 1), end(9999, 12, 31);
    if (Reset() == u"E") return total;
    if (Reset() == u"M") {
        start = posted.addDays(1 - posted.day());
        end = start.addMonths(1).addDays(-1);
    }
    if (Reset() == u"Q") std::tie(start, end) = std::pair(QuarterStart(posted), QuarterEnd(posted));
    if (Reset() == u"A") std::tie(start, end) = std::pair(YearStart(posted), YearEnd(posted));
    if (!Init()) return total;
    total += DataFile()
                 .QueryValue(
                     QStringLiteral(R"(SELECT sum(%1) FROM %2 d JOIN %3 h ON h.Process = d.Process )"
                                    R"(WHERE d.Deduction = ? AND d.State = ? AND d.Employee = ? )"
                                    R"(AND d.Process < ? AND h."Post date" BETWEEN ? AND ?)")
                         .arg(clsPRDeductionDetail::TotalAmountInSQL(), TableName("PR Deduction detail"),
                              TableName("PR History")),
                     {Deduction(), State.Get(), detail.Employee.Convert(employee), run.Process(), start, end})
                 .ToMoney();
    return total;
}

Money clsPRDeduction::CountedForGood(const QString& employee) {
    if (Reset() != u"N" || !Cutoff()) return {};
    clsPRHistory next(DataFile()); // a payroll that waits may be calculated again
    if (!next.MoveLast() || next.StartingCheck() != 0) next.Process = std::numeric_limits<int>::max();
    return AmountToDate(next, employee, clsPRDeductionDetail(DataFile()));
}

clsPRDeduction::Basis clsPRDeduction::BasisOf(const clsPRTimeCardHeader& card) {
    return {card.RegularHours[ThisCard](),
            card.OvertimeHours[ThisCard](),
            card.PremiumHours[ThisCard](),
            card.TotalHours(),
            card.RegularPay[ThisCard]() + card.OvertimePay[ThisCard](),
            card.TotalPay()};
}

clsPRDeduction::Basis clsPRDeduction::BasisOf(const clsPRTimeCardDetail& line) {
    return {line.RegularHours(),
            line.OvertimeHours(),
            line.PremiumHours(),
            line.TotalHours(),
            line.RegularPay() + line.OvertimePay(),
            line.TotalPay()};
}

void clsPRDeduction::AddBasis(const Basis& basis, double share, int slot, clsPRDeductionDetail& detail) {
    const auto add = [&](FieldArray<double>& hours, double worked) {
        hours[slot] = hours[slot]() + FNR(worked * share, 2);
    };
    add(detail.RegularHours, basis.Regular);
    add(detail.OvertimeHours, basis.Overtime);
    add(detail.PremiumHours, basis.Premium);
    detail.Pay[slot] = detail.Pay[slot]() + basis.Pay.Times(share);
}

Money clsPRDeduction::Take(const Basis& basis, const clsPRHistory& run, int slot,
                           clsPRDeductionDetail& detail, Money& netPay, Money taken) {
    Money computed;
    if (Method() == u"H") computed = Money(Amount() * basis.Hours);
    if (Method() == u"P") computed = basis.TotalPay.Times(Amount() / 100);
    if (Method() == u"F") computed = Money(Amount());
    const Money rest = taken ? computed - taken : computed; // of a credit it is below 0
    Money amount = computed < Money() ? std::min(rest, Money()) : std::max(rest, Money());
    if (!Cutoff().IsZero()) {
        const Money toDate =
            AmountToDate(run, detail.Employee(), detail) + (Reset() == u"E" ? taken : Money());
        amount = std::min(amount, std::max(Cutoff() - toDate, Money()));
    }
    if (amount.IsZero()) return amount;

    AddBasis(basis, amount.ToDouble() / computed.ToDouble(), slot, detail);

    if (Func() == u"MP") netPay += amount;
    if (Func() == u"MD") {
        amount = std::min(amount, std::max(netPay, Money()));
        netPay -= amount;
    }
    detail.Amount[slot] = detail.Amount[slot]() + amount;
    return amount;
}

void clsPRDeduction::Calculate(const clsPRTimeCardHeader& card, const clsPRHistory& run,
                               clsPRDeductionDetail& detail, Money& netPay, Money taken) {
    const Money amount = Take(BasisOf(card), run, 0, detail, netPay, taken);
    if (!amount.IsZero()) detail.Post(DebitAccount(), CreditAccount(), amount);
}

void clsPRDeduction::CalculateDetail(const clsPRHistory& run, const clsPRTimeCardDetail& line,
                                     clsPRDeductionDetail& detail, Money& netPay) {
    const Money amount = Take(BasisOf(line), run, line.DaySlot(), detail, netPay);
    if (!amount.IsZero()) PostLine(line, amount, detail);
}

void clsPRDeduction::PostLine(const clsPRTimeCardDetail& line, Money amount,
                              clsPRDeductionDetail& detail) const {
    // What a deduction changes of the employer's taxes goes where the line's pay goes.
    detail.Post(Func() == u"MD" ? line.Account() : DebitAccount(), CreditAccount(), amount, line.Job(),
                line.Category(), line.Class());
}

void clsPRDeduction::TakeTyped(Money amount, clsPRTimeCardHeader& card, clsPRDeductionDetail& detail) {
    const auto take = [&](const Basis& basis, int slot, Money share) {
        AddBasis(basis, 1, slot, detail);
        detail.Amount[slot] = detail.Amount[slot]() + share;
    };
    Money pay; // of the lines that it applies to
    for (const clsPRTimeCardDetail& line : card.Detail())
        if (IsTimeToPayDetail(line)) pay += line.TotalPay();
    if (pay.IsZero()) {
        take(BasisOf(card), 0, amount);
        detail.Post(DebitAccount(), CreditAccount(), amount);
        return;
    }
    Spread shares(amount, pay);
    for (const clsPRTimeCardDetail& line : card.Detail()) {
        if (!IsTimeToPayDetail(line)) continue;
        const Money share = shares.Next(line.TotalPay());
        take(BasisOf(line), line.DaySlot(), share);
        PostLine(line, share, detail);
    }
}

bool clsPRDeduction::TakenThisYear(int year) {
    return Init() &&
           !DataFile()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM %1 d JOIN %2 c ON c.Employee = d.Employee )"
                                           R"(AND c.Process = d.Process WHERE d.Deduction = ? )"
                                           R"(AND c."Check date" BETWEEN ? AND ? LIMIT 1)")
                                .arg(TableName("PR Deduction detail"), TableName("PR Time card header")),
                            {Deduction(), QDate(year, 1, 1), QDate(year, 12, 31)})
                .IsNull();
}

QDate clsPRDeduction::LastCheckDate() {
    if (!Init()) return {};
    return DataFile()
        .QueryValue(
            QStringLiteral(R"(SELECT max(c."Check date") FROM %1 d JOIN %2 c ON c.Employee = d.Employee )"
                           R"(AND c.Process = d.Process WHERE d.Deduction = ? AND d.State = ?)")
                .arg(TableName("PR Deduction detail"), TableName("PR Time card header")),
            {Deduction(), State.Get()})
        .ToDate();
}

bool clsPRDeduction::TakenEver() {
    return clsPRDeductionDetail(DataFile()).ReadByDeduction("=", Deduction(), State.Get());
}

bool clsPRDeduction::TakenByWaitingPayroll() {
    return Init() &&
           !DataFile()
                .QueryValue(
                    QStringLiteral(R"(SELECT 1 FROM %1 d JOIN %2 h ON h.Process = d.Process )"
                                   R"(WHERE d.Deduction = ? AND d.State = ? AND h."Starting check" = 0 )"
                                   R"(LIMIT 1)")
                        .arg(TableName("PR Deduction detail"), TableName("PR History")),
                    {Deduction(), State.Get()})
                .IsNull();
}

CodeList clsPRDeduction::DeductionList(const QString& employee) {
    if (employee.isEmpty()) return ListCodes(Deduction, Name, false);
    CodeList list;
    if (!Init()) return list;
    for (const Values& row : DataFile().Query(
             QStringLiteral("SELECT d.Deduction, d.Name FROM %1 d JOIN %2 a ON a.Deduction = d.Deduction AND "
                            "a.State = d.State WHERE a.Employee = ? GROUP BY d.Deduction, d.State ORDER BY "
                            "min(a.Priority)")
                 .arg(TableName(), TableName("PR Deduction Assignment")),
             {FormatKey(employee, 6)}))
        list.append({row[0].ToText(), row[1].ToText()});
    return list;
}

void clsPRDeduction::AssignDeduction(const QString& employee, const QStringList& deductions) {
    Transaction transaction(DataFile());
    clsPRDeductionAssignment assignment(DataFile());
    assignment.DeleteAll(employee);
    QSet<QString> assigned; // each once: an employee's item has one amount in a payroll
    for (int i = 0; i < deductions.size(); ++i) {
        const QString code = DeductionKey(deductions[i]).toUpper();
        if (code.trimmed().isEmpty() || assigned.contains(code)) continue;
        assigned.insert(code);
        assignment.AddNew();
        assignment.Employee = employee;
        assignment.Priority = short(i);
        assignment.Deduction = deductions[i];
        assignment.Save();
    }
    transaction.Commit();
}

void clsPRDeduction::ChangeAssigned(const QString& employee, const QStringList& shown,
                                    const QStringList& chosen) {
    if (chosen == shown) return;
    QStringList onFile;
    for (const CodeAndName& item : DeductionList(employee)) onFile << item.Code;
    QStringList deductions;
    for (const QString& item : chosen) // without those that others have taken away
        if (onFile.contains(item) || !shown.contains(item)) deductions << item;
    for (const QString& item : std::as_const(onFile)) // with those that they have added
        if (!shown.contains(item)) deductions << item;
    AssignDeduction(employee, deductions);
}

void clsPRDeductionAssignment::DeleteAll(const QString& employee) {
    if (!Init()) return;
    DataFile().Execute(QStringLiteral("DELETE FROM %1 WHERE Employee = ?").arg(TableName()),
                       {FormatKey(employee, 6)});
}
