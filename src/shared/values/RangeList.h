#pragma once

#include "shared/data/Value.h"
#include <QList>
#include <QString>

// "1, 5-9, 12, AAA-ZZZ": codes and ranges of codes as a user picks or types them. An empty list takes
// everything. Keys are put in key form of the width; width 0 stands for numbers, AsStored for names such as
// "Mary-Ann", which are compared as they are, but for blanks around them, and have no ranges; one with a comma
// stands in quotes.
constexpr int AsStored = -1;
struct CodeRange {
    QString From, To;
    bool operator==(const CodeRange&) const = default;
};
QStringList SplitRangeList(const QString& list); // into its items, as they are typed
QString RangeListItem(const QString& name);      // a name as an item of such a list
QList<CodeRange> ParseRangeList(const QString& list, int width);
QString ShownCode(const QString& code); // a number without the blanks that it is stored with
bool KeyInRangeList(const QString& list, const QString& key, int width);
QString RangeListLowestFrom(const QString& list, int width);
QString RangeListHighestTo(const QString& list, int width);

// A selection formula for reports: ({AP Vendors.Vendor} in "A" to "M" or {AP Vendors.Vendor} in ["X"]); ""
// for all.
QString RangeListToFormula(const QString& field, const QString& list, int width);

// An SQL condition with its values to bind; the text is "" for all and otherwise stands in parentheses.
struct SqlCondition {
    QString Text;
    Values Bound;
    SqlCondition& operator&=(const SqlCondition& other); // both; an empty one takes all
};
SqlCondition RangeListToSQL(const QString& column, const QString& list, int width);
// Single codes as one value to bind: "Employee IN (SELECT value FROM json_each(?))"
QString CodesForSQL(const QStringList& codes);
