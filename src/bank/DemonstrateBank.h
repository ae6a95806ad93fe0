#pragma once

// The bank statement of the last closed month has been reconciled; it needs the checks and receipts of the
// other modules.
void DemonstrateBank();
