#pragma once

class QString;
class clsPOMasterCatalog;
class clsPOVendorPrices;

// Adds an item to the master catalog and to the prices of a vendor, who then has prices in its division. What
// is there already stays as it is. The price takes the item's code, and both take today's date and the user.
bool AddToCatalog(clsPOMasterCatalog& item, clsPOVendorPrices& price);

// Lets a vendor have prices in a division.
void AddPricingRegion(const QString& division, const QString& vendor);
