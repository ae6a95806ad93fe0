#pragma once

#include "shared/data/Record.h"

// A row of "JC Categories": a cost category of a job, with its budget and its actual cost.
//
// Actual is the sum of the category's cost details; clsJCDetail keeps it so. A save gives the category a name
// and its job's account and project when it has none, and creates the job when that is missing.
class clsJCCategory : public Record {
public:
    explicit clsJCCategory(Database& database = CompanyDatabase())
        : Record(database, "JC Categories", "clsJCCategory") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Project{this, "Project number", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    Field<Money> Budget{this, "Budget"};
    Field<Money> Actual{this, "Actual"};
    Field<Money> Payments{this, "Payments"};
    Field<int> Account{this, "Account"};
    Field<QDate> StartDate{this, "Start date"};
    Field<QDate> FinishDate{this, "Finish date"};
    Field<double> PercentComplete{this, "Percent complete", Limits{-999.99, 999.99, 2}}; // 1 is complete
    Field<QString> Vendor{this, "Vendor", 6};

    // With a job given, a row of another job counts as not found: ">" steps through one job's categories.
    // The moves go on through all jobs.

    bool HasWholeKey() const override { return !IsBlank(Job()) && !IsBlank(Category()); }
    CodeList List(const QString& job) { return ListCodes(Category, Name, false, &Job, job); }
    using Record::RecordCount;
    // Where none is planned, no order can be over budget.
    bool HasBudgets(const QString& job) {
        return CountRows(QStringLiteral("Job = ? AND Budget <> 0"), {FormatKey(job, 6)}) > 0;
    }
    int RecordCount(const QString& job) { return CountRows(QStringLiteral("Job = ?"), {FormatKey(job, 6)}); }

    bool IsInAnyJob(const QString& category) {
        return CountRows(QStringLiteral("Category = ?"), {FormatKey(category, 6)}) > 0;
    }

protected:
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout& layout) const override;
    bool ReadKeys(const char* operation, const Values& keys) override;
    void Store(Bookmark at) override;
    QString SaveTitle() const override { return QStringLiteral("Save Category"); }
};
