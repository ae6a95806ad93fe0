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
    Class.Characters(3);
    Name.Stretch();
    for (GridColumn* shown : {&Class, &Item, &Name, &Amount, &Category}) shown->Skip().ReadOnly();
    Vendor.List(Codes::Vendors).Check([this] {
        if (clsAPVendor().Read("=", Vendor.Text())) return true;
        AppMsgBox(QStringLiteral("Vendor not on file."), InformationIcon, POTitle);
        return false;
    });
    Number.Size(5).Check([this] {
        if (Number.Number() > 0) return true;
        AppMsgBox(QStringLiteral("Please enter the number of a purchase order."), InformationIcon, POTitle);
        return false;
    });
}

bool OrderGrid::Finish() {
    if (!Grid.CommitRow()) return false;
    if (!items) return true;
    for (int row = 0; row < order.size(); ++row) {
        GroupedItem& item = (*items)[order[row]];
        item.Vendor = FormatKey(Grid.TextOf(row, Vendor), 6);
        item.Group = Grid.TextOf(row, Number).toInt();
    }
    return true;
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
