#pragma once

#include "ar/clsARLine.h"
#include "ar/clsARPayment.h"
#include "shared/data/OwnedRows.h"

// A row of "AR Invoices". An invoice exists as up to two copies of the same customer and number: the
// processed one, which is in the ledger, and a pending one with what is still to be processed. Lines and
// payments belong to a copy and follow it when it becomes the processed one or is deleted.
//
// All amounts of a credit memo are negative, so that totals and postings need not ask for the type.
class clsARInvoice : public Record {
public:
    explicit clsARInvoice(Database& database = CompanyDatabase())
        : Record(database, "AR Invoices", "clsARInvoice") {}

    enum Copies { PendingCopy, ProcessedCopy };
    enum Operations { Add, Change, Remove }; // what a pending copy is for
    enum Types { Invoices, CreditMemos };

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Invoice{this, "InvoiceNumber", 10, Key<10>};
    Field<quint8> Processed{this, "Processed"};
    Field<short> Operation{this, "Operation"};
    Field<bool> TempRecord{this, "TempRecord"};
    Field<quint8> InvType{this, "Type"};
    Field<bool> Paid{this, "Paid"};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QDate> InvoiceDate{this, "InvoiceDate"};
    Field<QDate> DueDate{this, "DueDate"};
    Field<int> IncomeAccount{this, "IncomeAccount"};
    Field<int> ReceivablesAccount{this, "ReceivablesAccount"};
    Field<int> CashAccount{this, "CashAccount"};
    Field<int> SalesTaxAccount{this, "SalesTaxAccount"};
    Field<int> RetainageAccount{this, "RetainageAccount"};
    Field<QString> Summary{this, "Summary", 50};
    Field<Money> Amount{this, "Amount"};
    Field<Money> Adjustment{this, "Adjustment"};
    Field<double> SalesTaxRate{this, "SaleTaxRate"}; // percent
    Field<Money> SalesTaxAmount{this, "Sales tax amount"};
    Field<bool> SalesTaxRateEntered{this, "Sales tax rate entered"}; // the amount follows from the rate
    Field<double> RetainageRate{this, "RetainageRate"};
    Field<Money> RetainageAmount{this, "RetainageAmount"};
    Field<bool> RetainageRateEntered{this, "RetainageRateEntered"};
    Field<QString> Source{this, "Source", 2}; // "CB" Contract Billing, "TM" Time and Material Billing
    Field<QString> Template{this, "Recurring invoice", 10, Key<10>}; // from which it was made
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};
    Field<short> BatchNumber{this, "BatchNumber"}; // only of invoices that the last run processed
    Field<double> ThisPayment{this, "ThisPayment"};
    Field<QDate> DateProcessed{this, "Date Processed"};

    // What the customer owes for it, and what is posted: always these, to the cent. A save fills in amounts
    // that only a rate tells, so that the columns add up too.
    Money AdjustedGross() const { return Amount() + Adjustment(); }
    Money SalesTax() const { return AmountAt(SalesTaxRate(), SalesTaxAmount(), AdjustedGross()); }
    Money Retainage() const { return AmountAt(RetainageRate(), RetainageAmount(), AdjustedGross()); }
    Money NetAmount() const { return AdjustedGross() + SalesTax() - Retainage(); }
    // What was held back of other invoices, which have billed it already, or a credit memo that takes it back. Without
    // retainage, a firm may have its income account as both.
    bool BillsRetainage() const;

    // In memory, from the first use until another invoice is read: lines as they were entered, payments by
    // receipt.
    OwnedRows<clsARLine> Lines{this, "ByInvoice"};
    OwnedRows<clsARPayment> Payments{this};
    Money LinesTotal();
    Money TotalPayments();
    Money Balance() { return NetAmount() - TotalPayments(); }

    // Stores the invoice with its lines and payments as they are in memory, in place of what stood under its
    // key. Errors are thrown: it is part of a transaction.
    void SaveWhole();
    bool Save() { // without its lines or payments, which must be as they were read
        Q_ASSERT(!Lines.AreChanged() && !Payments.AreChanged());
        return Record::Save();
    }
    // Takes all that another one has in memory, for rows of its own.
    void AssignWhole(clsARInvoice& other);
    // Turns the processed invoice in memory into its pending copy, whole.
    void MakePending(Operations operation);

    // Of tax or retainage either the rate or the amount was entered; the other one follows it.
    void FollowRates();

    // The pending copies in the order in which they are processed, for GoTo.
    QList<Bookmark> TransactionList();
    bool IsCleared();   // the bank has cleared one of its receipts
    int FirstReceipt(); // the receipt that made the first payment; 0: none

    // The amount, or when there is none what the rate of the gross comes to.
    static Money AmountAt(double rate, Money amount, Money gross) {
        return amount.IsZero() ? gross.Times(rate / 100) : amount;
    }

protected:
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout& layout) const override;
    void Loaded() override;
};
