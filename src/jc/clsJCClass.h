#pragma once

#include "shared/data/Record.h"

// A row of "JC Classes": the company's name for a cost class.
class clsJCClass : public Record {
public:
    explicit clsJCClass(Database& database = CompanyDatabase())
        : Record(database, "JC Classes", "clsJCClass") {}

    Field<short> Class{this, "Class"};
    Field<QString> Code{this, "Code", 1};
    Field<QString> Name{this, "Name", 50};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Class"}); }
};
