#pragma once

#include "shared/data/Record.h"

// A row of "PO Number Log": the summary of one purchase order, for lists that select among all of them.
class clsPONumberLog : public Record {
public:
    explicit clsPONumberLog(Database& database = CompanyDatabase())
        : Record(database, "PO Number Log", "clsPONumberLog") {}

    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<QString> POType{this, "Type", 1};
    Field<QString> Status{this, "Status", 1};
    Field<short> Revision{this, "Revision"};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Buyer{this, "Buyer", 15};
    Field<Money> NetAmount{this, "Net Amount"};
    Field<QDate> DateEntered{this, "Date Entered"};
    Field<QString> WhoEntered{this, "Who Entered", 50};
    Field<Money> OriginalNet{this, "Original Net"};
    Field<bool> IsPrinted{this, "Is Printed"};
    Field<QString> IsProcessed{this, "Is Processed", 1};
    Field<QDate> DateIssued{this, "Date Issued"};
    Field<QString> WhoIssued{this, "Who Issued", 50};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Number"}); }
};
