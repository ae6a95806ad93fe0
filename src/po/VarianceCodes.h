#pragma once

#include "shared/values/Money.h"
#include <QList>
#include <QMap>

// Codes of remarks and variances, with those that the user has added on the spot: they are stored only with
// what carries them.
class RemarkCodes {
public:
    bool Has(int type, const QString& code) const;
    void Add(int type, const QString& code, const QString& text);
    void Save(); // part of a transaction
    void Clear() { added.clear(); }

private:
    QMap<std::pair<int, QString>, QString> added;
};

// Lines of an order that have the same reason and resolution for their variances.
struct VarianceGroup {
    QString Number, Vendor, Description, Reason, Resolution;
    QList<int> Lines;
    Money Amount;
};
QList<VarianceGroup> VarianceGroups(); // of all orders

// Gives the lines the codes of their groups, where those are not blank, and stores codes that were added.
bool SaveVarianceCodes(const QList<VarianceGroup>& groups, RemarkCodes& codes);
