#pragma once

#include "ar/ARReceipts.h"
#include "shared/window/Window.h"

class QTreeWidget;

// Takes back the receipts that the user highlights in the list of all.
class frmARVoidReceipts : public Window {
public:
    frmARVoidReceipts();

private:
    void Load();
    void VoidSelected();
    bool MayClose() override;

    QTreeWidget* list;
    ARReceiptVoids voids;
};
