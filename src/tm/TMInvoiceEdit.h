#pragma once

#include "ar/ARLibrary.h"
#include "jc/clsJCDetail.h"
#include "shared/data/EditSession.h"
#include "tm/clsTMInvoice.h"
#include <QSet>
#include <optional>

// A job's cost by its key, as the lines that bill it keep it: job, category, class, vendor and invoice.
QString JoinDetailKey(const clsJCDetail& cost);
bool ReadByDetailKey(clsJCDetail& cost, const QString& key);

// Names a cost that has another amount now than the line that bills it knows, with both; else "".
QString CostChange(const clsTMDetail& line, const clsJCDetail& cost);

// Of a line whose cost is gone, or billed by another invoice.
QString WhyToDelete(const clsTMDetail& line);

// What was paid for what a line bills.
Money CostOf(const clsTMDetail& line);

// The template that prints an invoice, in the form in which invoices name it: "Tminvstd.rpt".
QString TMForm(const QString& typed);
bool HasTMForm(const QString& typed); // there is such a template

// One time and material invoice as its window edits it: the books change with Save, Delete and
// ResetCostFlags only. The window binds its fields to the records and asks the questions; this class says
// itself why it refuses something.
class TMInvoiceEdit {
public:
    TMInvoiceEdit();

    EditSession Session;
    clsTMInvoice Invoice;
    clsTMDetail Line; // one of its lines at a time
    Markups Rates;

    // What has become of an invoice since it was entered.
    enum States {
        Unprocessed,
        Waiting, // in receivables, where it isn't posted yet: can be changed all the same
        Posted,  // there: can't
        Deleted  // there: its costs are still marked as billed
    };

    // An invoice that is not on file is begun under the next number, whatever was typed.
    bool Open(const QString& customer, const QString& number);
    bool IsOpen() const { return isOpen; }
    bool IsNew() const { return isNew; }
    States State() const { return state; }
    void Close(); // forgets the changes

    // The costs of its lines that have changed since they were last seen.
    struct ChangedCost {
        Bookmark Line;
        QString Text;
        Money Amount;
        std::optional<double> Hours; // of labor
        bool HasOwnPrice;            // the line doesn't bill what the cost came to
    };
    QList<ChangedCost> ChangedCosts();
    // The user has seen them. Lines without a price of their own take the present amounts when they are to.
    void SettleCosts(const QList<ChangedCost>& seen, bool take);

    // For a new invoice: its markups, and the costs of the job that are not billed yet. Refused while another
    // invoice for this customer and job waits.
    bool TakeJob(const QString& job);
    void TakeClass(int index, bool isBilled); // with its lines
    void TakeDates(); // after they were changed: the costs outside go, those within come

    // Takes off the lines whose costs are gone or billed by others meanwhile, all at once. False: the user keeps them.
    bool DropLostCosts();
    void CalculateMarkups(); // the bases too, from the lines
    bool HasLines();

    bool Save();
    bool Delete();
    bool ResetCostFlags(); // after receivables have deleted it: it can then be processed again

private:
    bool MayBegin(const QString& job) const;
    void AddCosts(const QString& classes = CostClassLetters);
    bool IsWithin(const QDate& date) const;
    void RemoveLines(const std::function<bool(const clsTMDetail&)>& which);
    bool IsElsewhere(const QString& cost, bool processed) const;
    bool IsTaken(const clsJCDetail& cost) const;
    bool HasLostCost(const clsTMDetail& line) const;
    void TakeBackBilling();
    void RefuseIfChanged() const;
    void DefaultMarkups();

    bool isOpen = false, isNew = false;
    States state = Unprocessed;
    AccountsBefore accounts;
    QList<Values> opened; // the invoice as the company held it then
    QSet<QString> billed; // the costs that its processing, and no other one, has marked
};

// "TM" invoices in receivables: the posted one, else the one that waits.
TMInvoiceEdit::States StateInReceivables(const clsTMInvoice& invoice);
