#pragma once

#include <QMap>
#include <QStringList>

// Brings a vendor's price list from an estimate export into the catalog: each line its division, item and
// price, and the cost category of the job. All of the file is taken or nothing.
struct PriceImport {
    QString File;
    QString Job;
    QString Divisions;               // a line's division must occur in this text; empty: all
    QString Items, Vendors, Classes; // range lists
    bool UpdatePrices = false;       // of vendors that have the item already

    enum Result { Imported, VendorMissing, Failed }; // said to the user
    Result Run() const;
};

QString EstimateFolder(); // where such files are looked for first

// An item of an estimate: the fields that purchasing takes.
struct EstimateLine {
    QString Vendor, Category, Class, Item, Name, Quantity, Unit, Cost, Division;
    bool IsWhole = true;

    static EstimateLine Read(const QString& line); // with what it has when it isn't whole
    QString Problem() const;                       // why it can't be taken; empty when it can
    QString At(const QString& place) const;        // "Line 3, item STUD", for messages
};
// Says which items have vendors that are not on file: the vendors, each with its items as At names them.
QStringList OfUnknownVendors(const QMap<QString, QStringList>& items);
