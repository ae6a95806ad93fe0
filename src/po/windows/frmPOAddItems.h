#pragma once

#include "shared/window/FormParts.h"
#include "shared/window/Window.h"
#include <QTreeWidget>

// Chooses items of the master catalog for a vendor's price list.
class frmPOAddItems : public Window {
public:
    explicit frmPOAddItems(const CodeList& items)
        : Window(QStringLiteral("Purchase Order: Add items from Master Catalog")) {
        Body().Note(QStringLiteral(
            "Double-click with the mouse on item to select it.\nHold down the Shift key or Ctrl key and "
            "click on items to select either a range or individual items."));
        Items.Show(items);
        for (QTreeWidget* list : findChildren<QTreeWidget*>()) // with units and prices
            list->setMinimumWidth(fontMetrics().averageCharWidth() * 66);
        OKAndCancel([] { return true; });
    }
    QStringList Chosen() const { return Items.Chosen(); }

private:
    TwoLists Items{Body(), QStringLiteral("Master Catalog Items"), QStringLiteral("Vendor Regional Catalog")};
};
