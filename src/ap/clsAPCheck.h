#pragma once

#include "shared/data/Record.h"

// A row of "AP Checks". A voided check keeps its number, without vendor and amount. One that a pending
// invoice names has amount 0 until that is processed.
class clsAPCheck : public Record {
public:
    explicit clsAPCheck(Database& database = CompanyDatabase())
        : Record(database, "AP Checks", "clsAPCheck") {}

    Field<int> Check{this, "Check"};
    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode};
    Field<QDate> CheckDate{this, "Date"};
    Field<Money> Amount{this, "Amount"}; // the sum of its processed payments
    Field<bool> Printed{this, "Printed"};
    Field<bool> Cleared{this, "Cleared"}; // the bank, as its reconciliation found
    Field<QString> Note{this, "Note", 50};

    QList<int> ListUnprinted();

protected:
    void Describe(TableLayout& layout) const override;
};
