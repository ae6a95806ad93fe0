#pragma once

#include "po/clsPOPending.h"

class clsAPInvoice;
class clsAPLine;
class clsAPVendor;

// What the invoices that wait for their process will change in what is billed, by the numbers of the order's lines
QMap<int, OrderBilling> WaitingBilling(const QString& order, Database& database = CompanyDatabase(),
                                       const QByteArray& schema = "main");

// How much of a purchase order a new invoice bills, while the user decides it: at first all that is open.
class APOrderInvoice {
public:
    explicit APOrderInvoice(const QString& order);

    clsPOPending Order; // without a number when it is missing
    struct Item {
        const clsPOPendingLine* Ordered;
        OrderBilling Billed; // with what waits for its process
        double Open = 0;     // what that leaves, perhaps less than nothing
        Money Rest;          // the same as an amount, where amounts decide
        double Quantity = 0;
        Money Amount;
        bool IsChosen() const { return FNR(Quantity, 2) != 0 || Amount; } // else the invoice leaves it out
    };
    QList<Item> Items; // one for each line of the order
    Money SalesTax, Freight;
    bool IsLast = false; // the order is complete with it

    static void SetQuantity(Item& item, double quantity); // the amount follows
    static void SetAmount(Item& item, Money amount);      // the quantity follows

    Money Billed() const; // by the items
    Money Total() const { return Billed() + SalesTax + Freight; }
    Money ProposedSalesTax();
    Money ProposedFreight();
    // An invoice's own part of the freight, but no more than what is due by now and was not billed. The same for
    // goods that go back.
    Money OpenFreight(Money own, Money due) const;

    // Makes the new invoice, begun with its vendor and date, bill this. The amounts are signed as they are
    // stored: below zero for goods that go back.
    void Fill(clsAPInvoice& invoice, const clsAPVendor& vendor);

    // What an invoice was drawn on, by the numbers of the order's lines
    struct Line {
        QString Name;
        double Open;
        Money Rest, UnitCost;
    };
    using Lines = QMap<int, Line>;
    Lines Billable() const;
    // Why an invoice that was drawn then may not bill its lines now, as others have, nor end the order, if it
    // is the last, as they have ordered more: one text for each line.
    static QStringList Changes(const Lines& then, clsAPInvoice& invoice, bool isLast);
};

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
