#include "po/OrderUpkeep.h"
#include "shared/window/MainWindow.h"

namespace {

class frmPORebuildLog : public Window {
public:
    frmPORebuildLog() : Window(QStringLiteral("Purchase Order: Rebuild PO Number Log")) {
        SetDefault(Button("btnRebuild", QStringLiteral("&Rebuild"), [this] {
            if (RebuildNumberLog()) ShowStatus(QStringLiteral("The PO Number Log was rebuilt."));
            Close();
        }));
        ExitButton("btnCancel", QStringLiteral("&Cancel"));
    }

private:
    QLabel* Explanation =
        Body().Note(QStringLiteral("Corrects the list of purchase order numbers and the totals of all "
                                   "purchase orders.  Those without lines are deleted."));
};

const Command rebuild("mnuPORebuildLog", [] { OpenWindow<frmPORebuildLog>(); });

} // namespace
