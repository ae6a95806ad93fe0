/*
 * Brings employees, their pay to date, their deductions and the payroll accounts from the files of
 * a DOS program into the database. ConvertPayroll checks that it may start, reads the files, and
 * then makes the payroll runs, the employees, the deductions and the account settings, in that
 * order. Runs come first to stand in order of date, and employees come before deductions because
 * Deductions gives items and history to the employees that this conversion added. Sums for the
 * year and quarter become time cards: PartOf parts them, ReadCard finds or begins the card, and
 * both AddHistory functions fill it.
 */
#include "conversion/DosConversion.h"
#include "conversion/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTax.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"

namespace {

constexpr int EmployeeFields = 108, DeductionFields = 62, AccountFields = 16;

// The two parts of a year that the files know: what came before the quarter, and the quarter.
enum Parts { BeforeQuarter, Quarter };
// The first day of the part stands for the whole of it: for 15 May, Quarter gives 1 April and
// BeforeQuarter 1 January. For a day in February both give 1 January.
QDate DateOf(Parts part, const QDate& date) {
    return part == Quarter ? QuarterStart(date) : YearStart(date);
}

// A figure that is kept for the year and for the quarter. In the first quarter both are the same part.
double PartOf(const DosRecord& record, int year, int quarter, Parts part, const QDate& date) {
    // With 1000 for the year and 300 for the quarter, a date in May gives 700 before the quarter
    // and 300 in it. In February Quarter takes the year's 1000 and BeforeQuarter gets 0, so that
    // nothing is counted twice.
    const bool isFirst = QuarterStart(date) == YearStart(date);
    if (part == Quarter) return record.Number(isFirst ? year : quarter);
    return isFirst ? 0 : record.Number(year) - record.Number(quarter);
}

// The runs that hold the totals of older books, one for each date.
int RunOf(Parts part, const QDate& date) {
    // Looks for a run on the first day of the part whose checks lie between 1 and LastNoCheck,
    // which tells it from other runs of that day. Later calls for the same part find the run that
    // the first one made, so all employees share it.
    const QDate first = DateOf(part, date);
    clsPRHistory row;
    for (const clsPRHistory& run : Each(row))
        if (run.PostDate() == first && run.StartingCheck() > 0 &&
            run.EndingCheck() <= clsPRTimeCardHeader::LastNoCheck)
            return run.Process();
    clsPRHistory run;
    run.AddNew();
    run.PostDate = first;
    // These two numbers must pass the test in the loop above, or each call would make another run.
    run.StartingCheck = 1;
    run.EndingCheck = clsPRTimeCardHeader::LastNoCheck;
    SetEntered(run);
    run.Save();
    return run.Process();
}

// An employee's card for a part of the year, new when there is none.
void ReadCard(clsPRTimeCardHeader& card, const clsPREmployee& employee, Parts part, const QDate& date) {
    // A new card is not saved here: the caller fills it and saves it. One that is on file comes
    // back with its figures, so the caller must know whether to replace them or to add to them.
    const int process = RunOf(part, date);
    if (card.Read("=", employee.Employee(), process)) return;
    card.AddNew();
    card.Employee = employee.Employee;
    card.Process = process;
    // One run can hold both kinds: that of 1 January has the quarter of those whose date is in the
    // first quarter, and the earlier part of those with a later date. The check number tells them
    // apart.
    card.Check = part == Quarter ? 2 : 1;
    card.CheckDate = DateOf(part, date);
    card.State = employee.WorkingState;
    card.Printed = card.Posted = true;
    SetEntered(card);
}

// The federal rates in force on a date; before the first ones that are known, those.
struct Rates {
    double SocialSecurity = 0, Medicare = 0, Unemployment = 0;
    Money SocialSecurityBase, UnemploymentBase;

