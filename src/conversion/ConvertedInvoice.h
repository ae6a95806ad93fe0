#pragma once

#include "shared/values/Money.h"

class clsAPInvoice;
class clsARInvoice;

// Brings a payables invoice of older books, whole in memory, to what checks, changes and voids rely on, and
// finds out whether it is paid. It is given
//
// - its totals, with retainage, discount and withholdings,
// - its lines, with the amounts as they were billed or without the retainage already,
// - its payments: the cash and the discount of each check,
// - in the payments of its lines what a check paid on each, by any measure. Where there are none the check is
//   spread over the lines.
//
// False when the lines with an account fit neither the invoice's gross nor its net: they then stay as they
// are.
bool SettleConvertedInvoice(clsAPInvoice& invoice);

// Writes to the jobs what checks have paid of the invoice. Job cost may know checks that are gone, so only what it
// lacks is added.
void AddPaymentsToJobs(clsAPInvoice& invoice);

// Who enters what older books say was received
inline const QString Converter = QStringLiteral("CONVERT");

// Records what the customer had paid by a receipt of the invoice's date.
void AddConvertedReceipt(clsARInvoice& invoice, Money amount, bool cleared);

// What an invoice's headers say was paid, and the payments on file lack, since their checks or receipts are
// gone. Amounts paid on credit memos are negative; those of an invoice under the same number don't make up for
// them.
class FormerPayments {
public:
    void Tell(Money paid) { Of(paid) += paid; }
    void Find(Money onFile) { Of(onFile) -= onFile; }
    Money Missing() const { return std::max(invoices, Money()) + std::min(memos, Money()); }

private:
    Money& Of(Money amount) { return amount < Money() ? memos : invoices; }
    Money invoices, memos;
};
