#pragma once

#include <QString>

// Lets the user choose one of a customer's invoices, or of the templates of recurring ones: its number, ""
// when cancelled. An empty list is said.
QString PickARInvoice(const QString& customer);
QString PickARRecurringInvoice(const QString& customer);
