#pragma once

#include <QString>
#include <compare>

// An exact amount: a whole number of ten-thousandths, the same number that the database stores.
class Money {
public:
    static constexpr qint64 Scale = 10000;

    constexpr Money() = default;
    explicit Money(double value, int decimals = 2);
    static constexpr Money FromUnits(qint64 units) {
        Money money;
        money.units = units;
        return money;
    }
    static constexpr Money FromCents(qint64 cents) { return FromUnits(cents * (Scale / 100)); }

    constexpr qint64 Units() const { return units; }
    constexpr double ToDouble() const { return double(units) / Scale; }
    constexpr bool IsZero() const { return units == 0; }
    constexpr explicit operator bool() const { return units != 0; }

    // "$1,234.50": the prefix follows the minus sign.
    QString ToText(const QString& prefix = QStringLiteral("$"), int decimals = 2) const;

    // Rounded half away from zero.
    Money Rounded(int decimals = 2) const;
    // The product with a rate or quantity, rounded.
    Money Times(double factor, int decimals = 2) const;
    constexpr Money Abs() const { return FromUnits(units < 0 ? -units : units); }

    constexpr Money operator-() const { return FromUnits(-units); }
    constexpr Money& operator+=(Money other) {
        units += other.units;
        return *this;
    }
    constexpr Money& operator-=(Money other) {
        units -= other.units;
        return *this;
    }
    friend constexpr Money operator+(Money a, Money b) { return a += b; }
    friend constexpr Money operator-(Money a, Money b) { return a -= b; }
    friend constexpr auto operator<=>(Money, Money) = default;

private:
    qint64 units = 0;
};

// 12.5_usd
inline Money operator""_usd(long double value) {
    return Money(double(value), 4);
}
inline Money operator""_usd(unsigned long long value) {
    return Money::FromUnits(qint64(value) * Money::Scale);
}
