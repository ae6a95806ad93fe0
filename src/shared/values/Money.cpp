#include "shared/values/Money.h"

#include "shared/values/Values.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr double MostUnits = 1e18; // sums of several still fit

qint64 UnitsOf(int decimals) {
    qint64 units = Money::Scale;
    for (int i = 0; i < decimals; ++i) units /= 10;
    return units; // the size of the last decimal kept
}

} // namespace

// Beyond its range it stays at the limit.
Money::Money(double value, int decimals)
    : units(std::llround(std::clamp(FNR(value, decimals) * Scale, -MostUnits, MostUnits))) {}

Money Money::Rounded(int decimals) const {
    if (decimals >= 4) return *this;
    const qint64 step = UnitsOf(decimals);
    const qint64 half = units < 0 ? -step / 2 : step / 2;
    return FromUnits((units + half) / step * step);
}

Money Money::Times(double factor, int decimals) const {
    return Money(ToDouble() * factor, decimals);
}

QString Money::ToText(const QString& prefix, int decimals) const {
    const Money shown = Rounded(decimals).Abs();
    QString whole = QString::number(shown.units / Scale);
    for (qsizetype i = whole.size() - 3; i > 0; i -= 3) whole.insert(i, u',');
    QString text = prefix + whole;
    if (decimals > 0)
        text += u'.' + QStringLiteral("%1")
                           .arg(shown.units % Scale, 4, 10, QLatin1Char('0'))
                           .leftJustified(decimals, u'0', true);
    return units < 0 && !shown.IsZero() ? u'-' + text : text;
}
