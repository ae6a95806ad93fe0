#pragma once

#include "po/clsPOCatalog.h"
#include "shared/data/EditSession.h"

// What vendors charge for the items of the catalog.

// The prices of one vendor in one division, edited for as long as it takes and saved together. Price holds
// one row at a time; a row is told by its bookmark, 0 for a new one.
class VendorPriceEdit {
public:
    EditSession Session;
    clsPOVendorPrices Price{Session.Data()};

    bool Open(const QString& newDivision, const QString& newVendor);
    void Close(); // forgets the changes
    bool IsOpen() const { return !division.isEmpty(); }
    bool Save(); // and closes; when it is refused all stays as it is

    // As the catalog sells it: the start of a new price. False: the division has no such item.
    bool FromCatalog(const QString& item) { return FromCatalog(item, Price); }
    bool Has(const QString& item);
    Bookmark Store(Bookmark row);
    bool Add(const QStringList& items); // those that have no price yet, at the catalog's
    CodeList WithoutPrice();            // items of the division; the names hold their unit and price too

    bool First() { return Price.Read(">=", division, vendor, NoRegion); }
    bool Last() { return Price.Read("<=", division, vendor, NoRegion); }

private:
    bool FromCatalog(const QString& item, clsPOVendorPrices& price) const;

    QString division, vendor;
};

// The cost of one ordering unit is that of its pricing units together. What the user has typed gives the one
// that follows from it; how many units there are changes only when that itself is typed.
struct UnitCosts {
    Money Pricing;
    double Factor = 0;
    Money Ordering;
    enum Part { PricingCost, Conversion, OrderingCost };
    void Typed(Part part);
    bool operator==(const UnitCosts&) const = default;
};

// Raises or lowers what a vendor charges in the divisions of a range list; the number of prices, -1 when it
// failed. The function is told each price as it will be, and its former cost.
int ChangeVendorPrices(const QString& vendor, const QString& divisions, double percentage,
                       const std::function<void(const clsPOVendorPrices& price, Money before)>& changing);