    // Tries the date itself and then each following 1 January, up to the current year, until
    // social security has a rate. If no year has one, the rates and bases stay zero, and
    // ComputeTaxes must cope with that.
    explicit Rates(QDate date) {
        for (; date.year() <= QDate::currentDate().year(); date = YearStart(date).addYears(1)) {
            clsPRTax tax(date);
            if (!tax.FICARateAndCutoff(SocialSecurity, SocialSecurityBase)) continue;
            // The upper limit for Medicare is dropped, as ComputeTaxes sets a limit for social
            // security and unemployment alone.
            Money none;
            tax.MedicareRateAndCutoff(Medicare, none);
            tax.FUTARateAndCutoff(Unemployment, UnemploymentBase);
            // What is left is the employer's rate after the credit for state tax: 6.0% less a
            // credit of 5.4% is 0.6%.
            Unemployment -= tax.FUTAStateCredit();
            return;
        }
    }
};

// What the part before the quarter has used of the year's highest taxes
struct Used {
    Money SocialSecurity, Unemployment;
};

// Splits what was withheld for social security and Medicare together, and finds the employer's taxes.
void ComputeTaxes(clsPRTimeCardHeader& card, Money withheld, const Used& before) {
    // The date of the card is the first day of its part, so one set of rates serves for the whole
    // part.
    const Rates rates(card.CheckDate());
    const double both = rates.SocialSecurity + rates.Medicare;
    // Parts the sum in proportion to the rates: at 6.2% and 1.45%, 76.50 withheld gives 14.50 for
    // Medicare and leaves 62.00 for social security. Without rates the whole sum goes to social
    // security, and there is no division by zero.
    Money medicare = both > 0 ? withheld.Times(rates.Medicare / both) : Money();
    const Money highest = rates.SocialSecurityBase.Times(rates.SocialSecurity);
    // Not below zero, even if the earlier part has used more than the highest tax.
    const Money left = std::max(highest - before.SocialSecurity, Money());
    // Social security stops at its limit, so the rest must be Medicare. With a highest tax of
    // 6,200, of which 6,000 is used, 200 are left. Of 400 withheld the proportion would give
    // social security 324.18, so Medicare becomes 400 - 200 = 200.
    if (highest > Money() && withheld - medicare > left) medicare = withheld - left;
    card.MedicareWithholding[ThisCard] = medicare;
    card.FICAWithholding[ThisCard] = withheld - medicare;
    // The employer's shares are set equal to the employee's, as the record is read for one sum
    // withheld and no figure of the employer's.
    card.EmployersMedicare[ThisCard] = medicare;
    card.EmployersFICA[ThisCard] = withheld - medicare;

    // TaxablePay is worked out from the card, so its pay fields must be filled before this
    // function is called.
    Money unemployment = card.TaxablePay().Times(rates.Unemployment);
    const Money limit = rates.UnemploymentBase.Times(rates.Unemployment);
    // With a base of 7,000 at 0.6% the limit is 42. If 30 were used before and this part comes to
    // 20, 12 are kept. A limit of zero means that no base is known, and then nothing is cut.
    if (limit > Money() && unemployment + before.Unemployment > limit)
        unemployment = std::max(limit - before.Unemployment, Money());
    card.EmployersFUTA[ThisCard] = unemployment;
}

// Writes the totals of a part of the year.
Used AddHistory(const clsPREmployee& employee, const DosRecord& record, Parts part, const Used& before,
                DosConversion::Notes& notes) {
    const QDate date = record.Date(16);
    // Each row has its sum for the year in field 36 + row and for the quarter in field 60 + row:
    // row 11, the gross pay, is in fields 47 and 71.
    const auto figure = [&](int row) { return PartOf(record, 36 + row, 60 + row, part, date); };
    const auto amount = [&](int row) { return AtoC(figure(row)); };
    // Without gross pay no card is made, and the empty result tells the quarter that nothing of
    // the limits is used.
    if (!amount(11)) return {};
    clsPRTimeCardHeader card;
    ReadCard(card, employee, part, date);
    card.RegularHours[ThisCard] = figure(1);
    card.RegularPay[ThisCard] = amount(2);
    card.OvertimeHours[ThisCard] = figure(3);
    card.OvertimePay[ThisCard] = amount(4);
    card.x401k[ThisCard] = amount(7);
    // Row 12 includes the 401(k) amount, which has its own field on the card, and row 10 includes
    // the nontaxable pay. With 500 in row 10, 300 in row 12 and 200 in row 7, nontaxable other pay
    // is 100 and taxable other pay 400.
    card.NontaxableOtherPay[ThisCard] = amount(12) - amount(7);
    card.TaxableOtherPay[ThisCard] = amount(10) - card.NontaxableOtherPay[ThisCard]();
    // TotalPay adds up what has been put on the card so far. If the gross pay is 1000 and the card
    // comes to 950, the 50 are added, so that the card agrees with the gross pay, and the user is
    // told.
    if (const Money unknown = amount(11) - card.TotalPay(); unknown > Money()) { // gross pay is whole
        card.TaxableOtherPay[ThisCard] = card.TaxableOtherPay[ThisCard]() + unknown;
        notes.LeftOut << QStringLiteral("Employee %1: %2 of the gross pay %3 the quarter came over as "
                                        "taxable other pay, because its kind is not known.")
                             .arg(record.Position())
                             .arg(unknown.ToText(),
                                  part == Quarter ? QStringLiteral("in") : QStringLiteral("before"));
    }
    card.FederalWithholding[ThisCard] = amount(13);
    card.StateWithholding[ThisCard] = amount(14);
    card.SDIWithholding[ThisCard] = amount(16);
    card.TaxableOtherDeductions[ThisCard] = amount(17);
    // Comes after the pay and the deductions, since the unemployment tax is taken on the card's
    // taxable pay.
    ComputeTaxes(card, amount(15), before);
    clsPRHistory run;
    run.Read("=", card.Process());
    // The totals are first brought up to the run and then raised by this card, so the card must be
    // complete by now.
    card.RefreshHistoricalTotals(run);
    card.AddCurrentToHistoricalTotals();
    card.Save();
    // For the part before the quarter these are the amounts that count against the year's limits
    // when the quarter is computed.
    return {card.FICAWithholding[ThisCard](), card.EmployersFUTA[ThisCard]()};
}

QString EmployeeCode(qint64 number) {
    // Codes are compared as text, in the set of new employees and in reads by key, so every number
    // from the files must go through this one form.
    return EmployeeKey(QString::number(number));
}

// Whether the company has somebody of that number, or has kept his history.
bool IsKnown(const DosRecord& record) {
    const QString employee = EmployeeCode(record.Position());
    clsPRTimeCardHeader card;
    // Reading with ">=" finds the first card at or after this employee's, which may be somebody
    // else's, so the code is compared. Cards alone are enough to make him known, or the history of
    // one whose record is gone would be written a second time.
    return clsPREmployee().Read("=", employee) ||
           (card.Read(">=", employee, 0) && card.Employee() == employee);
}

void AddEmployee(const DosRecord& record, DosConversion::Notes& notes) {
    clsPREmployee employee;
    employee.AddNew();
    employee.Employee = EmployeeCode(record.Position());
    employee.LastName = ProperCase(record.Text(1));
    const DosAddress address(record.Text(2), record.Text(3), record.Text(4));
    employee.Address1 = address.Lines[0];
    employee.Address2 = address.Lines[1];
    // If no city was made out, the third line of the address goes here, so that its text is not
    // lost.
    employee.City = address.City.isEmpty() ? address.Lines[2] : address.City;
    employee.State = address.State.toUpper();
    employee.Zip = address.Zip;
    employee.SSN = record.Text(5);
    employee.WorkingState = DosState(record.Small(6));
    const qint64 kind = record.Whole(7);
    // Another kind leaves the type blank.
    employee.EmployeeType = kind == 0 ? "S" : kind == 1 ? "H" : kind == 99 ? "I" : "";
    employee.FederalExemptions = short(std::clamp(record.Small(8), 0, 99));
    employee.FederalMaritalStatus = record.Text(12);
    employee.PayRate = record.Amount(20);
    employee.PayPeriods = short(std::clamp(record.Small(23), 0, 366));
    employee.Rate401k = record.Number(29);
    employee.Save();
    WriteRetirementPlan(employee);
    NameUnknownPayType(employee, notes.LeftOut);
    // The inner call runs first, as its result is an argument of the outer one: the earlier part
    // is written, and the taxes it used limit those of the quarter. Without a valid date the parts
    // can't be told apart, so no card is made, and the user is told if there was gross pay.
    if (record.Date(16).isValid())
        AddHistory(employee, record, Quarter, AddHistory(employee, record, BeforeQuarter, {}, notes), notes);
    else if (record.Amount(47) || record.Amount(71))
        notes.LeftOut
            << QStringLiteral("Employee %1: the pay to date, because it has no date.").arg(record.Position());
    notes.Log << QStringLiteral("Employee %1 %2").arg(employee.Employee(), employee.FullName());
}

// Takes the deduction records one by one and remembers which code each was given, so that later
// records can refer to earlier ones. The set of new employees is held by reference: it must be
// complete before the first Add and outlive this object.
class Deductions {
public:
    explicit Deductions(const QSet<QString>& newEmployees) : newEmployees(newEmployees) {}
    void Add(const DosRecord& record, DosConversion::Notes& notes);

