#pragma once

#include <QString>

// What would lose a job, or one of its categories, by its deletion: unpaid invoices, paid ones whose
// retainage is still owed, open orders, contracts and entries that wait. A paragraph for the question that is
// asked before; empty without any.
QString JobUse(const QString& job, const QString& category = {});

// The same for a vendor: his open orders
QString VendorUse(const QString& vendor);

// A module tells of its own rows. The query names those of job ?1, and of its category ?2 unless that is blank:
//
//     static const UsesJobs orders(UsesJobs::OpenOrders, R"(SELECT trim(Number) FROM … WHERE Job = ?1 AND …)");
struct UsesJobs {
    enum Kinds { UnpaidInvoices, HeldRetainage, OpenOrders, Contracts, WaitingEntries };
    UsesJobs(Kinds kind, const char* query);
};
