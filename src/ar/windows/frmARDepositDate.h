#pragma once

#include "shared/window/Window.h"

// Asks for the deposit date of receipts before they are entered.
class frmARDepositDate : public Window {
public:
    frmARDepositDate();

private:
    void OpenReceipts();

    QLabel* Prompt = Body().Note("Please enter deposit date");
    Entry& Date = Body().Date("dcDate", "Deposit date").IfBlank(ProcessingDate);
    QLabel* Notice = Body().Note({}, "txtStatus");
};
