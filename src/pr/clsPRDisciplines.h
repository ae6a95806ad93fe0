#pragma once

#include "pr/PRLibrary.h"

// A row of "PR Disciplines": a disciplinary or safety warning given to an employee.
class clsPRDisciplines : public PREmployeeRow {
public:
    explicit clsPRDisciplines(Database& database = CompanyDatabase())
        : PREmployeeRow(database, "PR Disciplines", "clsPRDisciplines") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<QDate> ActionDate{this, "Date"};
    Field<int> Counter{this, "Counter"}; // tells the employee's warnings apart
    Field<QString> ActionType{this, "Type", 50};
    Field<QString> Description{this, "Description"};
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
