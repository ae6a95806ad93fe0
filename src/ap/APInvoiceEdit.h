#pragma once

#include "ap/APOrderInvoice.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "shared/clsMultiUser.h"

// What stands in a row of the grid of lines, as typed so far.
struct APLineEntry {
    QString Job, Category, Class;
    int Account = 0;
    Money Amount;
};

// One invoice or credit memo while a user enters it. It lies in memory with its lines and payments; Save
// stores it as a pending copy, which waits for the invoice process. A processed invoice is never touched.
//
// Every amount is positive here, those of a credit memo too: CreditMemo decides how it is stored. Only an invoice drawn
// on an order follows its lines below zero where goods go back. What is refused is said by this class, and Place then
// tells where the user has to go. The window binds its fields to those of Invoice and, whenever one of the amounts,
// rates or the invoice date was left, calls Recalculate and shows them anew.
class APInvoiceEdit {
public:
    clsAPInvoice Invoice; // with Invoice.Lines() and Invoice.Payments(); never save it directly
    clsAPVendor Vendor;   // read by Open; it stays for the next invoice
    bool CreditMemo = false;
    Money AsStored(Money amount) const { return CreditMemo ? -amount : amount; }

    // Locks the invoice and reads it: its pending copy, else the processed one; a number that the vendor does
    // not have begins a new one by the vendor's terms. False after a message. With a purchase order typed, a
    // copy that waits for another order is refused.
    bool Open(const QString& vendor, const QString& number, const QString& purchaseOrder = {});
    // Fills the new invoice just opened with what a purchase order is billed for.
    void DrawOn(APOrderInvoice& drawn);
    void Close(); // forgets what was entered
    bool IsOpen() const { return open; }

    enum States { New, Processed, Waiting, WaitingDeletion }; // the last two: a pending copy
    States State() const { return state; }
    bool IsChange() const; // of a processed invoice, which stays when the pending copy is deleted
    // "This invoice is waiting to be Processed."
    QString StateWarning() const;

    // Certificates that have expired or will within 45 days of the invoice date, or that the vendor should have
    // given; empty when all is well.
    QString WorkersCompWarning() const;
    QString GeneralLiabilityWarning() const;

    // Retainage, discount and withholdings follow the amounts from which they are computed. Those of a processed
    // invoice keep to what it withheld. What was typed or
    // read from the books stays while those do not change.
    // A new adjustment of an invoice drawn on a purchase order is spread over its lines.
    void Recalculate();
    // An order's invoice that comes to less than nothing becomes a credit memo, and the other way. Save does this, and
    // no change before it: who corrects several lines finds the others' signs as they were.
    void FollowSign();
    // After the invoice date was corrected: what still is as the former one brought it follows, the dates of
    // discount and payment and, before the invoice is processed, the withholdings.
    void FollowDate(const QDate& former);
    // "Net amount", "Adjusted Net", "Payments", "Taken" and "Unpaid balance" are Invoice.NetAmount(),
    // .AdjustedNet(), .AmountPaid(), .DiscountTaken() and .UnpaidBalance().

    // Lines
    QList<qint64> LinesAfter(qint64 number, int count); // from the first one after 0
    clsAPLine* Line(qint64 number);                     // null: there is none
    clsAPLine& EmptyLine();                             // to be filled and stored as line 0
    qint64 StoreLine(qint64 number); // 0: adds the empty line; gives the number, which is never used again
    bool RemoveLine(qint64 number);  // not one that has been paid
    Money GeneralLedgerTotal();      // of the lines with an account
    Money JobCostTotal();            // of the lines with a job

    enum LineCheck { GoodLine, EmptyRow, RefusedLine }; // an empty row is dropped quietly
    LineCheck CheckLine(const APLineEntry& line, qint64 number);
    // What an empty cell becomes when the cursor reaches it; "" or 0: it stays empty.
    QString DefaultClass(const APLineEntry& line) const;
    Money DefaultAmount(const APLineEntry& line);
    // Whether the user is to be warned that the line takes its category over the budget.
    bool IsOverBudget(const APLineEntry& line, qint64 number);

    // Lines drawn on a purchase order stay as it has them, but for quantity and unit cost. The first tells
    // the amount of such a line with these, the second changes it and the invoice's amount with it.
    Money OrderLineAmount(qint64 number, double quantity, Money unitCost);
    void ChangeOrderLine(qint64 number, double quantity, Money unitCost);

    // To be called once the payments were changed: they have taken what they should of the present discount. When it
    // is changed later they follow, but never to more than there is, and to all of it once nothing is unpaid.
    void FollowDiscount();

    // All that the books demand of an invoice, then the save, in one step; closes the entry. Questions are
    // asked on the way, and one of them may put the invoice on hold. When it is refused nothing is stored,
    // the entry stays, and Place tells why; commit the grid's row first. An invoice that is as it stands on file is
    // neither checked nor stored, and one that is as it was processed no longer waits with a change.
    bool Save();
    enum Places { Nowhere, InvoiceDate, DiscountExpires, DueDate, ApplyPayments, Lines, LinePayments };
    Places Place = Nowhere;

    // "Delete" and "UN-Delete": asks, then drops the pending copy, or lets the next process delete the
    // processed invoice; closes the entry. False when the user or the books refused.
    bool Delete();
    QString Outcome; // what the last save or deletion has done, for the user

private:
    struct Basis { // what the computed amounts follow
        Money Total, Adjustment, Net, DiscountAmount;
        bool IsBelowZero = false;
        bool RetainageByRate = true, DiscountByRate = true;
        double Retainage = 0, Discount = 0; // the rate or the amount, as entered
    };
    struct Taken { // by the payments
        struct Payment {
            Money Amount, Discount;
            bool operator==(const Payment&) const = default;
        };
        QMap<int, Payment> Payments;          // by check
        std::optional<Money> InvoiceDiscount; // at that time; none: it has changed between them
    };
    static Taken TakenBy(clsAPInvoice& invoice);
    QMap<int, Taken::Payment> Follow(const Taken& atEntry);
    void KeepTaken(const Taken& former);
    Basis CurrentBasis() const;
    bool IsBelowZero() const;
    void Compute();
    void SpreadAdjustment(Money change, Money netChange);
    QMap<int, Money> Unpaid(); // of the invoice, under 0, and of each line
    bool Validate();
    bool MayReplace();
    bool Refuse(Places place, const QString& text, const QString& title = {});
    bool MayConvert();
    bool LeavesChecks(QMap<int, Money> paid, const QString& problem);
    bool SaveLeavesChecks();
    bool DeletionLeavesChecks();
    bool IsAsOnFile(int type);
    bool Remove(const QString& title);
    void OfferHold();
    Money CostChange(const clsAPLine& line, double quantity, Money unitCost) const;
    void RequireUnchanged() const;

    HeldLock lock;
    bool open = false;
    States state = New;
    QList<Values> loaded; // all that the books held of this invoice
    Basis computedFrom;
    std::optional<clsAPInvoice::Withheld> withheld; // by the processed invoice, where there is one
    clsAPInvoice::Withheld opened;                  // by the one that was opened
    QMap<int, Money> unpaid;                        // when it was opened
    Taken takenAtEntry;                             // when the payments were entered
    QMap<int, Taken::Payment> lastFollowed; // the payments as FollowDiscount left them: others are new
    QMap<int, Money> lumpSums;              // of lines that had no quantity before one was typed
    clsAPLine emptyLine;
    short highestLine = 0;
    bool wasHeld = false; // until it was paid
    bool completesOrder = false;
    APOrderInvoice::Lines ordered; // when the new invoice was drawn on them
};
