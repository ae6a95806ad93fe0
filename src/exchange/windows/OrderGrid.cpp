#include "exchange/windows/OrderGrid.h"

#include "ap/clsAPVendor.h"
#include "po/POMessages.h"
#include "shared/window/Form.h"
#include <numeric>

OrderGrid::OrderGrid(Form& form)
    : Grid(form.Grid("gridItems", 14)), Class(Grid.Text(QStringLiteral("Class"))),
      Vendor(Grid.Code(QStringLiteral("Vendor"))), Item(Grid.Code(QStringLiteral("Item Code"), nullptr, 16)),
      Name(Grid.Text(QStringLiteral("Description"))), Amount(Grid.Amount(QStringLiteral("Amount"))),
      Category(Grid.Code(QStringLiteral("Category"))), Number(Grid.Number(QStringLiteral("PO #"))) {
    Grid.MayAdd = Grid.MayDelete = false;
    Name.Stretch();
    for (GridColumn* shown : {&Class, &Item, &Name, &Amount, &Category}) shown->Skip().ReadOnly();
    Vendor.List(Codes::Vendors).Check([this] {
        if (!clsAPVendor().Read("=", Vendor.Text())) {
            AppMsgBox(QStringLiteral("Vendor not on file."), InformationIcon, POTitle);
            return false;
        }
        Current().Vendor = FormatKey(Vendor.Text(), 6);
        return true;
    });
    Number.Size(5).Check([this] {
        Current().Group = int(Number.Text().toInt());
        return true;
    });
}

GroupedItem& OrderGrid::Current() {
    return (*items)[order[Grid.CurrentRow()]];
}

void OrderGrid::Show(QList<GroupedItem>& shown) {
    items = &shown;
    Sort();
}

void OrderGrid::Sort() {
    if (!items) return;
    order.resize(items->size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(),
                     [this](int a, int b) { return items->at(a).Group < items->at(b).Group; });
    QList<QStringList> rows;
    for (const int row : std::as_const(order)) {
        const GroupedItem& item = items->at(row);
        rows.append({item.Item.Class, item.Vendor, item.Item.Item, item.Item.Name, item.Amount.ToText(),
                     item.Item.Category, QString::number(item.Group)});
    }
    Grid.SetRows(rows);
}

void OrderGrid::Clear() {
    items = nullptr;
    Grid.Clear();
}
