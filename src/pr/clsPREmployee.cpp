/*
 * Reads, saves and deletes an employee as a unit with what belongs to him, and answers questions
 * about his name, checks and unpaid cards by query. The state exemptions, reviews and disciplines
 * are held in memory beside the row: Loaded drops them, Store writes them in one transaction with
 * it. A delete takes the deductions and the cards without a check along in the same way. The
 * exemption getters share one search for the entry of the working state.
 */
#include "pr/clsPREmployee.h"

#include "pr/clsPRDeduction.h"
#include "pr/clsPRTimeCardHeader.h"

void clsPREmployee::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Employee"});
    layout.Index("ByName", {"Last name", "First name"});
}

const QStringList& clsPREmployee::EthnicGroups() {
    // EthnicGroup holds a place in this list, so the order is part of the stored data: a new group
    // goes at the end, and none may be moved or removed.
    static const QStringList groups{QStringLiteral("Caucasian"),       QStringLiteral("African-American"),
                                    QStringLiteral("Asian-American"),  QStringLiteral("Hispanic"),
                                    QStringLiteral("Native-American"), QStringLiteral("Other")};
    return groups;
}

void clsPREmployee::Loaded() {
    // Without this the next use or save would still find the rows of the employee read before.
    StateExemptions.Forget();
    Reviews.Forget();
    Disciplines.Forget();
}

// A save that was undone may have numbered it already.
static bool IsNew(const PRDatedRow& row) {
    // A counter of 0 means that Number has not reached the row yet.
    return row.Counter() == 0 || (row.MindsOthers() && !row.RowRead());
}

// Numbers the new ones after those that the employee has on file by now.
template <class RecordClass> static void Number(OwnedRows<RecordClass>& rows, const QString& employee) {
    if (!rows.InUse()) return;
    RecordClass stored;
    int last = int(stored.DataFile()
                       .QueryValue(QStringLiteral(R"(SELECT max(Counter) FROM "%1" WHERE Employee = ?)")
                                       .arg(QLatin1String(stored.Table())),
                                   {employee})
                       .ToInt());
    // Numbers held in memory count as well, so that one is not given twice when its row is no
    // longer on file. Those of new rows are passed over, since they are given again below.
    for (const RecordClass& row : rows.InMemory())
        if (!IsNew(row)) last = std::max(last, row.Counter());
    // Needs a pass of its own, because the highest number must be final first. With 4 as the
    // highest, two new rows get 5 and 6 in the order of the list.
    for (RecordClass& row : rows.InMemory())
        if (IsNew(row)) row.Counter = ++last;
}

void clsPREmployee::Store(Bookmark at) {
    // The highest numbers are looked up in the transaction that also writes the rows; a failure on
    // the way leaves before Commit.
    Transaction transaction(DataFile());
    if (IsBlank(LastName())) LastName = "unknown";
    Number(Reviews, Employee());
    Number(Disciplines, Employee());
    Write(at);
    // Only sets that were used are saved; the others hold no change.
    if (StateExemptions.InUse()) StateExemptions.Save();
    if (Reviews.InUse()) Reviews.Save();
    if (Disciplines.InUse()) Disciplines.Save();
    transaction.Commit();
}

bool clsPREmployee::DeleteKeys(const Values& given) {
    // The code comes from the keys given and not from the Employee field, as the record may stand
    // on another row.
    const QString employee = Employee.Convert(AllKeys(given)[0]).ToText();
    try {
        Transaction transaction(DataFile());
        // Leaves before Commit, and before any deduction or card is touched.
        if (!Record::DeleteKeys(given)) return false;
        clsPRDeductionAssignment(DataFile()).DeleteAll(employee);
        DeleteUnpaidCards(employee);
        transaction.Commit();
    } catch (const DatabaseError& problem) {
        return Fail(problem, DeleteTitle());
    }
    return true;
}

// The result points into the rows in memory, so use it before they change or another employee is
// read. It is null when nothing is filed for the working state.
const clsPRStateExemptions* clsPREmployee::WorkingStateEntry() {
    for (const clsPRStateExemptions& entry : StateExemptions())
        if (entry.State() == WorkingState()) return &entry;
    return nullptr;
}

QString clsPREmployee::MaritalStatus() {
    const clsPRStateExemptions* entry = WorkingStateEntry();
    return entry ? entry->Status() : QString();
}

int clsPREmployee::PersonalExemptions() {
    const clsPRStateExemptions* entry = WorkingStateEntry();
    return entry ? entry->Exemptions() : 0;
}

int clsPREmployee::AdditionalExemptions() {
    const clsPRStateExemptions* entry = WorkingStateEntry();
    return entry ? entry->AddedExemptions() : 0;
}

int clsPREmployee::SpecialExemptions() {
    const clsPRStateExemptions* entry = WorkingStateEntry();
    return entry ? entry->SpecialExemptions() : 0;
}

