#pragma once

#include "shared/window/Window.h"

// Asks when the waiting invoices and credit memos are posted, and processes them.
class frmARProcess : public Window {
public:
    frmARProcess();

private:
    void Process();
    void FollowDate(); // with what is told about it

    QLabel* Explanation = Body().Note(
        "This process will save all new invoices and credit memos as processed invoices, make changes to and "
        "deletions of existing invoices, and record any payments entered with these invoices.");
    QLabel* Waiting = Body().Note({}, "txtWaiting");
    Entry& Date = Body().Date("dcDate", "Posting date").IfBlank(ProcessingDate);
    QLabel* Months = Body().Note({}, "txtMonths");
    QLabel* Status = Body().Note({}, "txtStatus");
};
