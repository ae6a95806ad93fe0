#pragma once

#include <QStringList>
#include <optional>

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

// Whether a text from outside can stand for an amount: blank, or a number within the bounds.
bool IsAmount(const QString& text);

// The fields of an estimate's line that purchasing takes.
struct EstimateLine {
    QString Vendor, Category, Class, Item, Name, Quantity, Unit, Cost, Division;
};
// None: the line is damaged. Texts stand in double quotes and may hold commas.
std::optional<EstimateLine> EstimateFields(const QString& line);
