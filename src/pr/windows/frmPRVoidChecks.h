#pragma once

#include "pr/PayrollChecks.h"
#include "pr/windows/PayrollProcess.h"
#include "shared/window/Window.h"

class QTreeWidget;

// Voids the latest checks of employees.
class frmPRVoidChecks : public Window, public PayrollProcess {
public:
    frmPRVoidChecks();

private:
    QList<PayrollCheck> Chosen() const;
    void ProposeDate();
    void VoidChecks();

    QList<PayrollCheck> checks = ChecksToVoid(); // in the order of the list
    QTreeWidget* list;
    Entry* PostingDate;
};
