#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QString>
#include <functional>

class clsARInvoice;

// What one run of the invoice process did, for its report.
struct ARInvoiceBatch {
    struct Kind {
        int Items = 0;
        Money Amount, Adjustment, SalesTax, Retainage, Net, Payments;
    };
    Kind Invoices, Deleted, Changed, CreditMemos;         // of changed ones the difference
    Money Income, Receivables, Cash, SalesTax, Retainage; // as posted to those accounts
    int Number = 0;                                       // the batch number
    int WithJob = 0;                                      // invoices that name a job
    int Postings = 0;

    QString Title() const; // "AR Process Invoices and Credit Memos, Batch 3"
};

// Takes all pending invoices and credit memos into the ledger, under the next batch number; the posting date
// becomes the processing date. All of it or nothing. What cannot be posted is told and stays pending. False
// when the run was refused or undone. The caller holds the lock "M02S2F01", and has offered the customer year
// end when IsNewSalesYear(postingDate).
bool ProcessPendingInvoices(const QDate& postingDate, ARInvoiceBatch& batch);

// A billing module tells what a change of its processed invoice takes back of postings that came with other invoices of
// the customer. That isn't posted to a month before the one that has them.
//
//     static const TakesBack voids([](clsARInvoice& change, clsARInvoice& processed) { … });
struct TakesBack {
    struct Part {
        QString Invoice;
        Money Amount; // as the change has it, below 0
    };
    using Tell = std::function<QList<Part>(clsARInvoice& change, clsARInvoice& processed)>;
    explicit TakesBack(Tell tell);
};

// What the run did, and its invoices by job, when there are any. Not inside a transaction.
void PrintInvoiceProcessSummary(const ARInvoiceBatch& batch);
void PrintJobInvoicesReport(const ARInvoiceBatch& batch);
