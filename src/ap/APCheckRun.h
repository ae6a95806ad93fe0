#pragma once

#include "ap/APLibrary.h"

class clsAPInvoice;

// An unpaid invoice as a check run offers it.
struct APUnpaidInvoice {
    QString Vendor, Invoice, Description, PO, VendorReference;
    QString Job;                       // of its lines; "Multiple"
    Money Net;                         // of the whole invoice
    std::optional<Money> InTime, Late; // what a check pays while the discount lasts, and afterwards
    QDate DiscountExpires;
    bool Hold;
    QList<Values> Stored; // what the books held of it

    const std::optional<Money>& PayableOn(const QDate& date) const; // none: the run can pay no line of it
    Money AmountOn(const QDate& date) const { return PayableOn(date).value_or(Money()); }
};

// Which unpaid invoices a check run offers.
struct APCheckFilter {
    enum JobOptions { OnlyTheseJobs, PayTheseJobs, PayAllJobs };
    enum DateOptions { AnyDate, DueBy, DiscountExpiresBy };
    QString Vendors, Jobs; // lists of ranges, empty for all
    JobOptions JobOption = OnlyTheseJobs;
    DateOptions DateOption = AnyDate;
    QDate Date;

    QList<APUnpaidInvoice> Invoices() const; // by vendor and invoice
    QString Waiting() const;                 // names those that it leaves out until they are processed
    QString JobsToPay() const { return JobOption == PayAllJobs ? QString() : Jobs; }

private:
    bool Passes(clsAPInvoice& invoice) const;
};

// Why no check is written for that total, and how an invoice and a credit memo that cancel out are settled
QString NoCheckText(const QString& vendor, Money total);

// Pays unpaid invoices, one check for each vendor, and changes what is on hold. All of it or nothing.
struct APCheckRun : APAccounts {
    enum Actions { None, Pay, Hold, Delete }; // None takes it off hold
    struct Choice {
        QString Vendor, Invoice;
        Actions Action;
    };
    QList<Choice> Choices; // by vendor
    QDate Date;            // of the checks; it becomes the processing date
    int FirstCheck = 0;    // numbers in use are passed over
    bool ReuseVoided = false;
    QString Jobs; // only the lines of these jobs are paid; empty: all

    // False when the run was refused or undone. The caller holds the lock "M01S2F02", and afterwards offers
    // the vendor year end.
    bool Process();

    // What it did
    Money Cash, Discounts;
    QList<int> Checks;       // their numbers
    int Batch = 0;           // the batch number
    bool IsOutdated = false; // an invoice was changed or paid since it was chosen: refused
};
