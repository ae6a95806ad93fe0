#include "po/OrderCharges.h"

OrderCharges::OrderCharges(Money tax, double taxRate, Money freight, const QList<Money>& goods)
    : tax(tax, goods), freight(freight, goods) {
    if (!IgnoreSigns()) return;
    const Money rate(taxRate, 4), whole = 100_usd;
    Money all;
    for (const Money part : goods) all += part;
    taxOfGoods = Spread(rate, whole);
    this->tax = Spread(tax - ShareOf(rate, all, whole).Rounded(), goods);
}
