#include "po/Catalog.h"

#include "po/POMessages.h"
#include "po/clsPOCatalog.h"

void AddPricingRegion(const QString& division, const QString& vendor) {
    clsPOPricingRegions region;
    if (region.Read("=", division, vendor, NoRegion)) return;
    region.AddNew();
    region.Division = division;
    region.Vendor = vendor;
    region.Region = NoRegion;
    SaveStamped(region);
}

bool AddToCatalog(clsPOMasterCatalog& item, clsPOVendorPrices& price) {
    price.Division = item.Division();
    price.ItemCode = item.ItemCode();
    price.Region = NoRegion;
    if (!item.HasWholeKey()) return true; // as on orders from outside: it stays out
    return RunInTransaction(CompanyDatabase(), POTitle, [&] {
        AddPricingRegion(price.Division(), price.Vendor());
        if (!clsPOMasterCatalog().Read("=", item.Division(), item.ItemCode())) SaveStamped(item);
        if (!clsPOVendorPrices().Read("=", price.Division(), price.Vendor(), price.Region(),
                                      price.ItemCode()))
            SaveStamped(price);
    });
}

bool DeleteDivision(const QString& division) {
    return RunInTransaction(CompanyDatabase(), POTitle, [&] {
        const auto clear = [&](auto row) {
            for (auto& stored : Each(row, "PrimaryKey", division)) stored.Delete();
        };
        clear(clsPOVendorPrices());
        clear(clsPOPricingRegions());
        clear(clsPOMasterCatalog());
        clear(clsPOCatalogDivisions());
    });
}
