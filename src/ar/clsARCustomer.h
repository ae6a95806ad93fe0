#pragma once

#include "shared/data/Record.h"

// A row of "AR Customers".
class clsARCustomer : public Record {
public:
    explicit clsARCustomer(Database& database = CompanyDatabase())
        : Record(database, "AR Customers", "clsARCustomer") {}

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    Field<QString> Address1{this, "Address1", 50};
    Field<QString> Address2{this, "Address2", 50};
    Field<QString> City{this, "City", 18};
    Field<QString> State{this, "State", 2};
    Field<QString> Zip{this, "Zip", 10};
    Field<QString> Phone1{this, "Phone1", 21};
    Field<QString> Phone2{this, "Phone2", 21}; // mobile
    Field<QString> Phone3{this, "Phone3", 21}; // pager
    Field<QString> Fax{this, "Fax", 21};
    Field<QString> Email{this, "Email", 50};
    Field<QString> URL{this, "URL", 128};
    Field<QDate> LastActivity{this, "LastActivity"};
    Field<Money> PurchasesLastYear{this, "PurchasesLastYear"}; // net invoiced, by sales years
    Field<Money> PurchasesThisYear{this, "PurchasesThisYear"};
    Field<quint8> DueOn{this, "DueOn"}; // terms: day of the month; 0: none
    Field<short> DueDay{this, "DueDay"};
    Field<quint8> DueIn{this, "DueIn"}; // terms: days after the invoice date; 0: none
    Field<QString> LastInvoiceNumber{this, "Last invoice number", 10};
    FieldArray<QString> Note{this, NoteNames(), 50};
    FieldArray<QString> User{this, NumberedNames("User", 10), 50};

    CodeList List(bool byName = false) { return ListCodes(Customer, Name, byName); }

    // When an invoice of that date is due by the customer's terms; without any, a month later.
    QDate DueDate(const QDate& invoiceDate) const;

    // The next unused invoice number as Control Information wants it; "" when the user gives the first one or
    // all.
    QString Autonumber() const;
    // The first one from this number on that is free: where the company has one sequence, for all customers.
    qint64 FreeNumber(qint64 number) const;
    // The number just used, for the next ones: also the company's, which the caller saves. One that is not a
    // number ends the sequences.
    void NumberUsed(const QString& invoice);

    // Takes this and last year's sales from the invoices on file.
    void CountSales();

    // The processed, unpaid invoices for which nothing else is pending, for clsARInvoice::GoTo.
    QList<Bookmark> PayableInvoices();
    bool UnpaidInvoices();    // pending ones too
    bool UnappliedReceipts(); // that wait with a pending invoice
    Money Retainage();        // on the processed invoices

protected:
    void Describe(TableLayout& layout) const override;
    bool DeleteKeys(const Values& keys) override; // with the recurring invoices

private:
    static const QList<QByteArray>& NoteNames();
    bool Has(const char* table, const char* condition);
};
