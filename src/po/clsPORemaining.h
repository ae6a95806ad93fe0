#pragma once

#include "po/clsPOPendingLine.h"

// A row of "PO Remaining": what purchase orders have committed of a job category's budget. What is still open
// of it is ActualIssued less ActualInvoiced. Only the issue of an order adds rows.
class clsPORemaining : public Record {
public:
    explicit clsPORemaining(Database& database = CompanyDatabase())
        : Record(database, "PO Remaining", "clsPORemaining") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<Money> ActualIssued{this, "Actual Issued"};
    Field<Money> ActualInvoiced{this, "Actual Invoiced"};
    Field<Money> ActualVariance{this, "Actual Variance"};

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Job", "Category"});
        layout.Totals({"Actual Issued", "Actual Invoiced", "Actual Variance"});
    }
};

// The line binds that much of its category's budget from now on. The job is that under which it was issued; the
// caller saves the line.
void Commit(const QString& job, clsPOPendingLine& line, Money amount);

// Frees what a line has committed and no invoice has drawn: the rest of one that expects no more invoices,
// and the variance too of one that goes or moves.
enum class Release { Rest, WithVariance };
void ReleaseCommitment(const QString& job, clsPOPendingLine& line, Release extent = Release::Rest);
