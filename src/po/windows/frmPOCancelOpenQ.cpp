#include "po/OrderUpkeep.h"
#include "po/POMessages.h"
#include "po/windows/OrderRanges.h"
#include "shared/window/MainWindow.h"

namespace {

class frmPOCancelOpenQ : public Window {
public:
    frmPOCancelOpenQ() : Window(QStringLiteral("Purchase Order: Cancel Opened Quantities")) {
        QPushButton* process = Button("btnProcess", QStringLiteral("&Process"), [this] { Process(); });
        Button("btnCancel", QStringLiteral("&Cancel"), [this] { Reset(); });
        ExitButton("btnExit", QStringLiteral("&Exit"));
        SetDefault(process);
        Orders.Jobs.Changed = [process] { process->setFocus(); };
    }

private:
    void Process() {
        const auto ask = [](int orders) {
            return ::AskCarefully(
                QStringLiteral("Issuing this command will clear all Open Quantities for POs\nwhich meet "
                               "all your selection criteria. The processed POs  \nwill be marked as "
                               "completed. Do you wish to continue?") +
                    OrdersConcerned(orders),
                POTitle);
        };
        const int done = CancelOpenQuantities(Orders.Chosen(), ask);
        if (!done) return;
        ShowOutcome({{done, "purchase order", "completed"}});
        Reset();
    }
    void Reset() {
        Orders.Clear();
        Orders.Vendors.setFocus();
    }

    QLabel* Explanation = Body().Note(
        QStringLiteral("For issued purchase orders that will not be delivered in full.  They keep what is "
                       "invoiced, and the rest no longer counts against the budgets of the jobs."));
    OrderRanges Orders{Body()};
};

const Command cancel("mnuPOCancelQties", [] { OpenWindow<frmPOCancelOpenQ>(); });

} // namespace
