#include "jc/BilledCosts.h"

#include "jc/clsJCDetail.h"

static QStringList KeyOf(const clsJCDetail& cost) {
    return {cost.Job(), cost.Category(), cost.Class(), cost.Vendor(), cost.Invoice()};
}

void BilledCosts::Note(const clsJCDetail& cost) {
    clsJCDetail stored;
    if (stored.Read("=", cost.Job(), cost.Category(), cost.Class(), cost.Vendor(), cost.Invoice()) &&
        stored.Billed())
        before.try_emplace(KeyOf(stored), stored.Amount());
}

void BilledCosts::Note(const clsJCDetail& stored, const clsJCDetail& now) {
    if (stored.Billed()) before[KeyOf(now)] += stored.Amount(); // one may take the key of another that goes
}

void BilledCosts::Tell(const QString& run, const QString& title, int flags) const {
    constexpr int most = 15; // in one message
    QStringList changes;
    clsJCDetail cost;
    for (const auto& [key, amount] : before) {
        // One that has gone and come back is a new one, which will be billed.
        const bool isBilled = cost.Read("=", key[0], key[1], key[2], key[3], key[4]) && cost.Billed();
        const Money change = (isBilled ? cost.Amount() : Money()) - amount;
        if (change)
            changes << QStringLiteral("Job %1, category %2, class %3: %4%5")
                           .arg(key[0].trimmed(), key[1].trimmed(), key[2],
                                change > Money() ? QStringLiteral("+") : QString(), change.ToText());
    }
    for (qsizetype i = 0; i < changes.size(); i += most)
        AppMsgBox(QStringLiteral("%1 changed costs that were already billed to the customer:\n\n%2\n\nType "
                                 "each change, with its sign, as a line of that class on the job's next T&M "
                                 "invoice.")
                      .arg(run, changes.mid(i, most).join(u'\n')),
                  flags, title);
}
