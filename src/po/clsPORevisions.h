#pragma once

#include "shared/data/Record.h"

// A row of "PO Revisions": the totals of a purchase order at one of its revisions. Those of earlier revisions
// stay as they were, also when the order is deleted.
class clsPORevisions : public Record {
public:
    explicit clsPORevisions(Database& database = CompanyDatabase())
        : Record(database, "PO Revisions", "clsPORevisions") {}

    Field<QString> PoNumber{this, "PO Number", 10, Key<10>};
    Field<short> Revision{this, "Revision"};
    Field<QString> POType{this, "PO Type", 1};
    Field<QString> Postatus{this, "PO Status", 1};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Buyer{this, "Buyer", 15};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<Money> GrossAmount{this, "Gross Amount"};
    Field<double> TaxRate{this, "Tax Rate"}; // percent, as the other rates
    Field<Money> TaxAmount{this, "Tax Amount"};
    Field<double> FreightRate{this, "Freight Rate"};
    Field<Money> FreightAmount{this, "Freight Amount"};
    Field<double> DiscountRate{this, "Discount Rate"};
    Field<Money> DiscountAmount{this, "Discount Amount"}; // told beside the net, not taken off it
    Field<Money> NetAmount{this, "Net Amount"};
    Field<Money> NetInvoiced{this, "Net Invoiced"}; // what payables invoices have drawn on the order
    Field<Money> PreviousNet{this, "Previous Net"}; // of the revision before; 0 for the first
    Field<Money> VarianceAmount{this, "Variance Amount"};
    Field<QDate> LastUpdated{this, "Last Updated"};
    Field<QString> UserName{this, "User Name", 50};
    Field<QString> FutureUse{this, "Future Use", 50};
    Field<bool> FreightIsAmount{this, "Freight Is Amount"}; // it was typed so, and gives the rate

    // The lines add up to this: all other amounts follow by their rates, but for a freight that stays.
    void SetGross(Money gross) {
        GrossAmount = gross;
        TaxAmount = gross.Times(TaxRate() / 100);
        if (FreightIsAmount())
            FreightRate = gross.IsZero() ? 0 : FreightAmount().ToDouble() * 100 / gross.ToDouble();
        else
            FreightAmount = gross.Times(FreightRate() / 100);
        NetAmount = gross + TaxAmount() + FreightAmount();
        DiscountAmount = NetAmount().Times(DiscountRate() / 100);
    }

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"PO Number", "Revision"}); }
};
