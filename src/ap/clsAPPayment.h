#pragma once

#include "shared/data/Record.h"

// What both records of payments share. Reads stay with one vendor, except those by check.
class APPaymentRecord : public Record {
public:
    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode}; // with Invoice and Type the invoice's key
    Field<QString> Invoice{this, "Invoice", 10, NormalizeInvoiceCode};
    Field<quint8> Processed{this, "Type"}; // 0 for a payment of the pending copy

protected:
    using Record::Record;
    bool ReadKeys(const char* operation, const Values& keys) override;
};

// A row of "AP Payments": what a check pays of an invoice.
class clsAPPayment : public APPaymentRecord {
public:
    explicit clsAPPayment(Database& database = CompanyDatabase())
        : APPaymentRecord(database, "AP Payments", "clsAPPayment") {}

    Field<int> Check{this, "Check"};
    Field<QDate> CheckDate{this, "Date"};
    Field<Money> Amount{this, "Amount"};
    Field<Money> Discount{this, "Discount"}; // taken with this check

    // By check, vendor, invoice and type, or the first of these.
    template <class... Keys> bool ReadByCheck(const char* operation, const Keys&... keys) {
        return ReadBy("By check", operation, keys...);
    }

protected:
    void Describe(TableLayout& layout) const override;
    QString SaveTitle() const override { return QStringLiteral("Save Payment"); }
};

// A row of "AP JC Payments": the part of a payment that falls on one line of the invoice.
class clsAPJCPayment : public APPaymentRecord {
public:
    explicit clsAPJCPayment(Database& database = CompanyDatabase())
        : APPaymentRecord(database, "AP JC Payments", "clsAPJCPayment") {}

    Field<short> Line{this, "Line"};
    Field<int> Check{this, "Check"};
    Field<Money> Amount{this, "Amount"};
    Field<Money> Discount{this, "Discount"};
    Field<Money> DiscountLost{this, "Discount lost"}; // its part of what the line has lost
    Field<Money> WCGLI{this, "WC/GLI"};               // how much of the line's withholding it covers

    // Deletes the payments that a check made on all lines of an invoice; false when it made none.
    bool DeleteByPayment(const QString& vendor, const QString& invoice, int processed, int check);

protected:
    void Describe(TableLayout& layout) const override;
    QString SaveTitle() const override { return QStringLiteral("Save Line"); }
};
