#include "po/windows/frmPOAddNewItems.h"

#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "po/Catalog.h"
#include "po/POMessages.h"

namespace {

// Until the other field is typed itself, it has the same value as this one.
void Share(Entry& entered, Entry& other) {
    entered.Corrected([&entered, &other](const QString&) {
        if (!other.IsTouched()) other.SetText(entered.Text());
    });
}

} // namespace

frmPOAddNewItems::frmPOAddNewItems(const Line& line)
    : Window(QStringLiteral("Purchase Order: Add New Items")) {
    RefusalTitle = POTitle;
    const auto show = [this](const char* name, const char* label, const QString& code, const QString& text) {
        Known.Display(name, QString::fromLatin1(label)).SetText((code.trimmed() + u' ' + text).trimmed());
    };
    show("txtDivision", "Division", line.Division, NameOf(Codes::Divisions, line.Division));
    show("txtVendor", "Vendor", line.Vendor, NameOf(Codes::Vendors, line.Vendor));
    show("txtItem", "Item Code", line.Item, {});
    show("txtJob", "Job", line.Job, NameOf(Codes::Jobs, line.Job));
    show("txtClass", "Class", {}, CostClassName(line.Class));
    Item.AddNew();
    Item.Division = line.Division;
    Item.ItemCode = line.Item;
    Item.OrderFactor = 1;
    Item.Name = line.Name;
    Item.Category = line.Category;
    Item.Class = line.Class;
    Price.AddNew();
    Price.Vendor = line.Vendor;
    Price.ConversionFactor = 1;
    Item.OrderUnit = Price.OrderingUnit = line.Unit;
    Item.UnitPrice = Price.OrderingUnitCost = line.Cost;

    Share(UnitCost, VendorCost);
    if (!line.Cost) Share(VendorCost, UnitCost);
    for (Entry* unit : {&Unit, &VendorUnit})
        unit->Keys(KeyFilter::UpperCode).IfBlank([] { return QStringLiteral("EACH"); });
    Share(Unit, VendorUnit);
    VendorUnit.Corrected(
        [this](const QString&) { // EACH stays beside BOX, though the user has only passed it by
            if (Unit.IsBlank() && UnitCost.Amount() == VendorCost.Amount()) Unit.SetText(VendorUnit.Text());
        });
    for (Entry* code : {&UserTag, &VendorItem}) code->Keys(KeyFilter::UpperCode);
    Category.List(Codes::Categories, [job = line.Job] { return CodeContext{.Job = job}; })
        .ShowName()
        .Check([this, job = line.Job] {
            if (Category.IsBlank() || clsJCCategory().Read("=", job, Category.Text())) return true;
            return Refuse(QStringLiteral("The category entered is not on file."));
        });
    Class.Letters(CostClassLetters).List(Codes::Classes).ShowName();
    SetDefault(Button("btnAdd", QStringLiteral("&Add"), [this] {
        if (Add()) Done();
    }));
    ExitButton("btnCancel", QStringLiteral("&Cancel"));
    ShowFields();
}

bool frmPOAddNewItems::Add() {
    if (Description.IsBlank() || UnitCost.Amount().IsZero())
        return Refuse(QStringLiteral("Invalid input: Null description or unit cost."),
                      Description.IsBlank() ? Description : UnitCost);
    for (Entry* unit : {&Unit, &VendorUnit}) // the mouse may have passed them over
        if (unit->IsBlank()) unit->SetText(QStringLiteral("EACH"));
    Item.PricingUnit = Price.PricingUnit = Item.OrderUnit();
    Price.PricingUnitCost = Price.HasOneUnit() ? Price.OrderingUnitCost() : Item.UnitPrice();
    Price.FindConversion();
    return AddToCatalog(Item, Price);
}
