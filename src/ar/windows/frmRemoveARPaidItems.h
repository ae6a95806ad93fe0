#pragma once

#include "shared/window/Window.h"

// Removes old receipts with the invoices that they have paid.
class frmRemoveARPaidItems : public Window {
public:
    frmRemoveARPaidItems();

private:
    void Remove();

    QLabel* Purpose = Body().Note(
        "Use this function to remove old invoices and receipts from your Accounts Receivable master lists.  "
        "Removing these items will not affect your General Ledger balances or Job Cost Information in any "
        "way.  We recommend that you remove paid items once or twice a year, and never remove anything "
        "less than six months old.");
    Entry& Date = Body().Date("dcDate", "Remove items paid on or before").IfBlank(ProcessingDate);
    QLabel* Rules = Body().Note("All invoices on the receipts will be removed if:\n"
                                "  •  All payments for these invoices were paid before the cutoff date.\n"
                                "  •  There are no outstanding transactions against these invoices.\n"
                                "  •  The bank has cleared the receipts, if you reconcile bank statements.\n"
                                "  •  Contract Billing and T&M don't need these invoices any more.");
};
