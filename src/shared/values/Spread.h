#pragma once

#include "shared/values/Money.h"
#include <QList>

// amount x part / whole, exact to four decimals; 0 when the whole is 0.
Money ShareOf(Money amount, Money part, Money whole);

// The amount, cut off where it goes beyond the limit or has another sign.
Money Within(Money amount, Money limit);

// Spreads an amount over parts in proportion to them. The shares are whole cents and add up to the amount
// once the parts add up to the whole: each is the rounded share of all parts so far less what the earlier
// ones got.
class Spread {
public:
    Spread(Money amount, Money whole) : amount(amount), whole(whole) {}
    // Told all parts, it minds those below zero. Where these nearly make up for the others, the small difference
    // would give each a multiple of the amount: all count without their signs then.
    Spread(Money amount, const QList<Money>& all);
    Money Next(Money part);

    bool IgnoresSigns() const { return ignoresSigns; }
    Money Counted(Money part) const { return ignoresSigns ? part.Abs() : part; }
    Money Whole() const { return whole; } // as the parts count

private:
    Money amount, whole, parts, given;
    bool ignoresSigns = false;
};
