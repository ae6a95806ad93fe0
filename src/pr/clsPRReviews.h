#pragma once

#include "pr/PRLibrary.h"

// A row of "PR Reviews": a review of an employee, with what it granted.
class clsPRReviews : public PREmployeeRow {
public:
    explicit clsPRReviews(Database& database = CompanyDatabase())
        : PREmployeeRow(database, "PR Reviews", "clsPRReviews") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<QDate> ActionDate{this, "Date"};
    Field<int> Counter{this, "Counter"}; // tells the employee's reviews apart
    Field<QString> Description{this, "Description"};
    Field<Money> Pay{this, "Pay"};
    Field<Money> Bonus{this, "Bonus"};
    Field<QString> Document{this, "Document", 255};

    bool Save(Bookmark at = 0) override {
        if (ActionDate().isValid()) return Record::Save(at);
        error = IncompleteKeys;
        return false;
    }

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Employee", "Date", "Counter"});
        layout.BelongsTo("PR Employees", {"Employee"});
    }
};
