#pragma once

#include "shared/window/PickList.h"

// What to look for in a price list: "10*" begins with it, "*10" ends with it, all else contains it.
struct ItemSearch {
    QString Text;
    bool InCode = false; // else in the description
    bool Finds(const QString& code, const QString& description) const;
};

class frmPOSearch : public Window {
public:
    explicit frmPOSearch(ItemSearch& search);

private:
    Entry& Text = Body().Text("fldSearch", QStringLiteral("Search String")).Size(50);
    Entry& Where = Body().Options("optSearch", {QStringLiteral("Apply search to Item Code"),
                                                QStringLiteral("Apply search to Item Description")});
};

// Picks an item of a division, with the vendor's prices; or one of those that he has a price for.
class frmPOPickItems : public PickList {
public:
    // The item's code, or an empty text
    static QString Pick(const CodeContext& context, bool isPriced);

private:
    frmPOPickItems(const QString& caption, const QList<QStringList>& rows);
    bool searchAgain = false;
};
