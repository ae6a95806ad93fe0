#pragma once

#include "shared/data/Record.h"

// A chart of accounts may be divided into divisions and these into departments; accounts carry both numbers,
// 0 for none.
class clsGLDepartment : public Record {
public:
    explicit clsGLDepartment(Database& database = CompanyDatabase())
        : Record(database, "GL Departments", "clsGLDepartments") {}

    Field<short> Division{this, "Division"};
    Field<short> Department{this, "Department"};
    Field<QString> Name{this, "Name", 50};

    bool HasAccounts() const;

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Division", "Department"}); }
};

struct GLDepartmentItem {
    int Department = 0;
    QString Name;
};

class clsGLDivision : public Record {
public:
    explicit clsGLDivision(Database& database = CompanyDatabase())
        : Record(database, "GL Divisions", "clsGLDivisions") {}

    Field<short> Division{this, "Division"};
    Field<QString> Name{this, "Name", 50};

    QList<GLDepartmentItem> Departments() const; // department 0, "[all]", among them
    bool HasAccounts() const;                    // in any department

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Division"}); }
};
