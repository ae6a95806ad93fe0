#pragma once

#include <QDate>

// Removes the checks dated until then together with the invoices that they paid; gives the number of
// invoices, -1 when it failed and nothing was removed. An invoice goes only with all checks that paid it, a
// check only with all its invoices. So both stay when a later check paid the invoice too, when something of
// it is unpaid or held back, or when a change of it waits for the process. When the company reconciles its bank
// statements, checks that the bank has not cleared stay too.
int RemovePaidItems(const QDate& until);

class clsAPInvoice;

// Whether a new invoice may be entered. When one of its number and amount was paid and has been removed since, the
// user is asked.
bool MayComeAgain(const clsAPInvoice& invoice, const QString& title);
