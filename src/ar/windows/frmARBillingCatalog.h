#pragma once

#include "po/clsPOCatalog.h"
#include "shared/data/EditSession.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// The items that receivables invoices bill: a division of the master catalog. All changes are saved or
// cancelled together, those of other divisions too.
class frmARBillingCatalog : public Window {
public:
    frmARBillingCatalog();

private:
    bool MayClose() override;
    void UserChanged() override;
    bool CheckDivision();
    bool LoadCatalogDivision();
    void ResetCatalogWindow();
    void SetChanged(bool isChanged);
    bool Save();
    void DeleteDivisionItems();

    EditSession Edit;
    clsPOMasterCatalog Item{Edit.Data()};
    QStringList loaded; // the divisions in the session
    QString shown;      // the one whose items the grid has

    Entry& Division = Body().Code("fldDivision", "Division");
    EntryGrid& Items = Body().Grid("gridItems", 14);
    GridColumn& Code = Items.Code("Item Code", &Item.ItemCode, 16);
    GridColumn& Name = Items.Text("Item Description", &Item.Name);
    GridColumn& Unit = Items.Text("Pricing Unit", &Item.PricingUnit).Keys(KeyFilter::UpperCode);
    GridColumn& Price = Items.Amount("Unit Price", &Item.UnitPrice);
    GridColumn& Markup = Items.Percent("Markup", &Item.Markup);
    GridColumn& Category = Items.Code("Category", &Item.Category);
    GridColumn& Class = Items.Code("Class", &Item.Class, 1);
    QLabel* Rule = Body().Note(
        QStringLiteral("\"Markup\" is for your information only.  Invoices take the unit price as it is."));
    QPushButton *btnSave, *btnCancel, *btnDelete, *btnExit;
    bool changed = false;
};
