#include "ap/windows/frmAPVoidCheck.h"

#include "ap/APCheckChanges.h"
#include "gl/GLBatch.h"
#include "shared/window/MainWindow.h"

frmAPVoidCheck::frmAPVoidCheck(APCheckChanges& changes)
    : Window(QStringLiteral("Void Checks")), Changes(changes) {
    StartPostingDate(Date, Warning);
    OKAndCancel([this] { return Process(); });
}

bool frmAPVoidCheck::Process() {
    if (!CheckPostingDate(Date.Date(), windowTitle())) {
        Date.Focus();
        return false;
    }
    if (!Accounts.Accepts()) return false;
    Changes.PostingDate = Date.Date();
    Changes.CashAccount = int(Accounts.Cash.Number());
    Changes.PayablesAccount = int(Accounts.Payables.Number());
    Changes.DiscountsAccount = int(Accounts.Discounts.Number());
    const WaitPointer wait;
    return Changes.Process() || Changes.IsOutdated;
}
