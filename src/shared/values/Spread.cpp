#include "shared/values/Spread.h"

#include <algorithm>

Money ShareOf(Money amount, Money part, Money whole) {
    if (whole.IsZero()) return {};
    __int128 product = __int128(amount.Units()) * part.Units();
    __int128 divisor = whole.Units();
    if (divisor < 0) {
        product = -product;
        divisor = -divisor;
    }
    const __int128 half = product < 0 ? -divisor / 2 : divisor / 2;
    return Money::FromUnits(qint64((product + half) / divisor));
}

Spread::Spread(Money amount, const QList<Money>& all) : amount(amount) {
    Money size;
    for (const Money part : all) {
        whole += part;
        size += part.Abs();
    }
    ignoresSigns = 3 * whole.Abs().Units() < size.Units(); // one kind is more than half of the other
    if (ignoresSigns) whole = size;
}

Money Spread::Next(Money part) {
    parts += Counted(part);
    const Money share = ShareOf(amount, parts, whole).Rounded() - given;
    given += share;
    return share;
}

Money Within(Money amount, Money limit) {
    return limit < Money() ? std::clamp(amount, limit, Money()) : std::clamp(amount, Money(), limit);
}
