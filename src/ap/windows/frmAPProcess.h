#pragma once

#include "ap/windows/PostingAccounts.h"
#include "shared/window/Window.h"

// Asks when and to which accounts the waiting invoices are posted, and processes them.
class frmAPProcess : public Window {
public:
    frmAPProcess();

private:
    void Process();
    bool HoldsEntry() override;

    QLabel* Waiting = Body().Note({}, "txtWaiting");
    Entry& Date = Body().Date("dcDate", QStringLiteral("Posting date")).IfBlank(ProcessingDate);
    QLabel* Months = Body().Note({}, "txtMonths");
    PostingAccounts Accounts{*this, Body(), PostingAccounts::OfInvoices};
    QLabel* Warning = Body().Warning("txtWarning");
    QPushButton* btnOK;
};