    // Items for certain crafts. Payroll minds crafts only where it goes by the lines of the time card, which have the
    // craft; other items count the whole pay.
    QStringList ByLine, OnWholePay;

private:
    QString StoredAs(const QString& name) const;
    static QString FreeCode(const QString& name);
    void Fill(clsPRDeduction& deduction, const DosRecord& record) const;
    void Assign(const QString& code, const DosRecord& record) const;
    void AddHistory(const QString& code, const DosRecord& record, DosConversion::Notes& notes) const;
    void EndOneTimeItem(const QString& code, DosConversion::Notes& notes) const;

    const QSet<QString>& newEmployees;
    QHash<qint64, QString> codes; // by the record's number
    // Codes that records of this file have been matched with or given. It keeps two records of the
    // same name from sharing one deduction.
    QSet<QString> taken;
    QSet<QString> added; // of these the new ones
};

// The one of that name that was on file before.
QString Deductions::StoredAs(const QString& name) const {
    // The oldest comes first, and codes already taken are passed over. If two records are both
    // named Dues, the first gets the older deduction and the second the next, so converting again
    // pairs them in the same order. When none is left, Add makes a new one.
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT Deduction FROM "PR Deductions" WHERE Name = ? ORDER BY rowid)"),
             {name}))
        if (!taken.contains(row[0].ToText())) return row[0].ToText();
    return {};
}

