#pragma once

#include "shared/data/Record.h"

// A row of "PO Remarks": a code that purchase orders or their lines carry, with its text.
class clsPORemarks : public Record {
public:
    explicit clsPORemarks(Database& database = CompanyDatabase())
        : Record(database, "PO Remarks", "clsPORemarks") {}

    enum Types { PermanentRemark, VarianceReason, VarianceResolution };

    Field<short> RemType{this, "Type"};
    Field<QString> Code{this, "Code", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};

    CodeList List(int type) { return ListCodes(Code, Name, false, &RemType, type); }

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Type", "Code"}); }
};
