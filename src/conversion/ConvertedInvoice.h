#pragma once

#include "ap/JobPayments.h"

class clsAPInvoice;
class clsARInvoice;

// Brings a payables invoice of older books, whole in memory, to what checks, changes and voids rely on, and
// finds out whether it is paid. It is given
//
// - its totals, with retainage, discount and withholdings,
// - its lines, with the amounts as they were billed or without the retainage already; those of which nothing is held
//   back, though it is of others, with their retainage released,
// - its payments: the cash and the discount of each check,
// - in the payments of its lines what a check paid on each, by any measure. Where there are none the check is
//   spread over the lines.
//
// False when the lines with an account fit neither the invoice's gross nor its net: they then stay as they
// are.
bool SettleConvertedInvoice(clsAPInvoice& invoice);

// Numbers for checks that older books no longer know, or whose own ones others have here. One object serves a run.
class FormerChecks {
public:
    int Next();
    int InPlaceOf(int check, const QString& vendor); // the same for all invoices that it pays

private:
    std::map<std::pair<QString, int>, int> renumbered;
    int lowest = 0;
};

// The vendors that an earlier conversion has left on file. Their purchases are those of that day, and lack what the
// invoices since then have been paid.
class EarlierVendors {
public:
    EarlierVendors(); // before others are written
    void AddPurchases(clsAPInvoice& invoice) const;

private:
    QSet<QString> vendors;
};

// What an invoice charges a job's category with.
struct JobCharge {
    Money Amount, Billed;    // with what is held back
    Money Cents;             // that spreading it may have moved between the lines
    bool IsKnown = false;    // the invoice is on file, or was
    bool IsRemoved = false;  // it was
    bool HasChanged = false; // here, so that the older books are no longer right
    bool Bills(Money cost) const { return (Billed - cost).Abs() <= Cents; }
    bool BillsMoreThan(Money cost) const;
};
// For a cost of older books, whose invoice may be gone
JobCharge ChargeOf(const QString& vendor, const QString& invoice, const APJobCostKey& key, Money cost);

// All that older books charge jobs with. When its invoice was removed as paid, a cost may have gone to another job or category
// here before: either that has it now, or all of the invoice is there in other parts.
class OlderCosts {
public:
    void Add(const QString& vendor, const QString& invoice, const APJobCostKey& key, Money amount);
    void Compare(); // with what is on file, before any of them is written
    bool HasMoved(const QString& vendor, const QString& invoice, Money amount);

private:
    struct Invoice {
        std::map<APJobCostKey, Money> Charged;
        Money Older, Here;  // in sum
        QList<Money> Moved; // what is more here
    };
    std::map<std::pair<QString, QString>, Invoice> invoices;
};

// To be called once both the invoice and costs of it are on file, whichever came first. The costs of older books
// have what the invoice holds back; here that is charged once it is released. Of what checks have paid only what job
// cost lacks is added, since it may know checks that are gone.
void SettleJobCosts(clsAPInvoice& invoice);

// Who enters what older books say was received
inline const QString Converter = QStringLiteral("CONVERT");

// Records what the customer had paid by a receipt of the invoice's date.
void AddConvertedReceipt(clsARInvoice& invoice, Money amount, bool cleared);

// What an invoice's headers say was paid, and the payments on file lack, since their checks or receipts are
// gone. Amounts paid on credit memos are negative; those of an invoice under the same number don't make up for
// them.
class FormerPayments {
public:
    void Tell(Money paid) { Of(paid).Told += paid; }
    void Find(Money onFile) { Of(onFile).OnFile += onFile; }
    void FindGone(Money payment) { Of(payment).Gone += payment; } // on file without its receipt
    Money Missing() const {
        return std::max(invoices.Told - invoices.OnFile, invoices.Gone) +
               std::min(memos.Told - memos.OnFile, memos.Gone);
    }

private:
    struct Payments {
        Money Told, OnFile, Gone;
    };
    Payments& Of(Money amount) { return amount < Money() ? memos : invoices; }
    Payments invoices, memos;
};
