#pragma once

#include "po/OrderBilling.h"
#include "po/OrderCharges.h"
#include "po/clsPORevisions.h"

// Quantities are stored with more decimals than are shown, as a part of 100,000.00 must come to its cents. One
// that is typed as it was shown means the stored one.
constexpr int QuantityDecimals = 9;
inline double MeantQuantity(double typed, double stored) {
    return FNR(typed - stored, 5) == 0 ? stored : typed;
}

// A row of "PO Pending Line": an item of a purchase order. Lines follow the number of their order and go with
// it.
//
// What is still open of a line is told by
// - its quantity, as a rule. What was ordered as 1, or in PCT, is one sum: parts of it add up to just that (IsOneSum);
// - its amount (GoesByAmount): of a lump sum, which has no quantity (IsLumpSum), and once its sum or unit was changed
//   after a part was billed (GoesBySum). The quantity follows then.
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
    Field<Money> UnitCost{this, "Unit Cost"}; // see Price and OrderedPrice
    Field<QString> PricingUnit{this, "Pricing Unit", 6};
    Field<Money> ExtendedCost{this, "Extended Cost"}; // of the ordered quantity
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
    // Its sum or its unit was changed after a part was billed, or it has ended as a lump sum: from then on the
    // amounts decide, and the quantity invoiced is the part of the sum that they make up.
    Field<bool> GoesBySum{this, "Goes By Sum"};
    Field<Money> SumInvoiced{this, "Sum Invoiced"}; // the goods, before tax, freight and adjustments
    Field<Money> FreightInvoiced{this, "Freight Invoiced"};
    // Ordered as 1 it was one sum, and still is with this quantity, which its last invoice has left. The copies of
    // the order have it too.
    Field<double> SumQuantity{this, "Sum Quantity"};

    // What it costs follows from ExtendedCost, the amount that was ordered: that may be a lump sum, whose price
    // for one is rounded. UnitCost is also where an invoice leaves its price, for the invoices that follow.

    // The price that belongs to the extended cost; order forms show it.
    Money OrderedPrice() const {
        return !HasQuantity() || UnitCost().Rounded().Times(QuantityOrdered()) == ExtendedCost()
                   ? UnitCost()
                   : LumpPrice();
    }
    // At which the next invoice bills. 0.00 is no price that an invoice has brought.
    Money Price() const {
        return IsBilled() && !GoesByAmount() && UnitCost().Rounded() ? UnitCost() : OrderedPrice();
    }
    // Parts of a lump sum add up to it when each is told what came before.
    Money CostOf(double quantity, Money price, double before = 0) const {
        price = price.Rounded();
        const bool isOfLumpSum = HasQuantity() && price == LumpPrice() &&
                                 (IsOneSum() || price.Times(QuantityOrdered()) != ExtendedCost());
        if (!isOfLumpSum) return price.Times(quantity);
        const auto upTo = [this](double part) { return ExtendedCost().Times(part / QuantityOrdered()); };
        return upTo(before + quantity) - upTo(before);
    }
    // Takes its part of the order's tax and freight, so that the lines add up to the order.
    void TakeShare(OrderCharges& charges) {
        const auto [tax, freight] = charges.Next(ExtendedCost());
        SalesTax = tax;
        Freight = freight;
        NetAmount = ExtendedCost() + SalesTax() + Freight();
        AdjustedNet = NetAmount() - OriginalNet();
    }
    bool IsOrdered() const { return HasQuantity() || NetAmount(); }
    OrderBilling Ordered() const { return {QuantityOrdered(), NetAmount(), ExtendedCost(), Freight()}; }

    // What processed invoices have billed of it. Only clsPOPending::UpdateInvoicedTotals adds to it.
    OrderBilling Billed() const {
        return {QuantityInvoiced(), NetInvoiced(), SumInvoiced(), FreightInvoiced()};
    }
    void Bill(const OrderBilling& more) {
        const OrderBilling billed = Billed() + more;
        QuantityInvoiced = billed.Quantity;
        NetInvoiced = billed.Net;
        SumInvoiced = billed.Goods;
        FreightInvoiced = billed.Freight;
        FollowSum();
    }
    bool IsBilled() const {
        return FNR(QuantityInvoiced(), 4) != 0 || NetInvoiced() || SumInvoiced() || FreightInvoiced();
    }

    bool IsLumpSum() const { return !HasQuantity() && (ExtendedCost() || GoesBySum()); }
    bool IsOneSum() const { // in parts
        return OrderingUnit() == u"PCT" || FNR(QuantityOrdered(), 4) == 1 ||
               (HasQuantity() && FNR(QuantityOrdered() - SumQuantity(), 4) == 0);
    }

    // What is still to be invoiced. The quantity decides, whatever was paid for it; but of a lump sum, which has
    // none, and of one that goes by its sum the amount. Without either nothing is open.
    bool GoesByAmount() const { return GoesBySum() || !HasQuantity(); }
    double PartOf(const OrderBilling& billed) const {
        if (!GoesByAmount()) return billed.Quantity / QuantityOrdered();
        return ExtendedCost() ? billed.Goods.ToDouble() / ExtendedCost().ToDouble() : 1;
    }
    // The amount that these bills leave. Of a lump sum billed too high nothing is claimed back.
    Money OpenSum(const OrderBilling& billed) const {
        const Money sum = ExtendedCost(), rest = sum - billed.Goods;
        return HasQuantity() || (sum && (rest < Money()) == (sum < Money())) ? rest : Money();
    }
    bool IsOpenAfter(const OrderBilling& billed) const {
        if (GoesByAmount()) return PartOf(billed) < 1;
        const double rest = QuantityOrdered() - billed.Quantity;
        return FNR(QuantityOrdered() < 0 ? -rest : rest, 4) > 0;
    }
    bool IsOpen() const { return IsOpenAfter(Billed()); }
    double OpenQuantity() const { return QuantityOrdered() - QuantityInvoiced(); }
    // What that will cost, at the ordered price. With what was billed at it, it comes to the whole.
    Money OpenNet() const { return IsOpen() ? NetAmount() - NetAmount().Times(PartOf(Billed())) : Money(); }
    // The quantity that this part of the sum stands for
    double QuantityOf(Money sum) const {
        return ExtendedCost() ? QuantityOrdered() * sum.ToDouble() / ExtendedCost().ToDouble() : 0;
    }
    void FollowSum() {
        if (GoesBySum()) QuantityInvoiced = ExtendedCost() ? QuantityOf(SumInvoiced()) : QuantityOrdered();
    }
    // The part of it that the last issue has committed. Goods that went back then and are bought now, or the
    // other way, have nothing committed.
    Money Committed() const {
        if (AdjustedNet().IsZero()) return OpenNet();
        const Money net = OriginalNet(), rest = net - NetInvoiced();
        const bool isReturn = net < Money();
        return IsOpen() && net && isReturn == (NetAmount() < Money()) && isReturn == (rest < Money())
                   ? rest
                   : Money();
    }
    bool HasQuantity() const { return FNR(QuantityOrdered(), 4) != 0; }
    Money Gross() const { return CostOf(OpenQuantity(), Price()); }
    Money TaxAmount(const clsPORevisions& revision) const { return Gross().Times(revision.TaxRate() / 100); }
    Money FreightAmount(const clsPORevisions& revision) const {
        return Gross().Times(revision.FreightRate() / 100);
    }

protected:
    Money LumpPrice() const { return ExtendedCost().Times(1 / QuantityOrdered()); }
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Number", "Line No"});
        layout.Index("ByActivity", {"Activity", "Number", "Line No"});
        layout.BelongsTo("PO Pending", {"Number"});
    }
};
