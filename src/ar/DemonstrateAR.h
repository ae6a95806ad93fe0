#pragma once

#include <QDate>

// Accounts Receivable of the demonstration company: first its customers, then what they were billed and paid in each
// closed month, and at last this month's invoices, of which some wait to be processed. A month before the ledger's first
// one tells what they owed when it began.
void BeginAR(); // after the jobs
void DemonstrateARMonth(const QDate& month);
void DemonstrateAR();
