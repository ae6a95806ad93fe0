#pragma once

#include "shared/values/Money.h"

// What invoices bill of an order's line: the goods, and what comes on top of them.
struct OrderBilling {
    double Quantity = 0;
    Money Net, Goods, Freight; // the rest of the net is tax

    Money Tax() const { return Net - Goods - Freight; }
    OrderBilling operator-() const { return {-Quantity, -Net, -Goods, -Freight}; }
    OrderBilling Part(double part) const {
        return {Quantity * part, Net.Times(part), Goods.Times(part), Freight.Times(part)};
    }
    OrderBilling& operator+=(const OrderBilling& other) {
        Quantity += other.Quantity;
        Net += other.Net;
        Goods += other.Goods;
        Freight += other.Freight;
        return *this;
    }
    friend OrderBilling operator+(OrderBilling a, const OrderBilling& b) { return a += b; }
};
