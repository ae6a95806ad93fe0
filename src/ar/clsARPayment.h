#pragma once

#include "shared/data/Record.h"

// A row of "AR Payments": what a receipt pays of an invoice copy.
class clsARPayment : public Record {
public:
    explicit clsARPayment(Database& database = CompanyDatabase())
        : Record(database, "AR Payments", "clsARPayment") {}

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Invoice{this, "InvoiceNumber", 10, Key<10>};
    Field<quint8> Processed{this, "Processed"};
    Field<int> Receipt{this, "ReceiptID"};
    Field<Money> Amount{this, "Amount"};

protected:
    void Describe(TableLayout& layout) const override;
};
