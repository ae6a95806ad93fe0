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
        const int removed = RemovePaidHistory(Until.Date());
        if (removed < 0) return;
        Message(
            removed == 0
                ? QStringLiteral("There are no checks dated before %1 that can be removed.").arg(Until.Text())
            : removed == 1 ? QStringLiteral("1 record was deleted.")
                           : QStringLiteral("%1 records were deleted.").arg(removed));
        Close();
    }

    QLabel* Explanation = Body().Note(QStringLiteral(
        "Use this function to remove old paychecks from your Payroll History.  Removing these items will not "
        "affect your General Ledger balances or your job costs.  We recommend that you "
        "remove paychecks after the year has ended and all W-2s and other reports have been printed and "
        "distributed."));
    QLabel* Rules = Body().Note(
        QStringLiteral("Checks that the bank has not cleared, or that later payrolls need, stay.  Reports on "
                       "the removed time will be incomplete.  See \"Removing old payroll checks\" in the "
                       "help."));
    Entry& Until =
        Body().Date("dcDate", QStringLiteral("Remove checks paid on or before")).IfBlank(ProcessingDate);
};

const Command removeChecks("mnuRemovePR", [] { OpenWindow<frmRemovePRPaidItems>(); });

} // namespace
