#pragma once

#include "jc/JCLibrary.h"

class clsPOPending;

// A row of "PO Remaining": what purchase orders have committed of a job category's budget. What is still open
// of it is ActualIssued less ActualInvoiced. Each total is the sum over the orders on file.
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

// What an order takes of the budgets of its job: to be released before the stored order is changed or
// removed, and committed once it is stored again.
void Release(clsPOPending& order);
void Commit(clsPOPending& order);
// The whole table anew, by the orders on file
void CommitAll(Database& database, const QByteArray& schema = "main");

// By category: what the issue of an order would add to that
QMap<QString, Money> AddedByIssue(clsPOPending& order);

// What is left of the budgets beside costs, open orders, and what is held back from subcontractors.
class RemainingBudgets {
public:
    static Money Ordered(const QString& job, const QString& category); // and not invoiced yet
    Money Available(const QString& job, const QString& category) const;

    const RetainageToCome Retainage;
};
