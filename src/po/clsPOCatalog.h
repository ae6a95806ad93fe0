#pragma once

#include "shared/data/Record.h"

// The catalog of materials: its divisions, their items, and what vendors charge for them. The items of the
// division BillingDivision are those that receivables invoices bill.

inline const QString BillingDivision = QStringLiteral("     0");
inline const QString NoRegion = QStringLiteral("NOREGION"); // all prices are kept under this pricing region

// A row of "PO Catalog Divisions".
class clsPOCatalogDivisions : public Record {
public:
    explicit clsPOCatalogDivisions(Database& database = CompanyDatabase())
        : Record(database, "PO Catalog Divisions", "clsPOCatalogDivisions") {}

    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};

    CodeList List(bool byName = false) { return ListCodes(Division, Name, byName); }

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Division"}); }
};

// A row of "PO Master Catalog": an item of a division.
class clsPOMasterCatalog : public Record {
public:
    explicit clsPOMasterCatalog(Database& database = CompanyDatabase())
        : Record(database, "PO Master Catalog", "clsPOMasterCatalog") {}

    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> ItemCode{this, "Item Code", 16, Key<16>};
    Field<QString> Name{this, "Name", 50};
    Field<QString> OrderUnit{this, "Order Unit", 6};
    Field<double> OrderFactor{this, "Order Factor"}; // pricing units in one order unit
    Field<QString> UserTag{this, "User Tag", 10};
    Field<QString> Category{this, "Category", 6, Key<6>}; // job cost category and class to begin with
    Field<QString> Class{this, "Class", 1};
    Field<QString> PricingUnit{this, "Pricing Unit", 6};
    Field<Money> UnitPrice{this, "Unit Price"};                       // for one pricing unit
    Field<double> Markup{this, "Markup", Limits{-999.99, 999.99, 2}}; // percent
    Field<QDate> LastUpdated{this, "Last Updated"};
    Field<QString> UserName{this, "User Name", 50};
    Field<QString> FutureUse{this, "Future Use", 50};

    CodeList List(const QString& division) { return ListCodes(ItemCode, Name, false, &Division, division); }

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Division", "Item Code"}); }
};

// A row of "PO Vendor Prices": what a vendor charges for an item. One ordering unit costs as much as its
// pricing units together.
class clsPOVendorPrices : public Record {
public:
    explicit clsPOVendorPrices(Database& database = CompanyDatabase())
        : Record(database, "PO Vendor Prices", "clsPOVendorPrices") {}

    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Region{this, "Region", 15, Key<15>};
    Field<QString> ItemCode{this, "Item Code", 16, Key<16>};
    Field<Money> OrderingUnitCost{this, "Ordering Unit Cost"};
    Field<QString> OrderingUnit{this, "Ordering Unit", 6};
    Field<Money> PricingUnitCost{this, "Pricing Unit Cost"};
    Field<QString> PricingUnit{this, "Pricing Unit", 6};
    Field<double> ConversionFactor{this,
                                   "Conversion Factor"}; // pricing units in one ordering unit; 0: not set
    Field<QString> VendorItemCode{this, "Vendor Item Code", 16};
    Field<Money> PreviousCost{this, "Previous Cost"}; // of the ordering unit
    Field<QDate> LastUpdated{this, "Last Updated"};
    Field<QString> UserName{this, "User Name", 50};

    // A new price for one of the units; that for the other one follows. One unit has one price; else the conversion
    // stays.
    void SetOrderingCost(Money cost) {
        ConversionFactor = PricingUnits();
        OrderingUnitCost = cost;
        if (PricingUnitCost()) PricingUnitCost = cost.Times(1 / ConversionFactor());
    }
    void SetPricingCost(Money cost) {
        const bool isConverted = IsConverted();
        if (isConverted) {
            ConversionFactor = PricingUnits();
            OrderingUnitCost = cost.Times(ConversionFactor());
        }
        PricingUnitCost = cost;
        if (!isConverted) FindConversion();
    }
    void FindConversion() { // from both prices
        if (PricingUnitCost())
            ConversionFactor = OrderingUnitCost().ToDouble() / PricingUnitCost().ToDouble();
    }

    bool HasOneUnit() const { return UnitName(OrderingUnit()) == UnitName(PricingUnit()); }
    // The price of a piece tells that of the box. A conversion of 1 doesn't: nobody has said what the box holds.
    bool IsConverted() const { return PricingUnitCost() && (HasOneUnit() || PricingUnits() != 1); }

protected:
    static QString UnitName(const QString& unit) { // as orders have it
        return unit.trimmed().isEmpty() ? QStringLiteral("EACH") : unit.trimmed().toUpper();
    }
    double PricingUnits() const { // in one ordering unit
        if (HasOneUnit()) return 1;
        if (ConversionFactor() != 0) return ConversionFactor();
        const bool isKnown = OrderingUnitCost() && PricingUnitCost();
        return isKnown ? OrderingUnitCost().ToDouble() / PricingUnitCost().ToDouble() : 1;
    }
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Division", "Vendor", "Region", "Item Code"});
    }
};

// A row of "PO Pricing Regions": where a vendor has prices for a division.
class clsPOPricingRegions : public Record {
public:
    explicit clsPOPricingRegions(Database& database = CompanyDatabase())
        : Record(database, "PO Pricing Regions", "clsPOPricingRegions") {}

    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Region{this, "Region", 15, Key<15>};
    Field<QDate> LastUpdated{this, "Last Updated"};
    Field<QString> UserName{this, "User Name", 50};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Division", "Vendor", "Region"}); }
};
