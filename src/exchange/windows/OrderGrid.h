#pragma once

#include "exchange/Estimates.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Form.h"

// The items that are to be ordered: the user may give them other vendors and move them between the orders.
class OrderGrid {
public:
    explicit OrderGrid(Form& form);
    OrderGrid(const OrderGrid&) = delete;
    OrderGrid& operator=(const OrderGrid&) = delete;

    void Show(QList<GroupedItem>& shown); // must outlive the next Show or Clear
    void Sort();                          // by the orders' numbers
    void Clear();
    bool Finish(); // takes over what the user has typed; false when it was refused

    EntryGrid& Grid;

private:
    QList<GroupedItem>* items = nullptr;
    QList<int> order; // rows as they are shown
    GridColumn &Class, &Vendor, &Item, &Name, &Amount, &Category, &Number;
};
