#pragma once

#include "ar/ARReceipts.h"
#include "shared/window/MainWindow.h"

class QTreeWidget;

// Takes back the receipts that the user highlights in the list of all.
class frmARVoidReceipts : public Window {
public:
    frmARVoidReceipts();

private:
    void Load();
    void VoidSelected();
    void ShowVoided() { // so far, on the status line
        ShowOutcome({{voids.Receipts, "receipt", "voided", voids.Amount}});
    }
    bool MayClose() override;

    QTreeWidget* list;
    ARReceiptVoids voids;
};
