#pragma once

#include "ar/ARLibrary.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARReceipt.h"
#include "shared/clsMultiUser.h"

class clsControlInfo;

// A billing module tells what a new credit memo leaves to do there; empty: nothing.
//
//     static const MindCreditMemos contracts([](const clsARInvoice& memo) { return QString(…); });
struct MindCreditMemos {
    using Tell = std::function<QString(const clsARInvoice& memo)>;
    explicit MindCreditMemos(Tell tell);
};

// A billing module tells of which invoices it still has the bill, by a condition over "AR Invoices" as i. Old T&M
// invoices and completed contracts are removed, also while what they have billed is on file.
struct KeepsBills {
    explicit KeepsBills(const char* condition);
};

// One invoice or credit memo as its window enters and changes it, with its lines and a payment that came
// along. Nothing reaches the company before Save, which always writes the pending copy; the invoice process
// takes that into the ledger.
//
// All amounts here are positive, those of credit memos too; only what is saved has their signs. The window
// binds its fields to Invoice and its grid to the lines, and calls Invoice.FollowRates() after an amount or a
// rate. The routines say themselves why they refuse; "wrong" is then the field at fault, or null.
class InvoiceEntry {
public:
    InvoiceEntry();

    clsARInvoice Invoice; // with Invoice.Lines() and Invoice.Payments(); never save it directly

    enum States {
        Closed,
        New,
        PendingInvoice, // entered and not yet processed
        PendingChange,  // to a processed invoice
        PendingDeletion,
        Processed
    };
    // Locks the invoice and shows what is stored, or begins a new one. False when the number is blank or
    // another user has the invoice. A proposed number that others have taken by the save gives way to the next.
    bool Open(const QString& customer, const QString& invoice, bool isProposed = false);
    States State() const { return state; }
    // Between invoice and credit memo, which a processed one stays.
    bool MayConvert() const { return state == New || state == PendingInvoice; }
    void Close(); // forgets the changes

    // Save and Delete close the entry when they are done. When what is stored has changed meanwhile, it is loaded anew.
    bool Save(const FieldBase*& wrong);
    bool Delete();

    // The payment that comes with the invoice: the first one, or a new one. One that is in the ledger can
    // only be voided.
    clsARReceipt Receipt;
    void OpenPayment();
    bool MayChangePayment() const { return !Receipt.Applied(); }
    // An amount of 0 takes off one that was there. The entry is then to be saved.
    bool TakePayment(const FieldBase*& wrong);

private:
    void Load(QString customer, QString invoice); // copies: the fields are emptied first
    void BeginNew();
    static QList<Values> Stored(const QString& customer, const QString& number);
    void Tell(const QString& text) const;
    bool Refuse(const QString& reason) const;
    bool TakesLines();
    bool Check(const FieldBase*& wrong);
    bool CheckAccounts(const FieldBase*& wrong);
    QString NumberToSave() const; // a proposed one that others took gives way to the next that is free
    bool Change(const std::function<void()>& work);
    void Write();
    void KeepCleared(clsARInvoice& copy) const;
    void WriteReceipt(clsARPayment& payment);
    bool MayReplace(Money amount) const;
    void RememberDefaults(clsControlInfo& information);
    void DeletePending();

    States state = Closed;
    QList<Values> loaded; // what Stored gave when the entry was opened
    AccountsBefore accounts;
    HeldLock lock;
    bool isProposed = false;
    Money linesTaken; // as the amount
    QString number;     // under which it was saved
    clsARReceipt typed; // the payment taken, and its receipt; 0: a new one
    int taken = 0;
    bool isPaymentTaken = false;
};
