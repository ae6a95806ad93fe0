#pragma once

#include "po/clsPOPending.h"

class clsAPInvoice;
class clsAPLine;
class clsAPVendor;

// Adds what an invoice bills, or takes it off, by the numbers of the order's lines
void AddBilling(QMap<int, OrderBilling>& lines, clsAPInvoice& invoice, bool isTaken = false);
// What the invoices that wait for their process will change in that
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