QString Deductions::FreeCode(const QString& name) {
    const auto isTaken = [](const QString& code) { // in any state
        clsPRDeduction row;
        return Each(row, "PrimaryKey", code).begin() != EachRow<clsPRDeduction>::End();
    };
    const QString natural = DeductionKey(name);
    QString code = natural;
    for (int number = 1; code.isEmpty() || isTaken(code); ++number) {
        const QString end = QString::number(number);
        // The number replaces the end of the name, so that the code stays within six characters:
        // if INSURA is taken, INSUR1 is tried, and at the tenth try INSU10. A name that gives no
        // code at all gets the number alone.
        code = DeductionKey(natural.trimmed().left(6 - end.size()) + end);
    }
    return code;
}

void Deductions::Fill(clsPRDeduction& deduction, const DosRecord& record) const {
    const qint64 kind = record.Whole(3);
    // A kind that is not listed keeps the Func that a new deduction has. Kinds 1 and 3 also become
    // taxable for all taxes.
    if (kind == 1 || kind == 2) deduction.Func = "MP";
    if (kind == 3) deduction.Func = "MD";
    if (kind == 8) deduction.Func = "EC";
    if (kind == 1 || kind == 3) deduction.Taxable = Taxes::All;
    const auto range = [](const QString& first, const QString& last) {
        // An empty or zero end means no restriction, and the text stays empty. From 5 to 5 gives
        // "5", from 5 to 9 gives "5-9".
        const bool isSet = !first.isEmpty() && !last.isEmpty() && first != u"0" && last != u"0";
        return !isSet ? QString() : first == last ? first : first + u'-' + last;
    };
    deduction.CraftParse = range(record.Text(6), record.Text(7));
    deduction.JobParse = range(record.Text(19), record.Text(20));
    deduction.CatParse = range(record.Text(21), record.Text(22));
    deduction.Frequency = record.Whole(9) == 2 ? "OT" : "EP";
    const bool isPercent = record.Whole(10) == 2;
    deduction.Method = isPercent ? "P" : "F";
    // The file has a percentage as a fraction, 0.05 for 5%, and here it is stored as 5. A fixed
    // amount comes from another field and is taken as it is.
    deduction.Amount = isPercent ? 100 * record.Number(12) : record.Number(13);
    deduction.StartGross = record.Amount(14);
    deduction.EndGross = record.Amount(15);
    deduction.Cutoff = record.Amount(16);
    deduction.CreditAccount = record.Account(17);
    deduction.DebitAccount = record.Account(18);
    // The number picks one letter: 0 gives N, 1 A, 2 Q, 3 M and 4 E. Another number leaves the
    // setting of a new deduction.
    if (const qint64 reset = record.Whole(26); reset >= 0 && reset <= 4)
        deduction.Reset = QStringLiteral("NAQME").mid(reset, 1);
}

