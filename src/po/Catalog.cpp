#include "po/Catalog.h"

#include "po/clsPOCatalog.h"
#include "shared/Messages.h"
#include "shared/Session.h"

bool AddToCatalog(clsPOMasterCatalog& item, clsPOVendorPrices& price) {
    const auto stamp = [](auto& record) {
        record.LastUpdated = QDate::currentDate();
        record.UserName = Session().User;
        record.Save();
    };
    price.Division = item.Division();
    price.ItemCode = item.ItemCode();
    price.Region = NoRegion;
    return RunInTransaction(CompanyDatabase(), QStringLiteral("Purchase Order"), [&] {
        clsPOPricingRegions region;
        if (!region.Read("=", price.Division(), price.Vendor(), price.Region())) {
            region.AddNew();
            region.Division = price.Division();
            region.Vendor = price.Vendor();
            region.Region = price.Region();
            stamp(region);
        }
        if (!clsPOMasterCatalog().Read("=", item.Division(), item.ItemCode())) stamp(item);
        if (!clsPOVendorPrices().Read("=", price.Division(), price.Vendor(), price.Region(),
                                      price.ItemCode()))
            stamp(price);
    });
}
