/*
 * Reads the older product's payroll files, lines of fixed columns, and stores crafts, employees,
 * state taxes, deductions and their assignments as records here. The source records are read
 * first; then the writers run in turn within run.Convert, employees and deductions ahead of the
 * assignments that refer to both. One DeductionCodes object serves deductions and assignments, so
 * both get the same shortened code. Records that are on file stay as they are. Questions and
 * reminders follow only a conversion that succeeded.
 */
#include "conversion/Payroll.h"
#include "conversion/Sablecrest.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRStateTax.h"
#include <QSet>
#include <map>

namespace {

const QString Task = QStringLiteral("Payroll");

// The constructor of DeductionCodes and its lookup both bring codes into this form, so they match
// however a file pads them.
QString OldCode(const QString& code) {
    return FormatKey(code, 10).trimmed();
}

// The key is set before IsOnFile asks for it. A craft on file is left alone, so converting again
// does not undo rates changed here since.
void WriteCraft(const SourceRecord& record) {
    clsPRCraft craft;
    craft.AddNew();
    craft.Craft = record.Text(1, 4);
    if (craft.IsOnFile()) return;
    craft.Description = record.Text(6, 15);
    craft.Unit = record.Text(17, 20);
    craft.RegularRate = record.Amount(22, 28);
    craft.OvertimeRate = record.Amount(30, 36);
    craft.PremiumRate = record.Amount(38, 44);
    if (craft.HasWholeKey()) craft.Save();
}

// False for one who was on file before
bool WriteEmployee(const SourceRecord& record, QStringList& leftOut) {
    clsPREmployee employee;
    employee.AddNew();
    employee.Employee = record.Text(195, 198);
    if (employee.IsOnFile()) return false;
    employee.LastName = record.Text(1, 22);
    employee.FirstName = record.Text(24, 45);
    employee.Address1 = record.Text(47, 68);
    employee.Address2 = record.Text(70, 91);
    employee.City = record.Text(93, 112);
    employee.State = record.Text(117, 118);
    employee.Zip = record.Text(120, 129);
    employee.SSN = record.Text(131, 141);
    employee.WorkingState = record.Text(143, 144);
    // V is taken as H and T as S. A letter not listed leaves the type as AddNew set it.
    const std::map<QString, const char*> types{{QStringLiteral("H"), "H"},
                                               {QStringLiteral("V"), "H"},
                                               {QStringLiteral("I"), "I"},
                                               {QStringLiteral("S"), "S"},
                                               {QStringLiteral("T"), "S"}};
    if (const auto type = types.find(record.Text(146)); type != types.end())
        employee.EmployeeType = type->second;
    employee.Rate401k = record.Number(148, 152);
    employee.Amount401k = record.Amount(154, 162);
    employee.FederalExemptions = short(record.Whole(164, 165));
    employee.EmploymentDate = ParseDateEntry(record.Text(200, 209));
    employee.TerminationDate = ParseDateEntry(record.Text(211, 220));
    employee.InsuranceClass = record.Text(222, 229);
    employee.PayRate = record.Amount(269, 275);
    employee.PayPeriods = short(record.Whole(280, 281));
    // The product is formed before the cast, so part days count: 2.5 days give 20 hours, where
    // casting first would give 16.
    employee.VacationHoursPerYear = short(record.Number(300, 302) * 8); // days in the file
    employee.VacationHoursRemaining = record.Number(304, 309);
    employee.SickHoursPerYear = short(record.Number(311, 313) * 8);
    employee.SickHoursRemaining = record.Number(315, 320);
    // Filing statuses are not in the files. Payroll asks for them, so that nobody is paid without his taxes.
    if (IsValidStateCode(employee.WorkingState())) {
        clsPRStateExemptions& filed = employee.StateExemptions.Add();
        filed.Employee = employee.Employee();
        filed.State = employee.WorkingState();
        filed.SpecialExemptions = short(record.Whole(171, 172));
        filed.Exemptions = short(record.Whole(174, 175));
        filed.AddedExemptions = short(record.Whole(177, 178));
    }
    // The retirement plan is written only after the employee himself was saved.
    if (employee.HasWholeKey() && employee.Save()) WriteRetirementPlan(employee);
    NameUnknownPayType(employee, leftOut);
    return true;
}

void WriteStateTax(const SourceRecord& record) {
    clsPRStateTax tax;
    tax.AddNew();
    tax.State = record.Text(1, 2);
    if (tax.IsOnFile()) return;
    tax.SUTEmployerRate = record.Number(27, 33);
    tax.SUTEmployerCutoff = record.Amount(35, 42);
    tax.Tax401k = record.Is(380, 'Y');
    tax.TaxAccount = record.Whole(388, 392);
    tax.TaxID = record.Text(394, 408);
    tax.SUTID = record.Text(410, 424);
    tax.SUT401k = record.Is(426, 'Y');
    if (tax.HasWholeKey()) tax.Save();
}

// The codes of up to ten characters and those of six that they become.
class DeductionCodes {
public:
    // Works in two passes. Codes of up to six characters claim their own names first; longer ones
    // are then shortened, in file order, around the names taken. In a single pass a long code
    // could take the name of a short one that comes later.
    explicit DeductionCodes(const QList<SourceRecord>& deductions) {
        QStringList longCodes;
        for (const SourceRecord& record : deductions) {
            const QString code = OldCode(record.Text(1, 10));
            if (code.isEmpty() || codes.contains(code)) continue;
            if (code.size() > 6) longCodes << code;
            // A long code gets an empty entry for now, by which the test above recognizes a repeat
            // of it; the second pass fills it in.
            codes[code] = code.size() > 6 ? QString() : Take(code);
        }
        for (const QString& code : std::as_const(longCodes)) {
            // If no short code is in the way, INSURANCE1 becomes INSURA, INSURANCE2 finds that
            // taken and becomes INSUR0, and INSURANCE3 becomes INSUR1. From 10 on the number takes
            // two places, as in INSU10, so the length stays six.
            QString shortened = code.left(6);
            for (int number = 0; taken.contains(shortened); ++number) {
                const QString digits = QString::number(number);
                shortened = code.left(6 - digits.size()) + digits;
            }
            codes[code] = Take(shortened);
        }
    }
    QString operator[](const QString& code) const { return codes.value(OldCode(code)); } // empty: unknown

private:
    QString Take(const QString& code) {
        taken.insert(code);
        return FormatKey(code, 6);
    }
    QHash<QString, QString> codes;
    QSet<QString> taken;
};

// Old is the code in the file; the other three are what the deduction gets for it. AF, for
// example, becomes Func MD with the federal tax in AddTax.
struct Function {
    const char *Func, *Old;
    int AddTax, Taxable;
};
// The Old codes must stay distinct: WriteDeduction goes through all rows, and a later match would
// replace an earlier one.
constexpr Function Functions[] = {{"MD", "MD", 0, Taxes::All},
                                  {"MD", "NW", 0, 0},
                                  {"MP", "TM", 0, Taxes::All},
                                  {"MP", "NM", 0, 0},
                                  {"EC", "EC", 0, Taxes::All},
                                  {"MD", "AF", Taxes::Federal, Taxes::All},
                                  {"MD", "AI", Taxes::FICA, Taxes::All},
                                  {"MD", "AS", Taxes::State, Taxes::All},
                                  {"MD", "AL", 0, Taxes::All}}; // payroll has no other local tax

// "100-200" of the two ends
QString Range(const SourceRecord& record, int from) {
    // Each end has six columns, with one between them: from 114 they are 114 to 119 and 121 to
    // 126. With one end blank the dash stays, as in "100-"; two blank ends give an empty range.
    const QString range = record.Text(from, from + 5) + u'-' + record.Text(from + 7, from + 12);
    return range == u"-" ? QString() : range;
}

// Notes the item when it may have been due less often than every period.
void WriteDeduction(const SourceRecord& record, const QString& code, QStringList& seldom) {
    clsPRDeduction deduction;
    deduction.AddNew();
    deduction.Deduction = code;
    // A deduction on file returns here, so it is not asked about in seldom either.
    if (code.isEmpty() || deduction.IsOnFile()) return;
    for (const Function& function : Functions) {
        if (record.Text(15, 16) != QLatin1String(function.Old)) continue;
        deduction.Func = function.Func;
        deduction.AddTax = function.AddTax;
        deduction.Taxable = function.Taxable;
    }
    const QString frequency = record.Text(18, 19);
    const bool isSeldom = frequency == u"AT" || frequency == u"FP" || frequency == u"SP";
    if (frequency == u"EP" || isSeldom)
        deduction.Frequency = "EP";
    else if (frequency == u"SA" || frequency == u"AN") // never due
        deduction.Frequency = "SA";
    else if (frequency == u"OT")
        deduction.Frequency = frequency;
    const QString method = record.Text(21);
    // H and P trade places between the two programs: H in the file is stored as P, and P as H.
    // Copying the letter would turn one method into the other.
    deduction.Method = method == u"D" || method == u"F" ? "F"
                       : method == u"H"                 ? "P"
                       : method == u"P"                 ? "H"
                                                        : "";
    // Method P prefers the rate, so amount 20 with rate 1.5 stores 1.5. The other methods prefer
    // the amount. Either falls back on the other column when its own is zero: amount 0 with rate 5
    // stores 5 under F.
    const double amount = record.Number(23, 32), rate = record.Number(34, 39);
    const bool isRate = deduction.Method() == u"P";
    deduction.Amount = isRate ? (rate != 0 ? rate : amount) : (amount != 0 ? amount : rate);
    deduction.CreditAccount = record.Whole(41, 45);
    deduction.DebitAccount = record.Whole(47, 51);
    deduction.Name = record.Text(53, 112);
    deduction.JobParse = Range(record, 114);
    deduction.PostJob = record.Text(128, 133);
    deduction.CatParse = Range(record, 135);
    deduction.PostCat = record.Text(149, 154);
    deduction.PostClass = record.Text(158);
    deduction.StartGross = record.Amount(170, 178);
    deduction.EndGross = record.Amount(180, 188);
    deduction.Cutoff = record.Amount(190, 198);
    if (const QString reset = record.Text(200); QStringLiteral("EMQAN").contains(reset))
        deduction.Reset = reset;
    deduction.W2Box = short(record.Whole(220, 223));
    deduction.IRSCode = record.Text(225, 226);
    deduction.Save();
    if (isSeldom) seldom << QStringLiteral("%1: %2").arg(deduction.NameOrCode(), frequency);
}

void WriteAssignments(const SourceRecord& record, const DeductionCodes& codes, QStringList& leftOut) {
    clsPRDeductionAssignment assignment;
    // A record has 100 slots of ten columns with one between them: slot 0 is at 6 to 15, slot 1 at
    // 17 to 26, slot 99 at 1095 to 1104.
    for (int slot = 0; slot < 100; ++slot) {
        const int from = 6 + 11 * slot;
        const QString old = record.Text(from, from + 9);
        if (old.isEmpty()) continue;
        const QString code = codes[old];
        // The lookup knows only codes of the deduction file, and Read makes sure that the
        // deduction is really stored, so no assignment is made to a missing one.
        if (code.isEmpty() || !clsPRDeduction().Read("=", code)) {
            leftOut << QStringLiteral("Employee %1: deduction %2 is not on file").arg(record.Text(1, 4), old);
            continue;
        }
        assignment.AddNew();
        assignment.Employee = record.Text(1, 4);
        // The slot number becomes the priority, which keeps the order of the file; empty slots
        // leave gaps.
        assignment.Priority = short(slot);
        assignment.Deduction = code;
        if (assignment.HasWholeKey()) assignment.Save();
    }
}

} // namespace

