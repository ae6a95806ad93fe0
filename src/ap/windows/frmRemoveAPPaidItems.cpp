#include "ap/RemovePaidItems.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"
#include <QLabel>

namespace {

class frmRemoveAPPaidItems : public Window {
public:
    frmRemoveAPPaidItems() : Window(QStringLiteral("Remove Accounts Payable Paid Items")) {
        Explanation->setMinimumWidth(fontMetrics().averageCharWidth() * 70);
        Until.SetDate(ControlInfo().SysDate().addMonths(-6));
        SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Remove(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }

private:
    void Remove() {
        if (Until.Date() > ControlInfo().SysDate().addDays(-180)) {
            Message(QStringLiteral("You can't remove invoices less than six months old."));
            return Until.Focus();
        }
        // The year end takes the new year's checks from the books out of the totals of the year before.
        if (const int year = ControlInfo().CurrentPurchasingYear(); year && Until.Date().year() > year) {
            Message(QStringLiteral("The vendor year end of %1 has not been done yet.  Until then only items "
                                   "paid by 12/31/%1 can be removed.")
                        .arg(year));
            return Until.Focus();
        }
        if (Message(QStringLiteral("Please confirm that you want to remove all invoices and checks paid on "
                                   "or before %1")
                        .arg(Until.Text()),
                    OKCancel | InformationIcon | SecondButtonDefault) != AnswerOK)
            return;
        const int removed = RemovePaidItems(Until.Date());
        if (removed < 0) return;
        Message(QStringLiteral("%1 invoices removed.").arg(removed), OKOnly);
        Close();
    }

    QLabel* Explanation = Body().Note(QStringLiteral(
        "Use this function to remove old invoices and checks from your Accounts Payable master lists.  "
        "Removing these items will not affect your General Ledger balances or the costs of your jobs.  We "
        "recommend that you remove paid items once or twice a year, and never remove anything less than six "
        "months old."));
    QLabel* Reports = Body().Note(
        QStringLiteral("Reports on that time will be incomplete.  Print these first:\n•  \"Workers "
                       "Compensation Analysis\" and \"General Liability Analysis\", for your insurance "
                       "auditor\n•  \"Detail Report\" of Job Cost, which loses these invoices' descriptions "
                       "and payment dates\n•  \"Payables Journal\" and \"Check Register\""));
    QLabel* Rules = Body().Note(QStringLiteral(
        "All invoices on the checks will be removed if:\n•  All payments for these invoices were paid before "
        "the cutoff date.\n•  There are no outstanding transactions against these invoices.\n•  The bank has "
        "cleared the checks, if you reconcile bank statements."));
    Entry& Until =
        Body().Date("dcDate", QStringLiteral("Remove items paid on or before")).IfBlank(ProcessingDate);
};

const Command removePaid("mnuRemoveAP", [] { OpenWindow<frmRemoveAPPaidItems>(); });

} // namespace