static QString JoinName(const QString& first, const QString& last, bool lastNameFirst) {
    // "Ann" and "Lee" give "Ann Lee" or "Lee, Ann"; a first name of blanks gives just "Lee",
    // without a comma.
    if (first.trimmed().isEmpty()) return last;
    return lastNameFirst ? last + QStringLiteral(", ") + first : first + u' ' + last;
}

QString clsPREmployee::FullName(bool lastNameFirst) const {
    return JoinName(FirstName(), LastName(), lastNameFirst);
}

// Who was hired again has a later employment date, and may have kept the other one.
bool clsPREmployee::HasLeft(const QDate& before) const {
    const QDate left = TerminationDate();
    // Who left in June and was hired again in August has the later employment date and has not
    // left. On the day "before" itself he has not left yet either. A missing employment date sorts
    // before any valid one and so does not prevent a yes.
    return left.isValid() && left < before && EmploymentDate() <= left;
}

CodeList clsPREmployee::EmployeeList(bool includeInactive) {
    CodeList list;
    if (!Init()) return list;
    for (const Values& row : DataFile().Query(
             QStringLiteral(R"(SELECT Employee, "First name", "Last name" FROM %1 WHERE ? OR Type <> 'I' )"
                            R"(ORDER BY Employee)")
                 .arg(TableName()),
             {includeInactive}))
        list.append({row[0].ToText(), JoinName(row[1].ToText(), row[2].ToText(), true)});
    return list;
}

clsPREmployee::IssuedCheck clsPREmployee::LastCheck() {
    // The latest is the one with the highest process, whatever its check number or date.
    const Rows latest = DataFile().Query(
        QStringLiteral(R"(SELECT "Check", "Check date" FROM %1 WHERE Employee = ? AND "Check" > 0 )"
                       R"(ORDER BY Process DESC LIMIT 1)")
            .arg(TableName("PR Time card header")),
        {Employee()});
    if (latest.IsEmpty()) return {};
    return {int(latest[0][0].ToInt()), latest[0][1].ToDate()};
}

bool clsPREmployee::HasCheckToConfirm() {
    // A run keeps a starting check of 0 until its checks are confirmed, so a card with a check in
    // such a run is the sign. The join passes over cards whose process has no run.
    return !DataFile()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM %1 c )"
                                           R"(JOIN %2 h ON h.Process = c.Process WHERE c.Employee = ? )"
                                           R"(AND c."Check" <> 0 AND h."Starting check" = 0 LIMIT 1)")
                                .arg(TableName("PR Time card header"), TableName("PR History")),
                            {Employee()})
                .IsNull();
}

QStringList clsPREmployee::UnpaidWork() {
    QStringList work;
    clsPRTimeCardHeader cards(DataFile());
    for (clsPRTimeCardHeader& card : Each(cards, "PrimaryKey", Employee())) {
        if (card.Check() != 0) continue;
        // Any other process means that the card was calculated. It is then told by its net pay,
        // and left out when its total pay is zero.
        if (card.Process() != clsPRTimeCardHeader::Waiting) {
            if (card.TotalPay())
                work << QStringLiteral("a calculated check of %1").arg(card.NetPay().ToText());
            continue;
        }
        // A waiting card is judged by whether it has lines, not by its hours.
        if (!card.Detail().empty())
            work << QStringLiteral("%1 hours on the time card")
                        .arg(QString::number(card.TypedHours(), 'f', 2));
    }
    return work;
}

// Takes the code as an argument because DeleteKeys works from keys, without the employee being
// read. Waiting and calculated cards both go.
void clsPREmployee::DeleteUnpaidCards(const QString& employee) {
    clsPRTimeCardHeader cards(DataFile());
    for (clsPRTimeCardHeader& card : Each(cards, "PrimaryKey", employee))
        if (card.Check() == 0) card.Delete();
}

bool clsPREmployee::IsValidSSN(const QString& number) {
    const QString formatted = FormatSSN(number);
    if (formatted == u"111-11-1111" || formatted == u"333-33-3333" || formatted == u"123-45-6789")
        return false;
    // toInt gives 0 when the first three characters are not a number, so the test against 0
    // refuses these too.
    const int area = formatted.left(3).toInt();
    return area != 0 && area != 666 && !(area >= 729 && area <= 749) && area < 764;
}

bool clsPREmployee::DuplicateSSN(const QString& number, const QString& employee, QString& name) {
    // The number is formatted as the SSN field formats it, else the same digits typed differently
    // would not match. Leaving out his own code lets an employee keep his number. The name is set
    // only when the result is true.
    const Rows others =
        DataFile().Query(QStringLiteral(R"(SELECT "First name", "Last name" )"
                                        R"(FROM %1 WHERE "Social Security Number" = ? AND Employee <> ?)")
                             .arg(TableName()),
                         {FormatSSN(number), EmployeeKey(employee)});
    if (others.IsEmpty()) return false;
    name = JoinName(others[0][0].ToText(), others[0][1].ToText(), false);
    return true;
}
