#include "gl/GLLibrary.h"

#include "shared/values/RangeList.h"
#include "shared/values/Values.h"
#include <QStringList>

QString ReconcilesBank(const char* table, const char* accounts, const char* rows) {
    return QStringLiteral(
               R"((EXISTS (SELECT 1 FROM "%1" WHERE Cleared = 1 AND %3) )"
               R"(OR EXISTS (SELECT 1 FROM "Bank account" WHERE "Statement start date" IS NOT NULL AND %2)))")
        .arg(QLatin1String(table), QLatin1String(accounts), QLatin1String(rows));
}

int MonthsBetween(const QDate& month, const QDate& later) {
    return (later.year() - month.year()) * 12 + later.month() - month.month();
}

Money SignedAmount(const QString& typed, const QString& normalBalance) {
    const QString side = typed.trimmed().right(1).toUpper();
    const Money amount = AtoC(typed);
    const bool otherSide = (side == u"D" && normalBalance == u"C") || (side == u"C" && normalBalance == u"D");
    return otherSide ? -amount : amount;
}

QString NotIncluded(const QList<std::pair<const char*, int>>& waiting) {
    QStringList named;
    for (const auto& [what, count] : waiting)
        if (count) named << QStringLiteral("%1 (%2)").arg(QLatin1String(what)).arg(count);
    if (named.isEmpty()) return {};
    if (named.size() > 4) named[3].prepend(u'\n'); // on two lines of about the same length
    return QStringLiteral("Not included: unprocessed ") + named.join(QStringLiteral(", "));
}

bool AccountInList(const QString& list, int account) {
    return KeyInRangeList(list, QString::number(account), 0);
}

QString AccountRangeFormula(const QString& field, const QString& list) {
    QStringList tests;
    if (!list.trimmed().isEmpty())
        for (const CodeRange& range : ParseRangeList(list, 0))
            tests << (range.From == range.To ? QStringLiteral("x=%1").arg(range.From)
                                             : QStringLiteral("x in %1 to %2").arg(range.From, range.To));
    return QStringLiteral("NumberVar x:=%1; %2").arg(field, tests.join(QStringLiteral(" or ")));
}
