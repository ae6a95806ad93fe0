#include "ap/windows/frmAPVoidCheck.h"

#include "ap/APCheckChanges.h"
#include "gl/GLBatch.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QLabel>

frmAPVoidCheck::frmAPVoidCheck(APCheckChanges& changes)
    : Window(QStringLiteral("Void Checks")), Changes(changes) {
    const clsControlInfo& information = ControlInfo();
    Warning->setText(QStringLiteral("General Ledger postings created during this process will not be posted "
                                    "immediately.  The currently open GL month is %1/%2")
                         .arg(information.CurrentlyOpenMonth())
                         .arg(information.CurrentlyOpenYear()));
    Date.SetDate(information.SysDate());
    Date.Changed([this] { ShowWarning(); }).Check([this] {
        ShowWarning();
        return true;
    });
    ShowWarning();
    OKAndCancel([this] { return Process(); });
}

void frmAPVoidCheck::ShowWarning() {
    const QDate date = Date.Date();
    Warning->setVisible(date.isValid() && ControlInfo().IsInGLOpenMonth(date) != 1);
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
