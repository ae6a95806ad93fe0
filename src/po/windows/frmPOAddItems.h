#pragma once

#include "shared/window/FormParts.h"
#include "shared/window/Window.h"

// Chooses items of the master catalog for a vendor's price list.
class frmPOAddItems : public Window {
public:
    explicit frmPOAddItems(const CodeList& items)
        : Window(QStringLiteral("Purchase Order: Add items from Master Catalog")) {
        Items.Show(items);
        OKAndCancel([] { return true; });
    }
    QStringList Chosen() const { return Items.Chosen(); }

private:
    TwoLists Items{Body(), QStringLiteral("Master Catalog Items"), QStringLiteral("Vendor Regional Catalog")};
};
