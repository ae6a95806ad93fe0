#pragma once

#include "po/clsPOPending.h"

// An item as estimates and sales documents name it.
struct OrderItem {
    QString Vendor, Category, Class, Item, Name, Unit, Division, Activity;
    double Quantity = 0;
    Money UnitCost, Freight;
    QString Source; // where the file has it, such as "Line 3, item STUD"
    // From texts; false when one can't be read or is in another unit than the item's, or it all would cost too much.
    bool SetCost(const QString& quantity, const QString& unitCost, const QString& freight = {});
    Money Extended() const { return UnitCost.Times(Quantity); }
};

// A purchase order that such a document asks for.
struct NewOrder {
    QString Vendor, Job, Description;
    int Account = 0;
    double TaxRate = 0; // percent
    QDate DeliveryDate;
    QList<OrderItem> Items;

    // Stores it under the next number, in the transaction that is open, and gives that.
    QString Create() const;
};

// Creates the orders of one run, in the transaction that is open, and gives their numbers. What purchasing and the
// jobs lack of the items is added; what is there stays as it is. One question names the orders on file that the run
// would repeat, and what they lack; "No" leaves out each order that repeats one. Then
// the new orders are named that have lines for which no job is charged.
QStringList CreateOrders(const QList<NewOrder>& orders);

// As much of a name as jobs and items hold; a damaged file may bring a long text in its place
inline constexpr int LongestName = 50;
// The name of what was added to the books only because an item named it
inline const QString Unnamed = QStringLiteral("Not on file.");
