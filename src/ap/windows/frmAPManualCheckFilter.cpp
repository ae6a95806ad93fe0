#include "ap/windows/frmAPManualCheckFilter.h"

#include "ap/APLibrary.h"
#include "shared/clsControlInfo.h"
#include "shared/window/FormParts.h"

frmAPManualCheckFilter::frmAPManualCheckFilter(bool& onlyUnpaid, QString& jobs)
    : Window(QStringLiteral("Quick Checks Setup")), onlyUnpaid(onlyUnpaid), jobs(jobs) {
    const APSettings& settings = PayablesSettings();
    OnlyUnpaid.SetChecked(onlyUnpaid);
    Mode.SetIndex(settings.QuickCheckPaymentMode);
    DueDate.SetDate(settings.QuickCheckDueLimit);
    DiscountDate.SetDate(settings.QuickCheckDiscountLimit);
    (!DueDate.IsBlank() ? DueBy : !DiscountDate.IsBlank() ? DiscountBy : AnyDate).SetChecked(true);
    BelongTo(DueBy, DueDate);
    BelongTo(DiscountBy, DiscountDate);
    Jobs.SetList(jobs);
    OKAndCancel([this] { return Accept(); });
}

bool frmAPManualCheckFilter::Accept() {
    if (DueBy.IsChecked() && DueDate.IsBlank()) {
        return Refuse(
            QStringLiteral("You indicated that you want invoices before a certain date, but you did not fill "
                           "in a date."),
            DueDate);
    }
    if (DiscountBy.IsChecked() && DiscountDate.IsBlank()) {
        return Refuse(
            QStringLiteral("You indicated that you want invoices whose discount expires before a certain "
                           "date, but you did not fill in a date."),
            DiscountDate);
    }
    if (!Accounts.Accepts()) return false;
    onlyUnpaid = OnlyUnpaid.IsChecked();
    jobs = Jobs.List();
    APSettings& settings = PayablesSettings();
    settings.QuickCheckDueLimit = DueBy.IsChecked() ? DueDate.Date() : QDate();
    settings.QuickCheckDiscountLimit = DiscountBy.IsChecked() ? DiscountDate.Date() : QDate();
    settings.QuickCheckPaymentMode = APSettings::PaymentMode(Mode.Index());
    ProcessLock lock;
    QString reason;
    if (!ControlInfo().LockMe(lock, reason)) {
        Message(QStringLiteral("Could not access Control Information to save GL account numbers.\n%1")
                    .arg(reason));
        return true;
    }
    ControlInfo().Update([this](clsControlInfo& fresh) {
        APAccounts chosen = Accounts.Chosen();
        if (chosen.CashAccount) fresh.APCashAccount = chosen.CashAccount;
        chosen.Settle(fresh);
    });
    return true;
}
