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
