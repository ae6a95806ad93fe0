#pragma once

#include "po/clsPOPending.h"

// An item as estimates and sales documents name it.
struct OrderItem {
    QString Vendor, Category, Class, Item, Name, Unit, Division, Activity;
    double Quantity = 0;
    Money UnitCost, Freight;
    // From texts; false when one can't be read or it all would cost too much.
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

    // Stores it under the next number, in the transaction that is open, and gives that. "" when the job has
    // the same order already and the user doesn't want another.
    QString Create() const;

private:
    bool IsOnFile() const;
};

// Adds what purchasing and the job lack of an item; what is there stays as it is.
void AddMissing(const OrderItem& item, const QString& job);
