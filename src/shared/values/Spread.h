#pragma once

#include "shared/values/Money.h"

// amount x part / whole, exact to four decimals; 0 when the whole is 0.
Money ShareOf(Money amount, Money part, Money whole);

// Spreads an amount over parts in proportion to them. The shares are whole cents and add up to the amount
// once the parts add up to the whole: each is the rounded share of all parts so far less what the earlier
// ones got.
class Spread {
public:
    Spread(Money amount, Money whole) : amount(amount), whole(whole) {}
    Money Next(Money part);

private:
    Money amount, whole, parts, given;
};
