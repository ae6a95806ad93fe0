#pragma once

#include "shared/data/Record.h"

// A row of "AR InvoiceLines": a line that describes an invoice copy. Their totals are for the reader; the
// invoice has its own amount.
class clsARLine : public Record {
public:
    explicit clsARLine(Database& database = CompanyDatabase())
        : Record(database, "AR InvoiceLines", "clsARLine") {}

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Invoice{this, "InvoiceNumber", 10, Key<10>};
    Field<quint8> Processed{this, "Processed"};
    AutoNumber Line{this, "Line"};
    Field<QString> Description{this, "Description", 50};
    Field<double> Quantity{this, "Quantity"};
    Field<QString> Unit{this, "Unit", 6};
    Field<Money> Per{this, "Per"};
    Field<Money> Total{this, "Total"};

protected:
    bool SaveAt(Bookmark at) override; // computes a total that is not given
    void Describe(TableLayout& layout) const override;
};