bool ConvertSablecrestPayroll(const SablecrestFiles& files, ConversionRun& run) {
    // Without these files there is nothing to convert, which does not count as a failure.
    if (!files.HasAll({QStringLiteral("PRDAT10"), QStringLiteral("PRDAT20"), QStringLiteral("PRDATH80"),
                       QStringLiteral("PRDATH81")}))
        return true;
    const auto read = [&](const char* name, int length, const char* item) {
        return files.Records(QLatin1String(name), length, Task, QLatin1String(item));
    };
    const QList<SourceRecord> crafts = read("PRDAT10", 46, "Crafts");
    const QList<SourceRecord> employees = read("PRDAT20", 1084, "Employees");
    const QList<SourceRecord> taxes =
        files.Has(QStringLiteral("PRDAT40")) ? read("PRDAT40", 428, "State taxes") : QList<SourceRecord>();
    const QList<SourceRecord> deductions = read("PRDATH80", 292, "Deduction codes");
    const QList<SourceRecord> assignments = read("PRDATH81", 1106, "Deduction Assignments");
    const DeductionCodes codes(deductions);

    bool anyEmployee = false;
    QStringList seldom;
    const bool done = run.Convert(Task, [&](QStringList& leftOut) {
        // Cleared within the action, so that another call of it would start afresh.
        anyEmployee = false;
        seldom.clear();
        QSet<QString> before; // they keep what they are assigned
        // Must be gathered before the employees are written; afterwards new ones could not be told
        // from those who were here already.
        for (const CodeAndName& employee : clsPREmployee().EmployeeList(true)) before.insert(employee.Code);
        ForEach(Task, QStringLiteral("Crafts"), crafts, WriteCraft);
        ForEach(Task, QStringLiteral("Employees"), employees,
                [&](const SourceRecord& record) { anyEmployee |= WriteEmployee(record, leftOut); });
        ForEach(Task, QStringLiteral("State taxes"), taxes, WriteStateTax);
        ForEach(Task, QStringLiteral("Deductions"), deductions, [&](const SourceRecord& record) {
            WriteDeduction(record, codes[record.Text(1, 10)], seldom);
        });
        ForEach(Task, QStringLiteral("Deduction Assignments"), assignments, [&](const SourceRecord& record) {
            const QString employee = EmployeeKey(record.Text(1, 4));
            if (before.contains(employee)) return;
            // Employees were written above, so one who cannot be read now is in neither the files
            // nor the books, and his whole record is noted once.
            if (clsPREmployee().Read("=", employee))
                WriteAssignments(record, codes, leftOut);
            else
                leftOut << QStringLiteral("Deductions of employee %1, who is not on file")
                               .arg(employee.trimmed());
        });
    });
    if (done && !seldom.isEmpty())
        run.Tell(QStringLiteral(
                     "Are these deductions, pays and contributions due every pay period?  Payroll takes "
                     "them each time now.  Their former frequency follows the name.\n\nTo take an "
                     "amount once a month, enter it as the cutoff too, with \"reset every month\" (menu "
                     "Payroll, \"Deductions, Pays, Contributions\")."),
                 seldom);
    if (done && anyEmployee)
        run.Remind(QStringLiteral(
            "Enter this year's payroll before the first one here, or unemployment tax and social security "
            "will be charged again.  See \"Starting in the middle of a year\" in the help, step \"Payroll\". "
            " Take only that step: the others would enter the books twice."));
    return done;
}
