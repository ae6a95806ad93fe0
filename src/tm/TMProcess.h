#pragma once

#include "tm/clsTMInvoice.h"

bool HasUnprocessedTMInvoice();

// Makes every invoice that waits a pending receivables invoice, marks its costs as billed and counts it as
// billed on its job. One that receivables could not post, or of which a cost has changed or gone, is named and
// goes on waiting.
struct TMRun {
    bool Process();        // false, said with the reason, when all was undone
    QStringList Processed; // the numbers, in key form
    Money Billed;          // by them
};
void PrintTMRun(const QStringList& numbers); // on the printer

// Removes the invoices from the first number to the last that have been paid, with their receivables invoices
// where the receipts pay nothing else. The number removed, or -1 when that failed. The question is asked once it is
// known how many they are, and on which date the latest was written or paid.
int RemoveTMInvoices(const QString& first, const QString& last,
                     const std::function<bool(int invoices, const QDate& latest)>& ask = {});
