#pragma once

#include <QString>

// What would lose a job, or one of its categories, by its deletion: unpaid invoices, open orders, contracts
// and entries that wait. A paragraph for the question that is asked before; empty without any.
QString JobUse(const QString& job, const QString& category = {});

// The same for a vendor: his open orders
QString VendorUse(const QString& vendor);
