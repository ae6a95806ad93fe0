#include "pr/RemovePaidHistory.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"

namespace {

class frmRemovePRPaidItems : public Window {
public:
    frmRemovePRPaidItems() : Window(QStringLiteral("Remove Payroll Checks")) {
        Until.SetDate(QDate(ControlInfo().SysDate().year() - 1, 12, 31));
        SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Remove(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }

private:
    void Remove() {
        if (Until.Date().year() >= ControlInfo().SysDate().year()) {
            Message(QStringLiteral("You can't remove checks written this year."));
            return Until.Focus();
        }
        if (Message(QStringLiteral("Confirm that you want to remove all checks paid on or before %1")
                        .arg(Until.Text()),
                    OKCancel | InformationIcon | SecondButtonDefault) != AnswerOK)
            return;
        int removed = 0;
        {
            const WaitPointer wait;
            removed = RemovePaidHistory(Until.Date());
        }
        if (removed < 0) return;
        Message(removed == 0   ? QStringLiteral("There are no checks dated before %1").arg(Until.Text())
                : removed == 1 ? QStringLiteral("1 record was deleted.")
                               : QStringLiteral("%1 records were deleted.").arg(removed));
        Close();
    }

    QLabel* Explanation = Body().Note(QStringLiteral(
        "Use this function to remove old paychecks from your Payroll History.  Removing these items will not "
        "affect your General Ledger balances or your job costs.  We recommend that you "
        "remove paychecks after the year has ended and all W-2s and other reports have been printed and "
        "distributed."));
    QLabel* Rules = Body().Note(QStringLiteral(
        "These checks stay:\n"
        "•  Checks that the bank has not cleared, once you reconcile your statements.\n"
        "•  Checks with a deduction or pay whose cutoff is never reset, since it counts them.\n"
        "•  Checks for a pay period with an item for one period only that somebody is still to get, or with "
        "a voided check that was not written anew.\n"
        "•  Each active employee's checks for the last period that a payroll has paid him, and for later "
        "ones, since his next pay goes by them.  If he was paid ahead, they stay from the last period of the "
        "others on.\n\n"
        "Reports on the time that is removed are incomplete from then on, and job cost reports lack the "
        "payment dates of its labor."));
    Entry& Until =
        Body().Date("dcDate", QStringLiteral("Remove checks paid on or before")).IfBlank(ProcessingDate);
};

const Command removeChecks("mnuRemovePR", [] { OpenWindow<frmRemovePRPaidItems>(); });

} // namespace
