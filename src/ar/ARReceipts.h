#pragma once

#include "ar/clsARInvoice.h"
#include "ar/clsARReceipt.h"

// Money received from customers, and receipts taken back.

// Marks the invoices that are paid off, and gives the customers who owe something on others, by name.
CodeList CustomersWhoOwe();

struct AROpenInvoice {
    QString Invoice;
    QDate Date;
    QString Summary;
    Money Net, Balance;
    Money Payment; // of the receipt at hand
};
// What a customer can pay now. Invoices that lack an account are told and left out.
QList<AROpenInvoice> OpenARInvoices(const QString& customer);

// Asks what a customer's money may be for beside that, and names where the help tells how it is entered. While invoices
// wait to be processed, it tells only of them. In a question, it says to answer No.
QString HowToReceive(const QString& customer, bool isQuestion = false);
// Only what waits to be processed; empty: nothing.
QString ARInvoicesToProcess(const QString& customer, bool withCreditMemos = true);

// What customers hold back of processed invoices, paid ones too, and no invoice of its own has billed since. The range
// lists are empty for all customers and jobs.
Money RetainageBeyondBalance(const QString& customers, const QString& jobs);

// A billing module tells what it has billed a customer and not handed over to receivables yet:
//
//     static const BilledElsewhere requests([](const QString& customer) { return QStringList{…}; });
struct BilledElsewhere {
    using Tell = std::function<QStringList(const QString& customer)>;
    explicit BilledElsewhere(Tell tell);
};

// The receipts of one deposit, under one batch number.
class ARReceiptBatch {
public:
    explicit ARReceiptBatch(const QDate& depositDate) : depositDate(depositDate) {}

    // Posts the payments of a receipt, of which type, check or card, customer and amount are given. False,
    // with the reason, when nothing was written: also when one of the invoices is not as it was listed any
    // more. The caller holds the lock "M02S2F02".
    bool Process(const clsARReceipt& entered, const QList<AROpenInvoice>& invoices);
    // Offers to process the postings, and prints the receipts. What comes then is another batch.
    void End();

    int Receipts = 0; // that it has processed
    Money Received;

private:
    void Begin();
    int Write(const clsARReceipt& entered, const QList<AROpenInvoice>& invoices); // gives the receipt

    QDate depositDate;
    int number = 0; // 0: no receipt yet
    QDate postingDate;
    QString reference;
    QDateTime enteredAt;
    QStringList receipts; // that it has written
};

// What one window has voided.
struct ARReceiptVoids {
    int Batch = 0; // the last one
    QDate Date;    // of the earliest postings
    int Postings = 0;
    int Receipts = 0;
    Money Amount;

    // Takes the receipts back under the next batch number. One that the bank has cleared, or that was deposited in
    // an earlier month, stays beside another one of the opposite sign, both marked as voided, until the bank's
    // statements have cleared them. The others are deleted. One that pays an invoice for which something is
    // pending, or which lacks an account, is told and stays whole. False, with the reason, when nothing was
    // done. The caller holds the lock "M02S1F04".
    bool Process(const QList<int>& receipts);
    void End(); // offers to process the postings
};

// Why a processed invoice can't be deleted: it is paid, or the bank has yet to clear what was voided of its
// payments. Empty when it can.
QString KeepsInvoice(clsARInvoice& invoice);

// A module that still needs some of its paid invoices tells which: a condition over "AR Invoices" as i.
//
//     static const KeepPaidInvoices running("i.Source = 'CB' AND EXISTS (…)");
struct KeepPaidInvoices {
    explicit KeepPaidInvoices(const char* condition);
};

// Removes the receipts that were deposited by then, with their invoices. A receipt stays with all that it is
// connected to by payments while one of these invoices is unpaid or has something pending, or one of these
// receipts is later, or not cleared by the bank though others are. Asks whether invoices with retainage, which
// the customer may still owe, go too. Gives the number of removed ones, -1 when nothing was done.
int RemovePaidReceipts(const QDate& cutoff);
// Removes one paid invoice with the receipts that pay it, inside the caller's transaction. False: it shows
// retainage, or the customers' year end still needs it, or they pay other invoices too, or the bank has not
// cleared them though it clears others.
bool RemovePaidInvoice(clsARInvoice& invoice);
bool ReceiptsExistUntil(const QDate& cutoff);
