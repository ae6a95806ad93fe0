#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QList>
#include <QString>
#include <variant>

// What a column of the database can hold, as it is bound and fetched.
class Value {
public:
    Value() = default;
    Value(bool value) : content(qint64(value)) {}
    Value(int value) : content(qint64(value)) {}
    Value(qint64 value) : content(value) {}
    Value(double value) : content(value) {}
    Value(Money value) : content(value.Units()) {}
    Value(const QString& value) : content(value) {}
    Value(const char* value) : content(QString::fromUtf8(value)) {}
    Value(const QDate& value) {
        if (value.isValid()) content = value.toString(Qt::ISODate);
    }
    Value(const QDateTime& value) {
        if (value.isValid()) content = value.toString(Qt::ISODate);
    }

    bool IsNull() const { return content.index() == 0; }
    bool IsNumber() const { return content.index() == 1 || content.index() == 2; }
    bool IsReal() const { return content.index() == 2; }
    bool IsText() const { return content.index() == 3; }

    qint64 ToInt() const;
    double ToDouble() const;
    bool ToBool() const { return ToInt() != 0; }
    Money ToMoney() const { return Money::FromUnits(ToInt()); }
    QString ToText() const;
    QDate ToDate() const { return QDate::fromString(ToText().left(10), Qt::ISODate); }
    QDateTime ToDateTime() const { return QDateTime::fromString(ToText(), Qt::ISODate); }

    bool operator==(const Value&) const = default;

private:
    std::variant<std::monostate, qint64, double, QString> content;
};

using Values = QList<Value>;
