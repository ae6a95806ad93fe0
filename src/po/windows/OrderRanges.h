#pragma once

#include "po/OrderUpkeep.h"
#include "po/POMessages.h"
#include "shared/window/ReportWindow.h"

// The buttons by which a process asks for the purchase orders that it takes. Each choice leads to the next
// one.
class OrderRanges {
public:
    // Of which orders the numbers are listed: 1 those that wait for their issue, 2 those issued, 0 all.
    explicit OrderRanges(Form& form, std::function<int()> whatPO = {})
        : Vendors(form.Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors,
                             [] { return CodeContext{.Module = CodeContext::PO, .Database = 1}; })),
          Numbers(form.Range("btnPOs", QStringLiteral("All PO&s"), Codes::PurchaseOrders,
                             [whatPO = std::move(whatPO)] {
                                 return CodeContext{.Module = CodeContext::PO,
                                                    .WhatPO = whatPO ? whatPO() : 0};
                             })),
          Jobs(form.Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs,
                          [] { return CodeContext{.Module = CodeContext::PO, .Database = 1}; })) {
        Vendors.Changed = [this] { Numbers.setFocus(); };
        Numbers.Changed = [this] { Jobs.setFocus(); };
    }
    OrderRanges(const OrderRanges&) = delete;
    OrderRanges& operator=(const OrderRanges&) = delete;

    OrderChoice Chosen() const {
        return {.Vendors = Vendors.List(), .Numbers = Numbers.List(), .Jobs = Jobs.List()};
    }
    void Clear() {
        for (RangeButton* button : {&Vendors, &Numbers, &Jobs}) button->SetList({});
    }

    RangeButton &Vendors, &Numbers, &Jobs;
};

// A rate in percent that a process gives to orders; left blank, each keeps its own.
inline auto NewRateText(int decimals) {
    return [decimals](const QString& text) {
        return text.trimmed().isEmpty()
                   ? QString()
                   : PercentageText(AsciiToPercentage(text, 999.99, -999.99, decimals), decimals);
    };
}

// For a question that a process asks before it changes that many.
inline QString OrdersConcerned(int count) {
    return count == 1 ? QStringLiteral("\n\nThis affects 1 purchase order.")
                      : QStringLiteral("\n\nThis affects %1 purchase orders.").arg(count);
}

// Asks before a process takes all purchase orders only because none were chosen.
inline MayChangeOrders AskForAll(bool areChosen, const QString& what) {
    return [areChosen, what](int orders) {
        return areChosen ||
               AskCarefully(
                   QStringLiteral("You chose no purchase orders, so all will be %1.  Continue?").arg(what) +
                       OrdersConcerned(orders),
                   POTitle);
    };
}
