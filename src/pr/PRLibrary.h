#pragma once

#include "shared/data/Record.h"

// What the payroll records, windows and processes share.

inline QString EmployeeKey(const QString& code) {
    return FormatKey(code, 6);
}
inline QString CraftKey(const QString& code) {
    return FormatKey(code, 4);
}
inline QString DeductionKey(const QString& code) {
    return FormatKey(code, 6);
}
bool CraftInParse(const QString& list, const QString& craft); // an empty list takes all

QString FormatSSN(const QString& number); // "123-45-6789", "" without any digit
bool IsValidStateCode(const QString& code, bool allowEmpty = false);

CodeList StateList(); // to choose from

bool AnyEmployeeOnFile();
bool AnyDeductionOnFile();

// The abbreviation of a state; what is none leaves the field as it was.
class StateField : public Field<QString> {
public:
    StateField(Record* record, const char* name) : Field(record, name, 2) {}
    StateField& operator=(const QString& state) {
        if (IsValidStateCode(state)) Field::operator=(state);
        return *this;
    }
    StateField& operator=(const StateField& other) { return *this = other(); }
    void SetText(const QString& typed) override { *this = typed; }
};

// A row that belongs to an employee: reading stops at the next employee.
class PREmployeeRow : public Record {
public:
    using Record::Record;

protected:
    bool ReadKeys(const char* operation, const Values& keys) override {
        return Seek(0, operation, keys, {keys.isEmpty() ? OwnKeys()[0] : keys[0]});
    }
};

// One of the dated entries that are kept of an employee.
class PRDatedRow : public PREmployeeRow {
public:
    using PREmployeeRow::PREmployeeRow;

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<QDate> ActionDate{this, "Date"};
    Field<int> Counter{this, "Counter"}; // tells the employee's entries apart

    bool HasWholeKey() const override { return ActionDate().isValid(); }

protected:
    bool SaveAt(Bookmark at) override { return HasWholeKey() ? Record::SaveAt(at) : FailIncomplete(); }
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Employee", "Date", "Counter"});
        layout.BelongsTo("PR Employees", {"Employee"});
    }
};
