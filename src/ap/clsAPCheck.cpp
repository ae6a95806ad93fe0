#include "ap/clsAPCheck.h"

void clsAPCheck::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Check"});
    layout.Index("ByVendor", {"Vendor", "Check"});
    layout.Index("ByDate", {"Date", "Check"});
}

QList<int> clsAPCheck::ListUnprinted() {
    QList<int> numbers;
    for (const Values& row : DataFile().Query(
             QStringLiteral(
                 "SELECT \"Check\" FROM %1 WHERE Printed = 0 AND Amount > 0 AND Vendor <> '' ORDER BY 1")
                 .arg(TableName())))
        numbers.append(int(row[0].ToInt()));
    return numbers;
}
