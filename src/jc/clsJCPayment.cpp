#include "jc/clsJCPayment.h"

#include "jc/clsJCDetail.h"

void clsJCPayment::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Job", "Category", "Class", "Vendor", "Invoice", "Check number"});
    layout.Index("By check", {"Check number"});
    layout.BelongsTo("JC Detail", {"Job", "Category", "Class", "Vendor", "Invoice"});
}

bool clsJCPayment::ReadKeys(const char* operation, const Values& given) {
    if (!InKeyOrder()) return Record::ReadKeys(operation, given);
    Values keys = AllKeys(given);
    const Values detail = keys.first(5);
    if (IsBlank(keys[0]) || IsBlank(keys[1])) return false;
    const bool exact = *operation == 0 || qstrcmp(operation, "=") == 0;
    const bool checkGiven = given.size() > 5 || !Check.IsNull();
    if (exact && (!checkGiven || std::any_of(detail.begin(), detail.end(), IsBlank))) return false;
    if (qstrcmp(operation, "MoveLast") == 0) keys = given.size() > 5 ? keys : detail;
    return Seek(0, operation, keys, detail);
}

void clsJCPayment::SetDetail(const clsJCDetail& detail) {
    Job = detail.Job;
    Category = detail.Category;
    Class = detail.Class;
    Vendor = detail.Vendor;
    Invoice = detail.Invoice;
}

bool clsJCPayment::HasWholeKey() const {
    const Values detail = AllKeys({}).first(5);
    return std::none_of(detail.begin(), detail.end(), IsBlank);
}

bool clsJCPayment::SaveAt(Bookmark at) {
    return HasWholeKey() ? Record::SaveAt(at) : FailIncomplete();
}

void clsJCPayment::Store(Bookmark at) {
    Transaction transaction(DataFile());
    try {
        Write(at);
    } catch (const DatabaseError& problem) {
        if (!problem.IsMissingParent()) throw;
        clsJCDetail detail(DataFile());
        detail.Schema(Schema());
        detail.AddNew();
        detail.Job = Job();
        detail.Category = Category();
        detail.Class = Class();
        detail.Vendor = Vendor();
        detail.Invoice = Invoice();
        detail.Name = "unknown";
        detail.Amount = Amount();
        detail.Save();
        Write(at);
    }
    transaction.Commit();
}

Money clsJCPayment::TotalPayments() {
    return DataFile()
        .QueryValue(QStringLiteral("SELECT sum(Amount) FROM %1 WHERE Job = ? AND Category = ? AND Class = ? "
                                   "AND Vendor = ? AND Invoice = ?")
                        .arg(TableName()),
                    AllKeys({}).first(5))
        .ToMoney();
}

int clsJCPayment::PostingsToPrint() {
    return CountRows(QStringLiteral("Print = 1"));
}

void clsJCPayment::ClearPrintFlag() {
    DataFile().Execute(QStringLiteral("UPDATE %1 SET Print = 0 WHERE Print = 1").arg(TableName()));
}
