#pragma once

#include "ap/APInvoiceRun.h"
#include "shared/clsMultiUser.h"
#include "shared/data/Record.h"

class GLBatch;
class clsAPInvoice;

// A line of an invoice on a quick check. Net and Discount are what is left of it before the check.
struct APQuickLine {
    short Number = 0;
    int Account = 0;
    QString Job, Category, Class;
    Money Net, Discount; // to be paid when the discount is taken, and that discount
    Money Payment;       // as entered for this line

    Money Due(bool takesDiscount) const { return takesDiscount ? Net : Net + Discount; }
};

// An invoice that a quick check may pay.
struct APQuickInvoice {
    QString Number, Description;
    QDate DiscountExpires, PayDate;
    Money Unpaid, Discount; // left before the check, on the lines with an account
    Money Payment;
    bool TakeExpired = true; // the discount, though it has expired
    bool IsNew = false;      // entered with the check
    bool ByLine = false;     // the payment was entered line by line
    QList<APQuickLine> Lines;
    Money InvoiceNet, InvoiceDiscount, Withheld; // of the whole invoice
    Money PaidBefore, DiscountBefore;            // on other checks
    QList<Values> Stored;                        // what the books held of it

    bool IsExpired(const QDate& date) const {
        return Discount && DiscountExpires.isValid() && date > DiscountExpires;
    }
    bool TakesDiscount(const QDate& date) const { return Discount && (!IsExpired(date) || TakeExpired); }
    Money Due(const QDate& date) const { return TakesDiscount(date) ? Unpaid - Discount : Unpaid; }
};

// One check to one vendor while a user writes it. It lies in memory; Process writes it with its payments, job
// costs and postings in one step. What is refused is said by this class. All checks that one object writes
// are one batch.
//
//     APQuickCheck check;
//     if (check.ChooseNumber(1051) && check.Open("ACE")) {
//         check.PayInFull(check.Invoices[0]);
//         check.Process();
//     }
class APQuickCheck {
public:
    APQuickCheck(); // of the processing date

    static QSet<QString> VendorsToPay(); // those that have invoices for quick checks

    int Number() const { return number; } // 0: none was accepted yet
    // Takes the number; when it is in use and the user agrees, the next free one or the voided check's.
    bool ChooseNumber(int wanted);
    QDate Date() const { return date; }
    void SetDate(const QDate& newDate); // what is paid in full stays so
    int CashAccount = 0;                // on which it is drawn; 0: the company's
    QString Note;
    QString Jobs; // only the lines of these jobs are paid; empty: all

    bool Open(const QString& code);                  // locks the vendor and reads the invoices
    void Close();                                    // forgets what was entered
    const QString& Vendor() const { return vendor; } // empty: none

    QList<APQuickInvoice> Invoices; // new ones are added at the end
    QString Waiting() const;        // names those of the vendor that are left out until they are processed
    bool MayAdd(const QString& invoice, qsizetype at) const; // a new invoice of that number
    QString PayLetter(const APQuickInvoice& invoice) const;  // "Y", "P" for a part, "N"
    void PayInFull(APQuickInvoice& invoice) const;
    void Pay(APQuickInvoice& invoice, Money amount) const; // at most what is due less the discount
    void TakeExpired(APQuickInvoice& invoice, bool takes) const;
    // Whether the amounts of the invoice allow lines to be entered and paid.
    bool HasLines(const APQuickInvoice& invoice) const;
    // Pays what was entered for the lines. Those of a new invoice have to match its amount.
    bool PayLines(APQuickInvoice& invoice, const QList<APQuickLine>& lines) const;

    bool CheckFace() const; // number and date
    bool CheckTotal() const;
    Money Total() const;
    // Writes the check and begins the next one with the next free number. False: nothing was written. The
    // payables then stay locked until Close, to offer the vendor year end.
    bool Process();

    int Written() const { return written; } // the last check that was processed

    // The batch: its number, 0 before the first check, its first date and the invoices entered with it.
    const APInvoiceRun& Batch() const { return batch; }
    APInvoiceRun EndBatch() { return std::exchange(batch, {}); }

private:
    void DueChanged(APQuickInvoice& invoice, bool wasFull) const;
    Money DiscountOf(const APQuickInvoice& invoice) const;
    bool CheckLines(const APQuickInvoice& invoice) const;
    void Start(APInvoiceRun& run, QString& runReference) const;
    void Write(const APQuickInvoice& entered, GLBatch& postings, APInvoiceRun& run) const;
    void PayOn(clsAPInvoice& invoice, const APQuickInvoice& entered) const;

    int number = 0, written = 0;
    int reused = 0; // the voided check that the user agreed to write over
    QDate date;
    QString vendor;
    HeldLock lock;
    APInvoiceRun batch;
    QString reference; // of the batch
    QDateTime startedAt;
};
