#include "po/clsPORemaining.h"

#include "jc/clsJCCategory.h"
#include "po/clsPOPending.h"

static void Add(clsPOPending& order, int sign) {
    const auto signedAmount = [sign](Money amount) { return sign < 0 ? -amount : amount; };
    const bool wasIssued = order.DateIssued().isValid();
    clsPORemaining remaining(order.DataFile());
    remaining.Schema(order.Schema());
    for (const clsPOPendingLine& line : order.Lines()) {
        const Money open = order.IsComplete() ? Money() : line.Committed(),
                    variance = wasIssued ? line.VarianceAmount() : Money();
        if (line.Category().isEmpty() || !(open || line.NetInvoiced() || variance)) continue;
        if (!remaining.Read("=", order.Job(), line.Category())) {
            remaining.AddNew();
            remaining.Job = order.Job();
            remaining.Category = line.Category();
        }
        remaining.ActualIssued.Add(signedAmount(line.NetInvoiced() + open));
        remaining.ActualInvoiced.Add(signedAmount(line.NetInvoiced()));
        remaining.ActualVariance.Add(signedAmount(variance));
        if (remaining.HasWholeKey()) remaining.Save();
    }
}

void Release(clsPOPending& order) {
    Add(order, -1);
}

void Commit(clsPOPending& order) {
    Add(order, 1);
}

void CommitAll(Database& database, const QByteArray& schema) {
    clsPORemaining remaining(database);
    remaining.Schema(schema);
    for (clsPORemaining& row : Each(remaining)) row.Delete();
    clsPOPending order(database);
    order.Schema(schema);
    for (clsPOPending& row : Each(order)) Commit(row);
}

QMap<QString, Money> AddedByIssue(clsPOPending& order) {
    QMap<QString, Money> added;
    for (const clsPOPendingLine& line : order.Lines())
        added[line.Category()] += order.IsComplete() ? Money() : line.OpenNet() - line.Committed();
    return added;
}

Money RemainingBudgets::Ordered(const QString& job, const QString& category) {
    clsPORemaining orders;
    orders.Read("=", job, category);
    return orders.ActualIssued() - orders.ActualInvoiced();
}

Money RemainingBudgets::Available(const QString& job, const QString& category) const {
    clsJCCategory planned;
    planned.Read("=", job, category);
    return planned.Budget() - planned.Actual() - Ordered(job, category) - Retainage.Of(job, category);
}
