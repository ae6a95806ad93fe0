#pragma once

#include "gl/InvoiceMonths.h"

// Work tables from which the reports on invoices take their figures. Both are filled by a condition over the
// invoice "i", its vendor "v" and its lines "l":
//
//     SqlCondition chosen{"i.Type = 1", {}};
//     chosen &= RangeListToSQL("i.Vendor", vendors, 6);
//     FillAPBalances(report.WorkTable<clsAPBalance>(), chosen);
//
// With a date, the detail leaves out later payments.

// A row of "AP Balances": an invoice that has such a line, with what was paid of it.
class clsAPBalance : public Record {
public:
    explicit clsAPBalance(Database& database) : Record(database, "AP Balances", "clsAPBalance") {}

    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode};
    Field<QString> Invoice{this, "Invoice", 10, NormalizeInvoiceCode};
    Field<quint8> InvType{this, "Type"};
    Field<Money> Paid{this, "Paid"};
    Field<Money> Discount{this, "Discount"}; // taken with the payments
    Field<QDate> PaidOn{this, "Paid on"};    // the last of them

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Vendor", "Invoice", "Type"}); }
};
void FillAPBalances(clsAPBalance& balances, const SqlCondition& chosen);
// The bills that fit the condition before or after what is pending for them is processed. A correction counts if it
// changes a date or an amount, in reports with lines any.
int CountWaitingBills(const SqlCondition& chosen, bool withLines);

// A row of "AP Purchases": what a vendor was paid in the purchasing year and in the one before. The vendor's own total
// of this year has the next year's checks too while its end is put off.
class clsAPPurchases : public Record {
public:
    explicit clsAPPurchases(Database& database) : Record(database, "AP Purchases", "clsAPPurchases") {}

    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode};
    Field<Money> ThisYear{this, "This year"};
    Field<Money> LastYear{this, "Last year"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Vendor"}); }
};
void FillAPPurchases(clsAPPurchases& purchases, int year);

// The invoices that were open at the end of a month, chosen by "Open Invoices".
void FillOpenAPInvoices(clsOpenInvoice& open, const SqlCondition& chosen, const QDate& until);

// A row of "AP Detail": a line of an invoice (Check 0), a payment of a line, or a payment of the whole
// invoice (Line AfterAllLines).
class clsAPDetail : public Record {
public:
    explicit clsAPDetail(Database& database) : Record(database, "AP Detail", "clsAPDetail") {}

    static constexpr short AfterAllLines = 32767;

    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode};
    Field<QString> Invoice{this, "Invoice", 10, NormalizeInvoiceCode};
    Field<quint8> InvType{this, "Type"};
    Field<short> Line{this, "Line"};
    Field<int> Check{this, "Check"};
    Field<int> Account{this, "Account"};
    Field<quint8> Sequence{this, "Sequence"}; // of the posting account, 0 without one
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1};
    Field<Money> Amount{this, "Amount"};
    Field<bool> Hold{this, "Hold"};
    Field<Money> LinePaymentAmount{this, "Line Pmt Amount"};
    Field<Money> LinePaymentDiscount{this, "Line Pmt Discount"};
    Field<Money> PaymentAmount{this, "Pmt Amount"};
    Field<Money> PaymentDiscount{this, "Pmt Discount"};
    // What it paid on the lines taken; all of it when that is every line
    Field<Money> PaidHere{this, "Paid here"};
    Field<Money> DiscountHere{this, "Discount here"};
    Field<QDate> PaidOn{this, "Paid on"}; // the invoice's last payment

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Vendor", "Invoice", "Type", "Line", "Check"});
    }
};
// Takes the lines that fit and the payments of their invoices. False, said, when there are none.
bool FillAPDetail(clsAPDetail& detail, const SqlCondition& chosen, bool linePayments,
                  const QDate& until = {});
