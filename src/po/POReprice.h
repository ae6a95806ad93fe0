#pragma once

#include "po/OrderUpkeep.h"
#include <optional>

// Gives pending purchase orders another vendor or other rates; what their items cost stays.
class POReprice {
public:
    QString Numbers;                                          // ranges; empty for all
    QString Vendor;                                           // empty: each order keeps its own
    std::optional<double> TaxRate, FreightRate, DiscountRate; // percent; without one each order keeps its own
    enum AuditTrails { Detail, None, Summary };
    int AuditTrail = None;

    QStringList Chosen() const;
    // The number of orders changed; when there are none, it has said why.
    int Run(const MayChangeOrders& ask = {}) const;
};
