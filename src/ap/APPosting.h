#pragma once

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "gl/GLBatch.h"
#include <map>

// What payables post to the accounts of invoices' lines, and the SQL that finds these postings: all others to a cash
// account belong to checks. The books keep the texts that they have, so a new wording is added to the pattern.
inline QString InvoicePostingText(const QString& vendor, const QString& invoice) {
    return QStringLiteral("Process Vendor %1, Invoice %2").arg(vendor, invoice.trimmed());
}
inline QString QuickInvoicePostingText(const QString& vendor, const QString& invoice) {
    return QStringLiteral("Vendor %1 New Invoice %2, Quick Checks").arg(vendor.trimmed(), invoice.trimmed());
}
inline constexpr const char* InvoiceLinePostings = "Source = 'AP' AND (Description LIKE 'Process Vendor %, "
                                                   "Invoice %' OR Description LIKE 'Vendor % New Invoice %')";

// Applies invoices to the books as one batch: postings, job costs, checks and vendors. Made inside
// RunInTransaction, with the batch number that the control information holds.
//
//     APPosting batch(date);
//     for … batch.Post(pending); // read here too: the work may start anew
//     batch.Finish();
//
// An invoice that cannot be applied as a whole is left as it is: the user is told why, and the answer is
// false.
class APPosting {
public:
    explicit APPosting(const QDate& date, bool isYearKnown = false); // GLBatch tells the second

    // A pending copy becomes the processed invoice. One that its maker has saved as processed is posted too;
    // its job costs then bear its description in place of the vendor's name.
    bool Post(clsAPInvoice& invoice) { return Apply(nullptr, &invoice); }
    bool Modify(clsAPInvoice& processed, clsAPInvoice& pending) { return Apply(&processed, &pending); }
    bool Reverse(clsAPInvoice& processed) { return Apply(&processed, nullptr); } // and removes it

    // Why the books would refuse it; empty: they take it. Null stands for an invoice that is not there.
    static QString Problem(clsAPInvoice* processed, clsAPInvoice* pending);

    void Finish(); // the postings to cash, payables, discounts and withholdings, once for the batch

    int CashAccount = 0; // of checks that bear none yet
    // Where checks that pay nothing any more give their money back; 0: to the account that each was posted to.
    int CashForReturns = 0;

    // What the batch changes: cash as a debit, the next four as credits
    Money NetCash, NetPayables, NetDiscount, NetWC, NetGLI;
    Money OtherCash;      // of the cash, what belongs to other accounts
    Money NetOther;       // the lines' postings, as debits
    Money JCPostingTotal; // by how much the jobs' costs have changed
    QDate LatestCheck;    // for OfferVendorYearEnd, after the commit
    GLBatch Ledger;

private:
    enum Direction { Posting, Reversing };

    bool Apply(clsAPInvoice* processed, clsAPInvoice* pending);
    void PostTotals(clsAPInvoice& invoice, Direction direction);
    struct Withheld {
        Money WC, GLI, Labor; // Labor: on which it was withheld
    };
    Withheld WithheldBy(const clsAPInvoice& invoice) const;
    void ChangeWithheld(const Withheld& before, const Withheld& now, bool wasProcessed);
    void PostLines(clsAPInvoice& invoice, Direction direction);
    void PostChecks(clsAPInvoice& invoice, Direction direction);
    static void UpdateOrders(clsAPInvoice* processed, clsAPInvoice* pending); // on which they draw
    void BecomeProcessed(clsAPInvoice& invoice);
    std::map<int, Money> CashByAccount(); // as debits

    QDate Date;
    clsAPVendor Vendor;
    struct CheckCash {
        int Account = 0; // that the check keeps
        Money Paid;      // by this batch
    };
    std::map<std::pair<int, QString>, CheckCash> checks; // by number and vendor
};
