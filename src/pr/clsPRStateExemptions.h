#pragma once

#include "pr/PRLibrary.h"

// A row of "PR Employee/State": what an employee has filed for the withholding of a state.
class clsPRStateExemptions : public PREmployeeRow {
public:
    explicit clsPRStateExemptions(Database& database = CompanyDatabase())
        : PREmployeeRow(database, "PR Employee/State", "clsPRStateExemptions") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<QString> State{this, "State", 2};
    Field<QString> Status{this, "Marital status", 3}; // one of the codes that the state's tax rows know
    Field<short> Exemptions{this, "Personal exemptions"};
    Field<short> AddedExemptions{this, "Additional exemptions"};
    Field<short> SpecialExemptions{this, "Special exemptions"};

    bool HasWholeKey() const override { return IsValidStateCode(State()); }

protected:
    bool SaveAt(Bookmark at) override { return HasWholeKey() ? Record::SaveAt(at) : FailIncomplete(); }
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Employee", "State"});
        layout.BelongsTo("PR Employees", {"Employee"});
    }
};
