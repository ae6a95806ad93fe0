/*
 * Edits the prices of one vendor in one division within a session, and changes a vendor's prices
 * by a percentage directly in the company's database. Open loads the rows, Store puts the edited
 * Price among them after settling its costs, and Save writes the session and closes it. A refused
 * Save leaves the session open with its changes.
 */
#include "po/VendorPrices.h"

#include "po/Catalog.h"
#include "po/POMessages.h"
#include "shared/values/RangeList.h"

bool VendorPriceEdit::Open(const QString& newDivision, const QString& newVendor) {
    Close();
    if (!Session.Load({RowsOf<clsPOVendorPrices>(QStringLiteral("Division = ? AND Vendor = ? AND Region = ?"),
                                                 {newDivision, newVendor, NoRegion})},
                      POTitle))
        return false;
    // Set only after the load has worked: after a failed one both stay empty, as Close left them.
    division = newDivision;
    vendor = newVendor;
    return true;
}

void VendorPriceEdit::Close() {
    Session.Clear();
    Price.AddNew();
    division.clear();
    vendor.clear();
}

bool VendorPriceEdit::Save() {
    if (!Session.Save(POTitle, [this] { AddPricingRegion(division, vendor); })) return false;
    Close();
    return true;
}

bool VendorPriceEdit::Has(const QString& item) {
    return clsPOVendorPrices(Session.Data()).Read("=", division, vendor, NoRegion, item);
}

bool VendorPriceEdit::FromCatalog(const QString& code, clsPOVendorPrices& price) const {
    clsPOMasterCatalog item;
    // An unknown item returns before AddNew, so the caller's row stays untouched.
    if (!item.Read("=", division, code)) return false;
    price.AddNew();
    price.ItemCode = item.ItemCode();
    price.OrderingUnitCost = price.PricingUnitCost = item.UnitPrice();
    price.OrderingUnit = price.PricingUnit = item.PricingUnit();
    price.ConversionFactor = 1;
    return true;
}

// Compares Price with two rows: the session's shows what the user has changed, the one on file
// what the company still holds. For a new row the catalog stands in, so a cost that differs from
// the catalog's counts as typed. Returns 0 when the row was not saved.
Bookmark VendorPriceEdit::Store(Bookmark row) {
    clsPOVendorPrices before(Session.Data()); // as the user has found it
    if (row) {
        before.GoTo(row);
    } else {
        FromCatalog(Price.ItemCode(), before);
        Price.Division = division;
        Price.Vendor = vendor;
        Price.Region = NoRegion;
        Price.ConversionFactor = before.ConversionFactor();
    }
    clsPOVendorPrices stored;
    const bool isOnFile = stored.Read("=", division, vendor, NoRegion, Price.ItemCode());
    if (!isOnFile) FromCatalog(Price.ItemCode(), stored);
    const auto hasOtherUnit = [this](const clsPOVendorPrices& than) {
        return Price.OrderingUnit() != than.OrderingUnit() || Price.PricingUnit() != than.PricingUnit();
    };
    const Money ordering = Price.OrderingUnitCost(), pricing = Price.PricingUnitCost();
    const bool isOrdering = ordering != before.OrderingUnitCost(),
               isPricing = pricing != before.PricingUnitCost(),
               isOtherUnit = hasOtherUnit(before) || hasOtherUnit(stored); // whose price may follow later
    if ((isOrdering && isPricing) || (isOtherUnit && !Price.HasOneUnit())) {
        // With both costs changed neither can follow the other, so the conversion has to give way.
        Price.FindConversion();
    } else if (isOrdering || (isPricing && pricing)) {
        // The former costs go back first, so that the setter gets the typed one as a change from
        // them. A pricing cost emptied alone does not come here and leaves the ordering cost as it
        // is.
        Price.OrderingUnitCost = before.OrderingUnitCost();
        Price.PricingUnitCost = before.PricingUnitCost();
        isOrdering ? Price.SetOrderingCost(ordering) : Price.SetPricingCost(pricing);
    }
    // Measured against the row on file, not the session's. With 10.00 on file, typing 11.00 and
    // then 12.00 gives 10.00 as previous cost; going back to 10.00 brings back the previous cost
    // on file.
    if (isOnFile)
        Price.PreviousCost = stored.OrderingUnitCost() == Price.OrderingUnitCost()
                                 ? stored.PreviousCost()
                                 : stored.OrderingUnitCost();
    return SaveStamped(Price, row) ? Price.BookMark() : 0;
}

bool VendorPriceEdit::Add(const QStringList& items) {
    return RunInTransaction(Session.Data(), POTitle, [&] {
        for (const QString& item : items)
            if (!Has(item) && FromCatalog(item)) Store(0);
    });
}

CodeList VendorPriceEdit::WithoutPrice() {
    QSet<QString> priced;
    // Read from the session, so items priced there but not yet saved are left out of the list too.
    clsPOVendorPrices row(Session.Data());
    for (const clsPOVendorPrices& price : Each(row)) priced.insert(price.ItemCode());
    CodeList items;
    clsPOMasterCatalog catalog;
    const ReadLock together(catalog.DataFile());
    for (const clsPOMasterCatalog& item : Each(catalog, "PrimaryKey", division))
        if (!priced.contains(item.ItemCode()))
            items.append({item.ItemCode(),
                          QStringList{item.Name(), item.PricingUnit(), item.UnitPrice.Text()}.join(u'\t')});
    return items;
}

void UnitCosts::Typed(Part part) {
    const auto ratio = [this] { return FNR(Ordering.ToDouble() / Pricing.ToDouble(), 5); };
    // Tested first, as the ratio divides by the pricing cost. Without one the ordering cost is
    // emptied, even if it was just typed.
    if (!Pricing) {
        if (Factor == 0) Factor = 1;
        Ordering = {};
    } else if (Factor == 0) {
        if (Ordering) Factor = ratio();
    } else if (part == OrderingCost) {
        Pricing = Ordering.Times(1 / Factor);
    } else {
        Ordering = Pricing.Times(Factor);
    }
}

int ChangeVendorPrices(const QString& vendor, const QString& divisions, double percentage,
                       const std::function<void(const clsPOVendorPrices& price, Money before)>& changing) {
    int changed = 0;
    const bool done = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        changed = 0;
        const Rows priced = CompanyDatabase().Query(
            QStringLiteral(
                R"(SELECT Division, count(*) FROM "PO Vendor Prices" WHERE Vendor = ? AND Region = ? )"
                R"(GROUP BY Division)"),
            {vendor, NoRegion});
        int total = 0;
        for (const Values& division : priced)
            if (KeyInRangeList(divisions, division[0].ToText(), 6)) total += int(division[1].ToInt());
        Progress progress(QStringLiteral("Changing prices"), total);
        clsPOVendorPrices row;
        for (const Values& division : priced) {
            // The same test as in the count above, so that the progress ends at its total.
            if (!KeyInRangeList(divisions, division[0].ToText(), 6)) continue;
            for (clsPOVendorPrices& price : Each(row, "PrimaryKey", division[0].ToText(), vendor, NoRegion)) {
                const Money before = price.OrderingUnitCost();
                price.SetOrderingCost(before.Times(1 + percentage / 100));
                // Called before the row is saved, with the new cost in price and the old one
                // beside it: at 5 percent, 10.50 and 10.00.
                changing(price, before);
                SaveStamped(price);
                ++changed;
                progress.Advance();
            }
        }
    });
    // Tells a failure, -1, from a run that found no prices, 0.
    return done ? changed : -1;
}