void Deductions::Assign(const QString& code, const DosRecord& record) const {
    clsPREmployee row;
    // The record names a range of employee numbers, both ends included. Codes are turned into
    // numbers for the comparison, because text would put 10 before 9; a code that is no number is
    // passed over.
    const qint64 first = record.Whole(1), last = record.Whole(5);
    for (const clsPREmployee& employee : Each(row)) {
        bool isNumber = false;
        const qint64 number = employee.Employee().trimmed().toLongLong(&isNumber);
        if (!isNumber || number < first || number > last) continue;
        if (!newEmployees.contains(employee.Employee())) continue; // he keeps the deductions that he has
        clsPRDeductionAssignment assignment;
        assignment.AddNew();
        assignment.Employee = employee.Employee;
        assignment.Priority = short(std::clamp(record.Small(2), 0, 32767));
        assignment.Deduction = code;
        assignment.Save();
    }
}

// One for a single period that has been paid is kept, but not used.
void Deductions::EndOneTimeItem(const QString& code, DosConversion::Notes& notes) const {
    clsPRDeduction item;
    // Leaves alone what was on file before this conversion. Once the frequency is changed the test
    // for "OT" fails, so several records that share the item give one note.
    if (!added.contains(code) || !item.Read("=", code) || item.Frequency() != u"OT") return;
    item.Frequency = "SA";
    item.Save();
    notes.LeftOut << QStringLiteral(
                         "%1, for one period only, has been paid.  It stays on file, but is not used.")
                         .arg(item.Name());
}

void Deductions::AddHistory(const QString& code, const DosRecord& record, DosConversion::Notes& notes) const {
    // Fields 61 and 62 are the amounts for the quarter and the year. This stands before the
    // returns below, so that an item for a range of employees is ended too.
    if (record.Amount(61) || record.Amount(62)) EndOneTimeItem(code, notes);
    clsPREmployee employee;
    // Sums to date can be given to somebody if the record is for a single employee, that is, if
    // both ends of its range are the same. Employees from before keep their own history.
    if (record.Whole(1) != record.Whole(5) || !newEmployees.contains(EmployeeCode(record.Whole(1))) ||
        !employee.Read("=", EmployeeCode(record.Whole(1))))
        return;
    const QDate date = record.Date(27);
    if (!date.isValid()) {
        if (record.Amount(62))
            notes.LeftOut << QStringLiteral("Employee %1: deduction %2 to date, because it has no date.")
                                 .arg(record.Whole(1))
                                 .arg(code);
        return;
    }
    for (const Parts part : {BeforeQuarter, Quarter}) {
        // In each group of fields the quarter is at group + 5 and the year at group + 6: for 56
        // these are 61 and 62, for 28 they are 33 and 34.
        const auto figure = [&](int group) { return PartOf(record, group + 6, group + 5, part, date); };
        const Money amount = AtoC(figure(56));
        if (!amount) continue;
        clsPRTimeCardHeader card;
        ReadCard(card, employee, part, date);
        // An employee without gross pay in this part has no card yet. It is saved before a detail
        // is begun from it, so that the detail doesn't stand without its card.
        if (!card.BookMark()) card.Save();
        clsPRDeductionDetail detail; // records that share a deduction add up
        if (!detail.Read("=", employee.Employee(), card.Process(), code, QString())) {
            clsPRDeduction item;
            item.Read("=", code);
            detail.Begin(card, item);
        }
        // Adds to what is there: records of 100 and 50 that share a deduction leave 150 on one
        // detail.
        detail.RegularHours[0] = detail.RegularHours[0]() + figure(28);
        detail.OvertimeHours[0] = detail.OvertimeHours[0]() + figure(35);
        detail.PremiumHours[0] = detail.PremiumHours[0]() + figure(42);
        detail.Pay[0] = detail.Pay[0]() + AtoC(figure(49));
        detail.Amount[0] = detail.Amount[0]() + amount;
        detail.Save();
    }
}

