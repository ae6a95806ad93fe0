#pragma once

#include "shared/data/Value.h"
#include "shared/values/Values.h"
#include <limits>

struct sqlite3_stmt;
class Record;

// What a value means, whatever the database stores it as; reports format and compare by it.
enum class ValueKind { Text, Number, Money, Date, Time, YesNo };

// A column of a record class: holds its value, converts what is assigned and keeps it to its limits.
class FieldBase {
public:
    FieldBase(Record* record, const char* name);
    FieldBase(const FieldBase&) = delete;
    virtual ~FieldBase() = default;

    const char* Name() const { return name; }
    bool IsNull() const { return null; }   // nothing set since AddNew, or a blank date
    bool IsSet() const { return changed; } // set since the row was read or saved

    virtual QString Text() const = 0;               // as an entry field or grid cell shows it
    virtual void SetText(const QString& typed) = 0; // as typed there
    virtual Value Get() const = 0;                  // as the database stores it
    virtual void Set(const Value& stored) = 0;
    virtual Value Convert(const Value& key) const = 0; // a key value, in the form that this field stores

    virtual const char* SqlType() const = 0; // its column definition without the name
    virtual ValueKind Kind() const = 0;
    virtual bool IsAutoNumber() const { return false; }
    virtual int Size() const { return 0; } // characters of a text; 0: no limit

protected:
    friend class Record;
    virtual void Fetch(sqlite3_stmt* statement, int column) = 0;
    virtual void Bind(sqlite3_stmt* statement, int parameter) const = 0;
    virtual void Clear() = 0;

    const char* name;
    bool null = true;
    bool changed = false;
    bool added = false; // saved as a change to what the database then holds
};

struct Limits {
    double Minimum = 0, Maximum = 0; // both 0: none but the type's own
    int Decimals = 0;                // 0 for a fractional number: as given
};

// How each type is stored, shown and read.
template <class T> struct FieldType;

template <class T>
concept Numeric = std::is_same_v<T, quint8> || std::is_same_v<T, short> || std::is_same_v<T, int> ||
    std::is_same_v<T, double> || std::is_same_v<T, Money>;

// T: bool, quint8 (Byte), short (Integer), int (Long), double, Money, QDate or QDateTime; QString has its own
// below.
template <class T> class Field : public FieldBase {
public:
    Field(Record* record, const char* name, Limits limits = {}) : FieldBase(record, name), limits(limits) {}

    const T& operator()() const { return value; }
    Field& operator=(const T& newValue) {
        Take(FieldType<T>::Limit(newValue, limits));
        return *this;
    }
    Field& operator=(const Field& other) { return *this = other(); }
    // Adds to what the database holds when the row is saved, so that two users who add lose nothing. The work of
    // RunInTransaction must read the row itself before: it may start anew, and would add twice.
    void Add(const T& change) requires Numeric<T> {
        const bool continues = added || !changed;
        value = T(value + change);
        null = false;
        if (continues) {
            delta = added ? T(delta + change) : change;
            added = true;
        }
        changed = true;
    }

    QString Text() const override { return FieldType<T>::ToText(value, limits); }
    void SetText(const QString& typed) override { *this = FieldType<T>::FromText(typed, limits); }
    Value Get() const override { return FieldType<T>::ToValue(value); }
    void Set(const Value& stored) override { Take(FieldType<T>::FromValue(stored)); }
    Value Convert(const Value& key) const override {
        return FieldType<T>::ToValue(FieldType<T>::Limit(FieldType<T>::FromValue(key), limits));
    }
    const char* SqlType() const override { return FieldType<T>::SqlType; }
    ValueKind Kind() const override { return FieldType<T>::Kind; }

protected:
    void Take(const T& newValue) {
        value = newValue;
        null = FieldType<T>::IsBlank(value);
        changed = true;
        added = false;
        delta = {};
    }
    void Fetch(sqlite3_stmt* statement, int column) override {
        value = FieldType<T>::Fetch(statement, column);
        null = FieldType<T>::IsBlank(value);
        changed = added = false;
        delta = {};
    }
    void Bind(sqlite3_stmt* statement, int parameter) const override {
        FieldType<T>::Bind(statement, parameter, added ? delta : value);
    }
    void Clear() override {
        value = {};
        delta = {};
        null = true;
        changed = added = false;
    }

    T value{};
    T delta{};
    Limits limits;
};

