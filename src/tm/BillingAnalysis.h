#pragma once

#include "tm/clsTMInvoice.h"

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

// What reports tell an invoice's margin from.
class clsTMMargin : public Record {
public:
    explicit clsTMMargin(Database& database) : Record(database, "TM Margins", "clsTMMargin") {}

    Field<QString> Customer{this, "Customer", 6, Key<6>};
    Field<QString> Invoice{this, "Invoice", 8, Key<8>};
    Field<Money> Cost{this, "Cost"}; // of what it bills, as it stood then
    Field<Money> SalesTax{this, "Sales Tax"};

    void Add(const clsTMInvoice& invoice);

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Customer", "Invoice"}); }
};
