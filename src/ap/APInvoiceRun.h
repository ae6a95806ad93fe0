#pragma once

#include "ap/APLibrary.h"
#include "shared/values/RangeList.h"
#include <functional>

class APPosting;
class APPostings;
class clsAPInvoice;
struct APInvoiceKey;

// Applies all invoices that wait to the books, as one batch: all of it or nothing. What can't be applied is
// told after that; a transaction that fits no invoice any more is dropped, one that the books refuse waits
// on.
struct APInvoiceRun : APAccounts {
    APInvoiceRun(); // on the processing date

    // Of its postings, but for corrections of invoices that only a later month has. It becomes the processing date.
    QDate Date;

    // False when the run was refused or undone. The caller holds the lock "M01S2F01B", and afterwards offers
    // the vendor year end.
    bool Process();
    // The same for invoices that code makes, in place of those that wait: it is called inside the run and
    // hands over each one, whole in memory, which is then stored and posted. One that the books refuse ends
    // the run.
    using Take = std::function<void(clsAPInvoice&)>;
    bool Process(const std::function<void(const Take&)>& make);
    void PrintSummary(const QString& title = QStringLiteral("Batch")) const; // "approc", of that batch
    QString Title() const; // of the other reports on the batch

    // What it did
    struct Sum {
        int Items = 0;
        Money Gross, Adjustment, Discount, Retainage, WorkersComp, Liability;
        void Add(const clsAPInvoice& invoice, int sign = 1);
        void Add(const Sum& other);
    };
    Sum Added, Deleted, Modified, CreditMemos;
    // Cash as a debit, the next four as credits, the lines' postings as their accounts show them
    Money Cash, Payables, Discounts, WorkersComp, Liability, Other;
    Money OtherCash; // of the cash, what checks of other accounts have changed
    Money JobCosts;
    int Batch = 0;     // the batch number
    QDate LatestCheck; // of those that came with the invoices

private:
    bool Run(const std::function<void(APPostings&)>& post);
    bool Add(APPosting& posting, clsAPInvoice& invoice);
    void Apply(APPostings& postings, const APInvoiceKey& key);
};

// What is said when nothing can be paid: invoices that were entered must be processed first.
QString NoUnpaidInvoices(qsizetype waiting);
// Names the invoices that no check can pay before that, of the vendors "v" that the condition takes; empty: there are
// none. Corrected ones come first, since they were listed before.
QString WaitingInvoices(const SqlCondition& vendors);
