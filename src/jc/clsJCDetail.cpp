#include "jc/clsJCDetail.h"

#include "jc/clsJCCategory.h"
#include "jc/clsJCPayment.h"

void clsJCDetail::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Job", "Category", "Class", "Vendor", "Invoice"});
    layout.BelongsTo("JC Categories", {"Job", "Category"});
}

bool clsJCDetail::ReadKeys(const char* operation, const Values& given) {
    if (!InKeyOrder()) return Record::ReadKeys(operation, given);
    Values keys = AllKeys(given);
    const bool exact = *operation == 0 || qstrcmp(operation, "=") == 0;
    const bool isSeek = qstrlen(operation) <= 2;
    if ((isSeek && (IsBlank(keys[0]) || IsBlank(keys[1]))) ||
        (exact && std::any_of(keys.begin(), keys.end(), IsBlank))) {
        error = IncompleteKeys;
        return false;
    }
    Values group;
    for (int i = 0; i < 2; ++i) group.append(IsBlank(keys[i]) ? Value() : keys[i]);
    if (qstrcmp(operation, "MoveLast") == 0) {
        keys.resize(3);
        while (!keys.isEmpty() && IsBlank(keys.last())) keys.removeLast();
    }
    return Seek(0, operation, keys, group);
}

bool clsJCDetail::HasWholeKey() const {
    const Values keys = AllKeys({});
    return std::none_of(keys.begin(), keys.end(), IsBlank);
}

bool clsJCDetail::SaveAt(Bookmark at) {
    return HasWholeKey() ? Record::SaveAt(at) : FailIncomplete();
}

bool clsJCDetail::Post(int paidByCheck) {
    const Money amount = Amount(), fromJournal = FromJournal();
    const double hours = Hours();
    if (amount.IsZero()) return true;
    if (!HasWholeKey()) return false;
    if (Read()) {
        Amount = Amount() + amount;
        FromJournal = FromJournal() + fromJournal;
        Hours = Hours() + hours;
    }
    ToPrint = true;
    if (Amount().IsZero() && FromJournal().IsZero() && Typed().IsZero()) return Delete();
    if (!Save()) return false;
    if (!paidByCheck) return true;
    clsJCPayment payment(DataFile());
    payment.Schema(Schema());
    payment.AddNew();
    payment.SetDetail(*this);
    payment.Check = paidByCheck;
    payment.Read();
    payment.Amount = payment.Amount() + amount;
    payment.ReadOnly = true;
    return payment.Amount().IsZero() ? payment.Delete() : payment.Save();
}

clsJCDetail::Cost clsJCDetail::Stored(Bookmark at) {
    const Rows found = DataFile().Query(
        QStringLiteral("SELECT Job, Category, Amount FROM %1 WHERE rowid = ?").arg(TableName()), {at});
    return found.IsEmpty() ? Cost() : Cost{found[0][0], found[0][1], found[0][2].ToMoney()};
}

void clsJCDetail::AddToActual(const Cost& of, Money change) {
    if (change.IsZero()) return;
    DataFile().Execute(QStringLiteral("UPDATE %1 SET Actual = Actual + ? WHERE Job = ? AND Category = ?")
                           .arg(TableName("JC Categories")),
                       {change, of.Job, of.Category});
}

void clsJCDetail::Store(Bookmark at) {
    Transaction transaction(DataFile());
    const Bookmark target = Target(at);
    const Cost before = Stored(target);
    try {
        Write(target);
    } catch (const DatabaseError& problem) {
        if (!problem.IsMissingParent()) throw;
        clsJCCategory category(DataFile());
        category.Schema(Schema());
        category.AddNew();
        category.Job = Job();
        category.Category = Category();
        category.Save();
        Write(target);
    }
    const Cost after = Stored(BookMark());
    if (after.Job == before.Job && after.Category == before.Category) {
        AddToActual(after, after.Amount - before.Amount);
    } else {
        AddToActual(before, -before.Amount);
        AddToActual(after, after.Amount);
    }
    transaction.Commit();
}

bool clsJCDetail::DeleteKeys(const Values& given) {
    const Values keys = AllKeys(given);
    if (std::any_of(keys.begin(), keys.end(), IsBlank)) return false;
    try {
        Transaction transaction(DataFile());
        clsJCDetail row(DataFile());
        row.Schema(Schema());
        if (!row.ReadKeys("=", keys)) return true;
        Record::DeleteKeys(keys);
        AddToActual({row.Job(), row.Category(), {}}, -row.Amount());
        transaction.Commit();
        return true;
    } catch (const DatabaseError& problem) {
        return Fail(problem, DeleteTitle());
    }
}

int clsJCDetail::RecordCount(const QString& job, const QString& category) {
    return CountRows(QStringLiteral("Job = ? AND Category = ?"), {FormatKey(job, 6), FormatKey(category, 6)});
}

Money clsJCDetail::TotalPayments() {
    return DataFile()
        .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM %1 WHERE Job = ? AND Category = ? )"
                                   R"(AND Class = ? AND Vendor = ? AND Invoice = ? AND "Check number" <> 0)")
                        .arg(TableName("JC Payments")),
                    AllKeys({}))
        .ToMoney();
}

int clsJCDetail::PostingsToPrint() {
    return CountRows(QStringLiteral("Print = 1"));
}

void clsJCDetail::ClearPrintFlag() {
    DataFile().Execute(QStringLiteral("UPDATE %1 SET Print = 0 WHERE Print = 1").arg(TableName()));
}
