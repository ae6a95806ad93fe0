#pragma once

#include <QDate>

// Accounts Payable of the demonstration company: first its vendors, then what they billed and were paid in each closed
// month, and at last this month's invoices, of which some wait for the process. A month before the ledger's first one
// tells what was owed when it began.
void BeginAP();
void DemonstrateAPMonth(const QDate& month);
void DemonstrateAP();
