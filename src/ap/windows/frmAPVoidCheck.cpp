#include "ap/windows/frmAPVoidCheck.h"

#include "ap/APCheckChanges.h"
#include "gl/GLBatch.h"

frmAPVoidCheck::frmAPVoidCheck(APCheckChanges& changes)
    : Window(QStringLiteral("Void Checks")), Changes(changes) {
    QDate latest; // a check that is dated ahead is taken back in the same month
    for (const APCheckChanges::Check& check : std::as_const(changes.Voids))
        latest = std::max(latest, check.Date);
    StartPostingDate(Date, Warning, latest);
    const int cash = changes.CashOfVoids();
    SeveralAccounts->setVisible(!cash);
    Accounts.ShowCashOfChecks(cash);
    OKAndCancel([this] { return Process(); });
}

bool frmAPVoidCheck::Process() {
    if (!CheckPostingDate(Date.Date(), windowTitle())) {
        Date.Focus();
        return false;
    }
    if (!Accounts.Accepts()) return false;
    Changes.PostingDate = Date.Date();
    static_cast<APAccounts&>(Changes) = Accounts.Chosen();
    return Changes.Process() || Changes.IsOutdated;
}
