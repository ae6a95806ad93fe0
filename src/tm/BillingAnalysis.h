#pragma once

#include "shared/data/Record.h"

// What is billed and what is not of a job's costs, for each of CostClassLetters: within the dates, within
// their years, and in all.
class clsTMAnalysis : public Record {
public:
    explicit clsTMAnalysis(Database& database) : Record(database, "TM Analysis", "clsTMAnalysis") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Class{this, "Class", 1};
    Field<short> Order{this, "Order"}; // of the class
    Field<Money> BilledInPeriod{this, "BilledInPeriod"};
    Field<Money> BilledInYears{this, "BilledInYears"};
    Field<Money> Billed{this, "Billed"};
    Field<Money> UnbilledInPeriod{this, "UnbilledInPeriod"};
    Field<Money> UnbilledInYears{this, "UnbilledInYears"};
    Field<Money> Unbilled{this, "Unbilled"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job", "Order"}); }
};

// Rows for the jobs of a range list that have costs; false when there are none.
bool AnalyseBilling(clsTMAnalysis& analysis, const QString& jobs, const QDate& begin, const QDate& end);
