#pragma once

#include "shared/data/Record.h"
#include "shared/values/RangeList.h"

// What the invoices of payables and receivables came to at the end of each month, whatever is done with them
// later.

// A row of "Invoice Months": by how much the postings of a month have changed what an invoice comes to on the
// module's control account, and what is settled of that. It outlives the invoice.
class clsInvoiceMonth : public Record {
public:
    explicit clsInvoiceMonth(Database& database = CompanyDatabase())
        : Record(database, "Invoice Months", "clsInvoiceMonth") {}

    // "AP" or "AR"; "CP" or "CR" when it came over from older books; "RP" for what a removed payables invoice came to
    // when its postings don't tell
    Field<QString> Source{this, "Source", 2};
    Field<QString> Owner{this, "Owner", 6};      // vendor or customer
    Field<QString> Invoice{this, "Invoice", 10}; // as the module stores it
    Field<QDate> Month{this, "Month"};           // its last day
    Field<Money> Invoiced{this, "Invoiced"};
    Field<Money> Settled{this, "Settled"}; // paid, or taken as a discount
    Field<bool> Entered{this, "Entered"};  // the books have the invoice of this number since this month

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Source", "Owner", "Invoice", "Month"});
    }
};
// To be called with each posting to the control account, in its transaction and with its date.
void NoteInvoicePosting(const char* source, const QString& owner, const QString& invoice, const QDate& date,
                        Money invoiced, Money settled);
// To be called besides with the first posting of an invoice. Its number may have been another one's before.
void NoteNewInvoice(const char* source, const QString& owner, const QString& invoice, const QDate& date);
// When a run of this date posts a correction or deletion of the invoice: never before the month that has it.
QDate CorrectionDate(const char* source, const QString& owner, const QString& invoice, const QDate& date);
// What the user is told of a run's corrections, since none of them moves an invoice.
class CorrectionMonths {
public:
    void NoteLater(const QString& owner, const QString& invoice, const QDate& posted); // than the run's month
    // Told is one that lies in another month than the former date, and than the month that has the invoice.
    void NoteNewDate(const char* source, const QString& owner, const QString& invoice, const QDate& before,
                     const QDate& now);
    void Tell(const QDate& runDate, const QString& title) const;

private:
    QStringList later, redated;
};
// Whether the ledger has ever had a posting of the invoice, which may be gone since. Keys as they are stored.
bool WasInvoicePosted(const char* source, const QString& owner, const QString& invoice);
// The month in which an invoice of this number that came to one of these amounts was settled; invalid: there was
// none. One that was deleted has been taken back and doesn't count.
QDate WhenInvoiceWasSettled(const char* source, const QString& owner, const QString& invoice,
                            const QList<Money>& amounts);
// To be called with each invoice that comes over from older books. The ledger has its postings already.
void NoteConvertedInvoice(const char* source, const QString& owner, const QString& invoice);
bool WasInvoiceConverted(const char* source, const QString& owner, const QString& invoice);
bool HasConvertedInvoices(const char* source); // any
// Whether the company has or had the invoice, so that no conversion brings it back.
bool WasInvoiceKnown(const char* source, const QString& owner, const QString& invoice);

// Which of the new invoices, told by a query of their dates, belong to another month than that of the posting date:
// "3 of December 2010". Those of closed months are left out, since nothing can be posted there.
QString InvoicesOfOtherMonths(const char* dates, const QDate& postingDate);

// A row of "Open Invoices", a work table for reports: an invoice that was open at the end of a month.
class clsOpenInvoice : public Record {
public:
    explicit clsOpenInvoice(Database& database) : Record(database, "Open Invoices", "clsOpenInvoice") {}

    Field<QString> Owner{this, "Owner", 6};
    Field<QString> Invoice{this, "Invoice", 10};
    Field<Money> Invoiced{this, "Invoiced"};
    Field<Money> Settled{this, "Settled"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Owner", "Invoice"}); }
};
// Takes the module's invoices as they stand today, from a query of owner, invoice, invoiced and settled, less
// what was posted after the date. Those that are gone were settled as far as they had been posted. The
// condition chooses by Owner and Invoice.
void FillOpenInvoices(clsOpenInvoice& open, const char* source, const QString& today,
                      const SqlCondition& chosen, const QDate& until);
// What such a report notes when the date is before invoices came over from older books.
QStringList NoteOnOlderBooks(const char* source, const QDate& until);
