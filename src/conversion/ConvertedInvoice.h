#pragma once

class clsAPInvoice;

// Brings a payables invoice of older books, whole in memory, to what checks, changes and voids rely on, and
// finds out whether it is paid. It is given
//
// - its totals, with retainage, discount and withholdings,
// - its lines, with the amounts as they were billed or without the retainage already,
// - its payments: the cash and the discount of each check,
// - in the payments of its lines what a check paid on each, by any measure. Where there are none the check is
//   spread over the lines.
//
// Without any payment it keeps the mark Paid that it was given: what paid it may be long gone.
//
// False when the lines with an account fit neither the invoice's gross nor its net: they then stay as they
// are.
bool SettleConvertedInvoice(clsAPInvoice& invoice);
