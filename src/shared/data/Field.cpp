/*
 * Carries field values between SQLite statements and typed record members: Fetch reads a result
 * column, Bind fills a statement parameter. SQLite counts columns from 0 but parameters from 1.
 * Text and both date types go through the same two UTF-8 helpers, so dates are stored as ISO text.
 */
#include "shared/data/Field.h"

#include "shared/data/Record.h"
#include <sqlite3.h>

namespace {

QString FetchText(sqlite3_stmt* statement, int column) {
    return QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement, column)),
                             sqlite3_column_bytes(statement, column));
}

void BindText(sqlite3_stmt* statement, int parameter, const QString& value) {
    const QByteArray text = value.toUtf8();
    // SQLITE_TRANSIENT makes SQLite copy the bytes at once, as the buffer dies when this function
    // returns.
    sqlite3_bind_text(statement, parameter, text.constData(), int(text.size()), SQLITE_TRANSIENT);
}

} // namespace

// The record keeps the field's address, in order of construction, so a field must not move
// afterwards.
FieldBase::FieldBase(Record* record, const char* name) : name(name) {
    record->fields.push_back(this);
}

// A NULL column arrives as empty text with null cleared, and Bind writes empty text back, not
// NULL.
void Field<QString>::Fetch(sqlite3_stmt* statement, int column) {
    value = FetchText(statement, column);
    null = changed = false;
}

void Field<QString>::Bind(sqlite3_stmt* statement, int parameter) const {
    BindText(statement, parameter, value);
}

template <class T> qint64 NumberType<T>::FetchInt(sqlite3_stmt* statement, int column) {
    return sqlite3_column_int64(statement, column);
}
template <class T> void NumberType<T>::BindInt(sqlite3_stmt* statement, int parameter, qint64 value) {
    sqlite3_bind_int64(statement, parameter, value);
}
// The bodies above are visible only here, so a further number type needs its own line to link.
template struct NumberType<quint8>;
template struct NumberType<short>;
template struct NumberType<int>;
template struct NumberType<bool>;

double FieldType<double>::Limit(double value, const Limits& limits) {
    // Two zeros mean no limits; otherwise Minimum must not exceed Maximum, as std::clamp requires.
    if (limits.Minimum != 0 || limits.Maximum != 0) value = std::clamp(value, limits.Minimum, limits.Maximum);
    return limits.Decimals ? FNR(value, limits.Decimals) : value;
}
QString FieldType<double>::ToText(double value, const Limits& limits) {
    // With 2 decimals 1.5 gives "1.50"; with 0, which means unrounded, it gives "1.5".
    return limits.Decimals ? QString::number(value, 'f', limits.Decimals) : QString::number(value, 'g', 12);
}
double FieldType<double>::Fetch(sqlite3_stmt* statement, int column) {
    return sqlite3_column_double(statement, column);
}
void FieldType<double>::Bind(sqlite3_stmt* statement, int parameter, double value) {
    sqlite3_bind_double(statement, parameter, value);
}

QDate FieldType<QDate>::Fetch(sqlite3_stmt* statement, int column) {
    if (sqlite3_column_type(statement, column) != SQLITE_TEXT) return {};
    // Cuts off a time part: "2024-03-05T14:30:00" is read as 2024-03-05.
    return QDate::fromString(FetchText(statement, column).left(10), Qt::ISODate);
}
// An invalid date is stored as NULL, which Fetch turns back into an invalid one.
void FieldType<QDate>::Bind(sqlite3_stmt* statement, int parameter, const QDate& value) {
    if (value.isValid())
        BindText(statement, parameter, value.toString(Qt::ISODate));
    else
        sqlite3_bind_null(statement, parameter);
}

QDateTime FieldType<QDateTime>::Fetch(sqlite3_stmt* statement, int column) {
    if (sqlite3_column_type(statement, column) != SQLITE_TEXT) return {};
    return QDateTime::fromString(FetchText(statement, column), Qt::ISODate);
}
// Qt::ISODate writes whole seconds, so milliseconds are lost.
void FieldType<QDateTime>::Bind(sqlite3_stmt* statement, int parameter, const QDateTime& value) {
    if (value.isValid())
        BindText(statement, parameter, value.toString(Qt::ISODate));
    else
        sqlite3_bind_null(statement, parameter);
}
