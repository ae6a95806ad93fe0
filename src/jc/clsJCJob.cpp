#include "jc/clsJCJob.h"

void clsJCJob::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Job"});
    layout.Index("ByName", {"Name"});
    layout.Totals({"Amount billed from T&M", "Removed invoices"});
}

const QList<QByteArray>& clsJCJob::MarkupNames() {
    static const QList<QByteArray> names{"Labor markup",     "Material markup",     "Subcontract markup",
                                         "Equipment markup", "Change order markup", "Other markup"};
    return names;
}

Money clsJCJob::OfCategories(const char* column) {
    return DataFile()
        .QueryValue(QStringLiteral("SELECT sum(%1) FROM %2 WHERE Job = ?")
                        .arg(QLatin1String(column), TableName("JC Categories")),
                    {Job()})
        .ToMoney();
}
