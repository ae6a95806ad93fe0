#pragma once

#include "shared/values/Spread.h"

// Spreads the sales tax and freight of an order, or of an invoice drawn on it, over the goods of its lines. Where goods
// that go back nearly make up for the others, tax belongs to its goods by its rate; only what was typed besides is
// spread like freight.
class OrderCharges {
public:
    OrderCharges(Money tax, double taxRate, Money freight, const QList<Money>& goods);

    struct Share {
        Money Tax, Freight;
    };
    Share Next(Money goods) { return {taxOfGoods.Next(goods) + tax.Next(goods), freight.Next(goods)}; }
    bool IgnoreSigns() const { return freight.IgnoresSigns(); }

private:
    Spread taxOfGoods{Money(), Money()}, tax, freight;
};