// Text of at most so many characters; a form, such as Key<6>, is applied to all that is assigned or sought.
template <> class Field<QString> : public FieldBase {
public:
    using Form = QString (*)(const QString&);
    Field(Record* record, const char* name, int size = 0, Form form = nullptr)
        : FieldBase(record, name), size(size), form(form) {}

    const QString& operator()() const { return value; }
    Field& operator=(const QString& text) {
        value = Formed(text);
        null = false;
        changed = true;
        return *this;
    }
    Field& operator=(const char* text) { return *this = QString::fromUtf8(text); }
    Field& operator=(const Field& other) { return *this = other(); }

    QString Text() const override { return value; }
    void SetText(const QString& typed) override { *this = typed; }
    Value Get() const override { return value; }
    void Set(const Value& stored) override {
        value = stored.ToText();
        null = false;
        changed = true;
    }
    Value Convert(const Value& key) const override { return Formed(key.ToText()); }
    const char* SqlType() const override { return "TEXT NOT NULL DEFAULT '' COLLATE NOCASE"; }
    ValueKind Kind() const override { return ValueKind::Text; }
    int Size() const override { return size; }

protected:
    QString Formed(const QString& text) const {
        const QString formed = form ? form(text) : text;
        return size > 0 ? formed.left(size) : formed;
    }
    void Fetch(sqlite3_stmt* statement, int column) override;
    void Bind(sqlite3_stmt* statement, int parameter) const override;
    void Clear() override {
        value.clear();
        null = true;
        changed = false;
    }

    QString value;
    int size;
    Form form;
};

template <int width> QString Key(const QString& code) {
    return FormatKey(code, width);
}

// A number that the database gives to each new row and never uses again.
class AutoNumber : public Field<int> {
public:
    using Field<int>::Field;
    using Field<int>::operator=;
    const char* SqlType() const override { return "INTEGER PRIMARY KEY AUTOINCREMENT"; }
    bool IsAutoNumber() const override { return true; }
};

// Fields that are told apart by an index: balances, user fields, day slots.
template <class T> class FieldArray {
public:
    // The names must outlive the records: a static list of the class.
    template <class... Options>
    FieldArray(Record* record, const QList<QByteArray>& names, const Options&... options) {
        fields.reserve(size_t(names.size()));
        for (const QByteArray& name : names)
            fields.push_back(std::make_unique<Field<T>>(record, name.constData(), options...));
    }
    Field<T>& operator[](int index) { return *fields.at(size_t(index)); }
    const Field<T>& operator[](int index) const { return *fields.at(size_t(index)); }
    int Count() const { return int(fields.size()); }

private:
    std::vector<std::unique_ptr<Field<T>>> fields;
};

