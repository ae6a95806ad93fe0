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

Money clsJCJob::TotalBudget() {
    return DataFile()
        .QueryValue(
            QStringLiteral("SELECT sum(Budget) FROM %1 WHERE Job = ?").arg(TableName("JC Categories")),
            {Job()})
        .ToMoney();
}
