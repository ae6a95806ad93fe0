#pragma once

#include "shared/Messages.h"
#include "shared/values/Money.h"
#include <QByteArray>
#include <QDate>
#include <QList>
#include <QStringList>

inline const QString SablecrestTitle = QStringLiteral("Convert from Sablecrest");

// A record or line of an older file. Columns count bytes from 1, both ends included; texts are trimmed.
class SourceRecord {
public:
    SourceRecord() = default;
    explicit SourceRecord(const QByteArray& bytes) : bytes(bytes) {}

    QString Text(int from, int to) const;
    QString Text(int column) const { return Text(column, column); }
    bool Is(int column, char letter) const { return bytes.mid(column - 1, 1) == QByteArray(1, letter); }
    double Number(int from, int to) const; // what the text begins with, else 0
    int Whole(int from, int to) const { return int(std::clamp(Number(from, to), -2e9, 2e9)); }
    Money Amount(int from, int to) const;
    QDate YearFirst(int from) const;  // "1999-07-31"
    QDate MonthFirst(int from) const; // "07/31/1999"

private:
    QByteArray bytes;
};

// A day that is too late in its month is the month's last one, a missing month or day the first.
QDate NearestDate(int year, int month, int day);

QString ClassOfDigit(const QString& digit); // "1" to "6" are the cost classes, all else is material

// The files of one company: its number is their extension. Problems that the user is asked about come while
// they are read, so before a module writes anything; "Cancel" there ends the whole conversion by Abandoned.
class SablecrestFiles {
public:
    SablecrestFiles(const QString& company, const QString& folder);

    bool Has(const QString& name) const;
    bool HasAll(const QStringList& names) const; // says which one is missing
    SourceRecord FirstLine(const QString& name) const;
    QList<SourceRecord> Lines(const QString& name) const; // none without the file
    // Records of that length, line end included. The task and the item tell the user what is read.
    QList<SourceRecord> Records(const QString& name, int length, const QString& task,
                                const QString& item) const;

private:
    QString Path(const QString& name) const { return folder + name + suffix; }
    QByteArray Content(const QString& name) const;

    QString folder, suffix;
};
