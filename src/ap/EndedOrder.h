#pragma once

#include "po/clsPOPending.h"

class clsAPInvoice;

// What becomes of a purchase order for which no more invoices are to come.

// The order becomes what is invoiced, counting the invoices that still wait for their process, and what stays open of
// its lines; it frees what else it has committed. Part of a transaction.
void TakeInvoiced(clsPOPending& order, const QMap<int, OrderBilling>& open = {});
// Does so as no more invoices will follow.
void EndOrder(clsPOPending& order);

// An order has ended with its last invoice, or when its rest was cancelled: what is ordered is what its invoices bill,
// those included that wait for their process. When one of them changes, each line follows:
// 1. Before that it is noted what is open of the line: what deleted invoices have billed, or what was ordered since.
// 2. A corrected invoice takes from it what it bills more than before, and one whose deletion is taken back all that it
//    bills.
// 3. A new invoice for the line closes all of it, also when it bills less: it stands for the deleted ones. Only what was
//    ordered since, in an order that is ticked as complete, stays open until it is billed. A credit closes nothing.
// 4. A deleted invoice adds what it had billed, at the price that holds without it. A deleted credit adds nothing, as
//    the goods stay.
// 5. Afterwards the line orders what the invoices bill and what is still open.
class EndedOrder {
public:
    explicit EndedOrder(const QString& number); // before the invoice is stored or removed; any order, or none
    void Enter(clsAPInvoice& invoice);          // a new one
    // An invoice that is corrected, or whose deletion is taken back; "former" is what it corrects.
    void Bill(clsAPInvoice& invoice, clsAPInvoice* former = nullptr);
    void Reopen(clsAPInvoice& deleted); // at the prices that hold without it
    void Follow();                      // afterwards

private:
    clsPOPending order; // without lines unless it has ended
    QMap<int, OrderBilling> open;
};
// Deleting the invoice that did so doesn't open the order again: says so.
void TellEndedOrder(const clsAPInvoice& invoice, const QString& title);
