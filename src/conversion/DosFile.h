#pragma once

#include "shared/values/Values.h"
#include <QVariant>

// The data files of the DOS version: a record a line, its fields separated by commas, texts in quotes.

// One record. Fields are counted from 1; one that is missing or empty is 0, "" or no date.
class DosRecord {
public:
    DosRecord(int position, const QByteArray& line);

    int Position() const { return position; } // in the file, from 1
    int Count() const { return int(fields.size()); }
    bool IsWhole(int count) const { return readable && Count() >= count; }

    QString Text(int field) const; // with its words capitalised
    double Number(int field) const;
    qint64 Whole(int field) const; // the nearest whole number
    int Account(int field) const { return Small(field); }
    int Small(int field) const; // held within an int
    Money Amount(int field) const;
    QDate Date(int field) const;

private:
    int position;
    bool readable = true; // every field without quotes is a number
    QList<QVariant> fields;
};

class DosFile {
public:
    // "GLEDGER" of company 12 is "GLEDGER.DA12".
    DosFile(const QString& folder, const QString& name, int company);

    QString Path;         // as it is told to the user
    QString Name() const; // without its folder
    bool IsPresent() const { return present; }
    bool IsEmpty() const { return lines.isEmpty(); }
    int Count() const { return int(lines.size()); }

    // All records; those that are damaged or have fewer fields are left out and named.
    QList<DosRecord> Records(int fields, QStringList& leftOut) const;
    DosRecord Line(int index) const { return {index + 1, lines.value(index)}; }
    DosRecord Values() const; // the whole file as one list, in which a line end separates too

private:
    bool present = false;
    QList<QByteArray> lines;
};

// The number MMDDYY. A day beyond the month's end is its last day; no date when it is none.
QDate DateFromMMDDYY(qint64 number);

// What the numbers of states stand for; "" for any other.
QString DosState(int number);

// An address of up to three free lines, the last of which names city, state and ZIP code. Once these are
// found they are taken out of the lines.
struct DosAddress {
    DosAddress(const QString& line1, const QString& line2, const QString& line3);
    std::array<QString, 3> Lines;
    QString City, State, Zip;

private:
    void Split();
};