void Deductions::Add(const DosRecord& record, DosConversion::Notes& notes) {
    if (record.Whole(3) == 0) return;
    // A record that belongs to another one brings its history alone, under the other's code; it
    // makes no deduction and assigns none. The other must have been taken before it.
    const qint64 shared = record.Whole(4);
    if (shared > 0) {
        if (codes.contains(shared))
            AddHistory(codes[shared], record, notes);
        else
            notes.LeftOut << QStringLiteral(
                                 "Deduction %1, which belongs to deduction %2: that is not in the file.")
                                 .arg(record.Position())
                                 .arg(shared);
        return;
    }
    // A record without a name is named by its number. The name is cut before the search, so that
    // the same text is looked up and stored.
    const QString name =
        record.Text(8).trimmed().isEmpty() ? QString::number(record.Position()) : record.Text(8).left(50);
    QString code = StoredAs(name);
    // A deduction that is on file keeps its settings; the record then gives assignments and
    // history alone.
    if (code.isEmpty()) {
        code = FreeCode(name);
        clsPRDeduction deduction;
        deduction.AddNew();
        deduction.Deduction = code;
        deduction.Name = name;
        Fill(deduction, record);
        deduction.Save();
        added.insert(code);
        if (const QString crafts = deduction.CraftParse(); !crafts.isEmpty())
            (deduction.IsForLines() ? ByLine : OnWholePay)
                << QStringLiteral("%1: craft %2").arg(name, crafts);
        notes.Log << QStringLiteral("Deduction %1").arg(name);
    }
    // The deduction is saved by now, as the history reads it by its code.
    taken.insert(code);
    codes[record.Position()] = code;
    Assign(code, record);
    AddHistory(code, record, notes);
}

} // namespace

