#pragma once

#include "ar/clsARInvoice.h"

// A row of "AR Recurring Invoices": the template of an invoice that a customer gets again and again. Its
// lines go with it.
class clsARRecurringInvoice : public Record {
public:
    explicit clsARRecurringInvoice(Database& database = CompanyDatabase())
        : Record(database, "AR Recurring Invoices", "clsARRecurringInvoice") {}

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Invoice{this, "InvoiceID", 10, Key<10>};
    Field<QString> Group{this, "GroupName", 30};
    Field<bool> TempRecord{this, "TempRecord"}; // reserves the number until the template is saved
    Field<bool> Paid{this, "Paid"};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<int> IncomeAccount{this, "IncomeAccount"};
    Field<int> ReceivablesAccount{this, "ReceivablesAccount"};
    Field<int> CashAccount{this, "CashAccount"};
    Field<int> SalesTaxAccount{this, "SalesTaxAccount"};
    Field<int> RetainageAccount{this, "RetainageAccount"};
    Field<QString> Summary{this, "Summary", 50};
    Field<Money> Amount{this, "Amount"};
    Field<Money> Adjustment{this, "Adjustment"};
    Field<double> SaleTaxRate{this, "SaleTaxRate"}; // percent
    Field<Money> SalesTaxAmount{this, "Sales tax amount"};
    Field<bool> SalesTaxRateEntered{this, "Sales tax rate entered"};
    Field<double> RetainageRate{this, "RetainageRate"};
    Field<Money> RetainageAmount{this, "RetainageAmount"};
    Field<bool> RetainageRateEntered{this, "RetainageRateEntered"};
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};

    // As on the invoices made from it.
    Money AdjustedGross() const { return Amount() + Adjustment(); }
    Money SalesTax() const {
        return clsARInvoice::AmountAt(SaleTaxRate(), SalesTaxAmount(), AdjustedGross());
    }
    Money Retainage() const {
        return clsARInvoice::AmountAt(RetainageRate(), RetainageAmount(), AdjustedGross());
    }
    Money NetAmount() const { return AdjustedGross() + SalesTax() - Retainage(); }

    using Record::RecordCount;
    int RecordCount(const QString& customer);

protected:
    void Describe(TableLayout& layout) const override;
};

// A row of "AR RecurringLines".
class clsARRecurringLine : public Record {
public:
    explicit clsARRecurringLine(Database& database = CompanyDatabase())
        : Record(database, "AR RecurringLines", "clsARRecurringLine") {}

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Invoice{this, "InvoiceID", 10, Key<10>};
    AutoNumber Line{this, "Line"};
    Field<QString> Description{this, "Description", 50};
    Field<double> Quantity{this, "Quantity"};
    Field<QString> Unit{this, "Unit", 6};
    Field<Money> Per{this, "Per"};
    Field<Money> Total{this, "Total"};

protected:
    bool SaveAt(Bookmark at) override; // computes a total that is not given
    void Describe(TableLayout& layout) const override;
};

// A row of "AR Group": recurring invoices that are made together. Its templates go with it, and keep to it
// when it gets another name.
class clsARGroup : public Record {
public:
    explicit clsARGroup(Database& database = CompanyDatabase())
        : Record(database, "AR Group", "clsARGroup") {}

    Field<QString> Group{this, "GroupName", 30};

    QStringList List();

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"GroupName"}); }
    void Store(Bookmark at) override;
    bool DeleteKeys(const Values& keys) override;
};