template <class T> struct NumberType {
    static Value ToValue(T value) { return Value(qint64(value)); }
    static T Limit(T value, const Limits& limits) {
        if (limits.Minimum == 0 && limits.Maximum == 0) return value;
        return T(std::clamp(double(value), limits.Minimum, limits.Maximum));
    }
    static T Held(qint64 number) {
        return T(std::clamp<qint64>(number, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
    }
    static T FromValue(const Value& value) { return Held(value.ToInt()); }
    static QString ToText(T value, const Limits&) { return QString::number(value); }
    static T FromText(const QString& text, const Limits&) { return Held(DigitsToNumber(text)); }
    static bool IsBlank(T) { return false; }
    static T Fetch(sqlite3_stmt* statement, int column) { return Held(FetchInt(statement, column)); }
    static void Bind(sqlite3_stmt* statement, int parameter, T value) {
        BindInt(statement, parameter, value);
    }
    static constexpr const char* SqlType = "INTEGER NOT NULL DEFAULT 0";
    static constexpr ValueKind Kind = ValueKind::Number;

    static qint64 FetchInt(sqlite3_stmt* statement, int column);
    static void BindInt(sqlite3_stmt* statement, int parameter, qint64 value);
};
template <> struct FieldType<quint8> : NumberType<quint8> {};
template <> struct FieldType<short> : NumberType<short> {};
template <> struct FieldType<int> : NumberType<int> {};
template <> struct FieldType<bool> : NumberType<bool> {
    static constexpr ValueKind Kind = ValueKind::YesNo;
    static bool FromValue(const Value& value) { return value.ToBool(); }
    static bool Limit(bool value, const Limits&) { return value; }
    static QString ToText(bool value, const Limits&) {
        return value ? QStringLiteral("Yes") : QStringLiteral("No");
    }
    static bool FromText(const QString& text, const Limits&) { return TextToBoolean(text); }
};
template <> struct FieldType<Money> {
    static Value ToValue(Money value) { return value; }
    static Money Limit(Money value, const Limits& limits) {
        value = value.Rounded(limits.Decimals ? limits.Decimals : 2);
        if (limits.Minimum != 0 || limits.Maximum != 0)
            return std::clamp(value, Money(limits.Minimum, 4), Money(limits.Maximum, 4));
        return std::clamp(value, Money::FromCents(-99999999999), Money::FromCents(99999999999));
    }
    static Money FromValue(const Value& value) { return value.ToMoney(); }
    static QString ToText(Money value, const Limits& limits) {
        return value.ToText(QStringLiteral("$"), limits.Decimals ? limits.Decimals : 2);
    }
    static Money FromText(const QString& text, const Limits& limits) {
        return AtoC(text, limits.Decimals ? limits.Decimals : 2);
    }
    static bool IsBlank(Money) { return false; }
    static Money Fetch(sqlite3_stmt* statement, int column) {
        return Money::FromUnits(NumberType<int>::FetchInt(statement, column));
    }
    static void Bind(sqlite3_stmt* statement, int parameter, Money value) {
        NumberType<int>::BindInt(statement, parameter, value.Units());
    }
    static constexpr const char* SqlType = "INTEGER NOT NULL DEFAULT 0";
    static constexpr ValueKind Kind = ValueKind::Money;
};
template <> struct FieldType<double> {
    static Value ToValue(double value) { return value; }
    static double Limit(double value, const Limits& limits);
    static double FromValue(const Value& value) { return value.ToDouble(); }
    static QString ToText(double value, const Limits& limits);
    static double FromText(const QString& text, const Limits&) { return TextToDouble(text); }
    static bool IsBlank(double) { return false; }
    static double Fetch(sqlite3_stmt* statement, int column);
    static void Bind(sqlite3_stmt* statement, int parameter, double value);
    static constexpr const char* SqlType = "REAL NOT NULL DEFAULT 0";
    static constexpr ValueKind Kind = ValueKind::Number;
};
template <> struct FieldType<QDate> {
    static Value ToValue(const QDate& value) { return value; }
    static QDate Limit(const QDate& value, const Limits&) { return value; }
    static QDate FromValue(const Value& value) { return value.ToDate(); }
    static QString ToText(const QDate& value, const Limits&) { return DateText(value); }
    static QDate FromText(const QString& text, const Limits&) { return ParseDateEntry(text); }
    static bool IsBlank(const QDate& value) { return !value.isValid(); }
    static QDate Fetch(sqlite3_stmt* statement, int column);
    static void Bind(sqlite3_stmt* statement, int parameter, const QDate& value);
    static constexpr const char* SqlType = "TEXT";
    static constexpr ValueKind Kind = ValueKind::Date;
};
template <> struct FieldType<QDateTime> {
    static Value ToValue(const QDateTime& value) { return value; }
    static QDateTime Limit(const QDateTime& value, const Limits&) { return value; }
    static QDateTime FromValue(const Value& value) { return value.ToDateTime(); }
    static QString ToText(const QDateTime& value, const Limits&) {
        return value.isValid() ? value.toString(QStringLiteral("MM/dd/yyyy hh:mm")) : QString();
    }
    static QDateTime FromText(const QString& text, const Limits&) {
        return ParseDateEntry(text).startOfDay();
    }
    static bool IsBlank(const QDateTime& value) { return !value.isValid(); }
    static QDateTime Fetch(sqlite3_stmt* statement, int column);
    static void Bind(sqlite3_stmt* statement, int parameter, const QDateTime& value);
    static constexpr const char* SqlType = "TEXT";
    static constexpr ValueKind Kind = ValueKind::Time;
};