void DosConversion::ConvertPayroll() {
    const DosFile employeeFile = File(QStringLiteral("PREMPL")),
                  deductionFile = File(QStringLiteral("PRDEDUCT"));
    if (!Require(employeeFile) || !IsComplete(deductionFile, QStringLiteral("Payroll"))) return;
    // The files have social security and Medicare as one sum, which the tax tables part.
    QString reason = clsPRTax(QDate::currentDate()).Missing();
    // Either reason stops the conversion before a record is read. If both hold, the one about the
    // payroll in progress is shown.
    if (!reason.isEmpty())
        reason = QStringLiteral("Payroll was not converted.  %1\n\nPlease install the program again, and "
                                "convert the data again.")
                     .arg(reason);
    if (OtherPayrollAwaitsChecks(0))
        reason = QStringLiteral("Payroll was not converted, because a payroll is in progress.  "
                                "Please confirm its checks, or take it back with 'Handwritten "
                                "Check', and convert the data again.");
    if (!reason.isEmpty()) {
        Log(reason);
        AppMsgBox(reason, InformationIcon, DosTitle);
        return;
    }
    QStringList damaged;
    QList<DosRecord> employees = employeeFile.Records(EmployeeFields, damaged);
    // Dropped before the runs are made, so that no run arises from the date of such a record.
    employees.removeIf([](const DosRecord& record) { return record.Number(13) == 0; });
    const QList<DosRecord> deductions = deductionFile.Records(DeductionFields, damaged);
    const DosFile accountFile = File(QStringLiteral("PRACCT"));
    const DosRecord accounts = accountFile.Line(0);
    // A file that is empty is no damage, but one that has text must have all its fields.
    if (!accountFile.IsEmpty() && !accounts.IsWhole(AccountFields))
        damaged << QStringLiteral("%1 is damaged.").arg(accountFile.Path);

    bool anyEmployee = false;
    QStringList byLine, onWholePay;
    Convert(QStringLiteral("Payroll"), damaged, [&](Notes& notes) {
        QList<DosRecord> fresh = employees;
        fresh.removeIf(IsKnown);
        // Earlier dates first, as the sums of a run are made of those before it
        QMap<QDate, std::pair<Parts, QDate>> dates;
        // The map is kept in order of its keys, the first days of the parts, and holds each day
        // once. Dates of 3 February and 10 May give two runs, 1 January and 1 April.
        for (const DosRecord& record : std::as_const(fresh))
            for (const Parts part : {Quarter, BeforeQuarter})
                if (const QDate date = record.Date(16); date.isValid())
                    dates[DateOf(part, date)] = {part, date};
        // Makes the runs that are not there; when the cards are written, RunOf finds them.
        for (const auto& [part, date] : std::as_const(dates)) RunOf(part, date);

        QSet<QString> added;
        ForEach(QStringLiteral("Converting Payroll Employees"), {}, fresh, [&](const DosRecord& record) {
            AddEmployee(record, notes);
            added.insert(EmployeeCode(record.Position()));
        });
        Deductions known(added);
        ForEach(QStringLiteral("Converting Payroll Deductions"), {}, deductions,
                [&](const DosRecord& record) { known.Add(record, notes); });
        // These are copied out because the messages come after the conversion, when known is gone.
        anyEmployee = !added.isEmpty();
        byLine = known.ByLine;
        onWholePay = known.OnWholePay;

        ControlInfo().Update([&](clsControlInfo& settings) {
            // Some fields serve more than one setting: 4 and 5 have social security and Medicare
            // together, and 8 stands for all the expense accounts listed below.
            Take(settings.PayrollCashAccount, accounts.Account(1));
            Take(settings.PayrollFedWHAccount, accounts.Account(2));
            Take(settings.PayrollStateWHAccount, accounts.Account(3));
            Take(settings.PayrollFICAWHAccount, accounts.Account(4));
            Take(settings.PayrollMedicareWHAccount, accounts.Account(4));
            Take(settings.PayrollEmployersFICALiabilityAccount, accounts.Account(5));
            Take(settings.PayrollEmployersMedicareLiabilityAccount, accounts.Account(5));
            Take(settings.PayrollEmployersFUTLiabilityAccount, accounts.Account(6));
            Take(settings.PayrollEmployersSUTLiabilityAccount, accounts.Account(7));
            Take(settings.Payroll401KWHAccount, accounts.Account(16));
            for (Field<int>* expense :
                 {&settings.PayrollUndistributedPayExpenseAccount, &settings.PayrollPersonalPayExpenseAccount,
                  &settings.PayrollSickPayExpenseAccount, &settings.PayrollVacationPayExpenseAccount,
                  &settings.PayrollEmployersFICADirectExpenseAccount,
                  &settings.PayrollEmployersFICAIndirectExpenseAccount,
                  &settings.PayrollEmployersMedicareDirectExpenseAccount,
                  &settings.PayrollEmployersMedicareIndirectExpenseAccount,
                  &settings.PayrollEmployersFUTDirectExpenseAccount,
                  &settings.PayrollEmployersFUTIndirectExpenseAccount,
                  &settings.PayrollEmployersSDIDirectExpenseAccount,
                  &settings.PayrollEmployersSDIIndirectExpenseAccount,
                  &settings.PayrollEmployersSUTDirectExpenseAccount,
                  &settings.PayrollEmployersSUTIndirectExpenseAccount})
                Take(*expense, accounts.Account(8));
        });
    });
    // Stays false when everybody was known already, even if deductions were added.
    payrollConverted = anyEmployee;
    const QString help = QStringLiteral("  See \"Pay items for one craft\" in the help.");
    if (!onWholePay.isEmpty())
        Tell(
            QStringLiteral(
                "These deductions, pays and contributions are for one craft, but are now computed on the "
                "whole pay of everybody who has them.\n\nEither remove them from all who "
                "don't work in that craft, or list all jobs in them and enter the craft on the time cards.") +
                help,
            onWholePay);
    if (!byLine.isEmpty())
        Tell(QStringLiteral(
                 "These deductions, pays and contributions are for one craft.  Enter it on the time cards, "
                 "or they will not be taken.") +
                 help,
             byLine);
}
