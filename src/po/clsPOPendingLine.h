#pragma once

#include "po/clsPORevisions.h"
#include "shared/values/Spread.h"

// A row of "PO Pending Line": an item of a purchase order. Lines follow the number of their order and go with
// it.
class clsPOPendingLine : public Record {
public:
    explicit clsPOPendingLine(Database& database = CompanyDatabase())
        : Record(database, "PO Pending Line", "clsPOPendingLine") {}

    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<int> LineNo{this, "Line No"};
    Field<QString> POType{this, "Type", 1};
    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> ItemCode{this, "Item Code", 16, Key<16>};
    Field<QString> Category{this, "Category", 6, Key<6>}; // of the order's job
    Field<QString> Class{this, "Class", 1};
    Field<QString> Name{this, "Name", 50};
    Field<double> QuantityOrdered{this, "Quantity Ordered"};
    Field<double> QuantityInvoiced{this, "Quantity Invoiced"};
    Field<QString> OrderingUnit{this, "Ordering Unit", 6};
    Field<Money> UnitCost{this, "Unit Cost"}; // that of the last invoice once there is one
    Field<QString> PricingUnit{this, "Pricing Unit", 6};
    Field<Money> ExtendedCost{this, "Extended Cost"}; // ordered quantity x unit cost
    Field<Money> SalesTax{this, "Sales Tax"};
    Field<Money> Freight{this, "Freight"};
    Field<Money> OriginalNet{this, "Original Net"};    // net amount at the last issue
    Field<Money> AdjustedNet{this, "Adjusted Net"};    // change of the net amount since then
    Field<Money> NetAmount{this, "Net Amount"};        // extended cost, tax and freight
    Field<QString> IsInvoiced{this, "Is Invoiced", 1}; // "1" once an invoice has drawn on it, else "0"
    Field<Money> NetInvoiced{this, "Net Invoiced"};
    Field<QString> Activity{this, "Activity", 6};         // of the schedule, for scheduled payments
    Field<Money> VarianceAmount{this, "Variance Amount"}; // the part that is a variance
    Field<QString> Reason{this, "Reason", 6};
    Field<QString> Resolution{this, "Resolution", 6};
    Field<QString> FutureUse{this, "Future Use", 50};

    // A subcontract is ordered in percent: the price of one is rounded, that of the whole is not.
    Money CostOf(double quantity, Money unitCost) const {
        const double ordered = QuantityOrdered();
        if (OrderingUnit() == u"PCT" && ordered != 0 && unitCost == ExtendedCost().Times(1 / ordered))
            return ExtendedCost().Times(quantity / ordered);
        return unitCost.Rounded().Times(quantity);
    }
    // The price at which it was ordered, in place of that of an invoice
    void TakeOrderedCost() {
        const double ordered = QuantityOrdered();
        if (ordered == 0 || CostOf(ordered, UnitCost()) == ExtendedCost()) return;
        UnitCost = ExtendedCost().Times(1 / ordered);
    }
    // Takes its part of the order's tax and freight, so that the lines add up to the order.
    void TakeShares(Spread& tax, Spread& freight) {
        SalesTax = tax.Next(ExtendedCost());
        Freight = freight.Next(ExtendedCost());
        NetAmount = ExtendedCost() + SalesTax() + Freight();
        AdjustedNet = NetAmount() - OriginalNet();
    }
    // What is still to be invoiced
    double OpenQuantity() const { return QuantityOrdered() - QuantityInvoiced(); }
    // Whether something is. The quantity decides, whatever was paid for it; without one the amount does.
    bool IsOpen() const {
        if (!HasQuantity()) return bool(Rest(NetAmount()));
        return FNR(QuantityOrdered() < 0 ? -OpenQuantity() : OpenQuantity(), 4) > 0;
    }
    bool IsBilled() const { return FNR(QuantityInvoiced(), 4) != 0 || NetInvoiced(); }
    // What that will cost, at the ordered price
    Money OpenNet() const {
        if (!IsOpen()) return {};
        return HasQuantity() ? NetAmount().Times(OpenQuantity() / QuantityOrdered()) : Rest(NetAmount());
    }
    // The part of it that the last issue has committed. Goods that went back then and are bought now, or the
    // other way, have nothing committed.
    Money Committed() const {
        if (AdjustedNet().IsZero()) return OpenNet();
        return IsOpen() && (OriginalNet() < Money()) == (NetAmount() < Money()) ? Rest(OriginalNet())
                                                                                : Money();
    }
    Money Gross() const { return CostOf(OpenQuantity(), UnitCost()); }
    Money TaxAmount(const clsPORevisions& revision) const { return Gross().Times(revision.TaxRate() / 100); }
    Money FreightAmount(const clsPORevisions& revision) const {
        return Gross().Times(revision.FreightRate() / 100);
    }

protected:
    bool HasQuantity() const { return FNR(QuantityOrdered(), 4) != 0; }
    // What the invoices have left of an amount; never less than nothing, for goods that go back never more
    Money Rest(Money amount) const {
        const Money rest = amount - NetInvoiced();
        return amount && (rest < Money()) == (amount < Money()) ? rest : Money();
    }
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Number", "Line No"});
        layout.Index("ByActivity", {"Activity", "Number", "Line No"});
        layout.BelongsTo("PO Pending", {"Number"});
    }
};
