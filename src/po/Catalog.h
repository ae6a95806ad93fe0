#pragma once

#include "shared/Session.h"
#include "shared/data/Record.h"

class clsPOMasterCatalog;
class clsPOVendorPrices;

// Marks a row of the catalog or an order as changed by the user today.
void Stamp(auto& row) {
    row.LastUpdated = QDate::currentDate();
    row.UserName = Session().User;
}
bool SaveStamped(auto& row, Bookmark at = 0) {
    Stamp(row);
    return row.SaveMoved(at);
}

// Adds an item to the master catalog and to the prices of a vendor, who then has prices in its division. What
// is there already stays as it is. The price takes the item's code, and both take today's date and the user.
bool AddToCatalog(clsPOMasterCatalog& item, clsPOVendorPrices& price);

// With its items, their prices and the vendors that have prices in it. False when it failed.
bool DeleteDivision(const QString& division);

// Lets a vendor have prices in a division.
void AddPricingRegion(const QString& division, const QString& vendor);
