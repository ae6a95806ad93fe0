#pragma once

#include "po/clsPOCatalog.h"
#include "shared/window/Window.h"

// Adds an item that was typed on an order's line and is not in the catalog, with the vendor's price. Run()
// gives true when it was added.
class frmPOAddNewItems : public Window {
public:
    struct Line {
        QString Division, Vendor, Item, Job, Class;
        QString Name = {}, Category = {}, Unit = {}; // as far as typed
        Money Cost = {};
    };
    explicit frmPOAddNewItems(const Line& line);

private:
    bool Add();

    clsPOMasterCatalog Item;
    clsPOVendorPrices Price;
    Form& Known = Body().Column();
    Form& Master = Body().Frame(QStringLiteral("Master Catalog"));
    Entry& Description = Master.Text("fldDescription", QStringLiteral("Description"), &Item.Name);
    Entry& UnitCost = Master.Amount("fldUnitCost", QStringLiteral("Unit Cost"), &Item.UnitPrice);
    Entry& Unit = Master.Text("fldUnit", QStringLiteral("Unit Descr."), &Item.OrderUnit);
    Entry& UserTag = Master.Text("fldUserTag", QStringLiteral("User Tag"), &Item.UserTag);
    Entry& Category = Master.Code("fldCategory", QStringLiteral("Category"), &Item.Category);
    Entry& Class = Master.Text("fldClass", QStringLiteral("Class"), &Item.Class);
    Form& Vendor = Body().Frame(QStringLiteral("Vendor Catalog"));
    Entry& VendorItem = Vendor.Text("fldVendorItem", QStringLiteral("Item Code"), &Price.VendorItemCode);
    Entry& VendorCost = Vendor.Amount("fldVendorCost", QStringLiteral("Unit Cost"), &Price.OrderingUnitCost);
    Entry& VendorUnit = Vendor.Text("fldVendorUnit", QStringLiteral("Unit Descr."), &Price.OrderingUnit);
};
