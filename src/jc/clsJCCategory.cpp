#include "jc/clsJCCategory.h"

#include "jc/clsJCJob.h"

void clsJCCategory::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Job", "Category"});
    layout.BelongsTo("JC Jobs", {"Job"});
    layout.Totals({"Actual", "Payments"});
}

bool clsJCCategory::ReadKeys(const char* operation, const Values& keys) {
    const bool exact = *operation == 0 || qstrcmp(operation, "=") == 0;
    if (exact && keys.size() == 1) return false; // a job alone names no category
    const bool jobGiven = !keys.isEmpty() && !IsBlank(keys[0]);
    return Seek(0, operation, keys, jobGiven ? Values{keys[0]} : Values());
}

bool clsJCCategory::SaveAt(Bookmark at) {
    if (!HasWholeKey()) return FailIncomplete();
    if (IsBlank(Name())) Name = "unknown category";
    if (Account() == 0 || IsBlank(Project())) {
        clsJCJob job(DataFile());
        job.Schema(Schema());
        if (job.Read("=", Job())) {
            if (Account() == 0 && job.Account() != 0) Account = job.Account();
            if (IsBlank(Project()) && !IsBlank(job.Project())) Project = job.Project();
        }
    }
    return Record::SaveAt(at);
}

void clsJCCategory::Store(Bookmark at) {
    Transaction transaction(DataFile());
    clsJCJob job(DataFile());
    job.Schema(Schema());
    if (!job.Read("=", Job())) {
        job.AddNew();
        job.Job = Job();
        job.Name = "unknown Job";
        job.Save();
    }
    Write(at);
    transaction.Commit();
}
