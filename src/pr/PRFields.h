#pragma once

#include "shared/data/Record.h"

// Kinds of fields that several payroll tables have.

inline QString UpperCase(const QString& text) {
    return text.trimmed().toUpper();
}

// The state that a pay item belongs to; "", for all states, is stored as "*".
class ItemState : public Field<QString> {
public:
    explicit ItemState(Record* record) : Field(record, "State", 2, Stored) { value = Stored({}); }
    using Field::operator=;

    QString operator()() const { return value == u"*" ? QString() : value; }
    QString Text() const override { return (*this)(); }

protected:
    void Clear() override {
        Field::Clear();
        value = Stored({});
    }

private:
    static QString Stored(const QString& state) {
        const QString code = UpperCase(state);
        return code.isEmpty() ? QStringLiteral("*") : code;
    }
};

// A figure of one card with its sums in the quarter and in the year, that card included.
enum Period { ThisCard, QuarterToDate, YearToDate };
const QList<QByteArray>& PeriodNames(const char* name); // "Sick pay", "QTD Sick pay", "YTD Sick pay"
