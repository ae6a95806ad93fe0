/*
 * Both functions walk the chart of accounts: the first stops at the first sign of bookkeeping, the
 * second goes through to the end and appends one line for each faulty total.
 */
#include "conversion/Ledger.h"

#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"

bool HasLedger() {
    if (clsGLPosting().RecordCount() > 0) return true;
    clsGLAccount row;
    const ReadLock together(CompanyDatabase());
    for (const clsGLAccount& account : Each(row))
        for (int month = 0; month < clsGLAccount::MonthsKept; ++month)
            if (account.Balance(month)()) return true;
    return false;
}

void NameEmptyTotals(QStringList& leftOut) {
    clsGLAccount row;
    // A total numbered 500 that starts at 600 is named, one that starts at 500 isn't.
    for (const clsGLAccount& total : Each(row))
        if (total.AccountType() == u"T" && total.SubtotalFrom() > total.Account())
            leftOut << QStringLiteral("Total %1 %2 begins at account %3, above its own number, and comes to "
                                      "$0.00.  Please correct it.")
                           .arg(QString::number(total.Account()), total.Name(),
                                QString::number(total.SubtotalFrom()));
}
