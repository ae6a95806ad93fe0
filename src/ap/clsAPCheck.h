#pragma once

#include "ap/clsAPPayment.h"
#include <list>

// A row of "AP Checks". A voided check keeps its number, without vendor and amount. One that a pending
// invoice names has amount 0 until that is processed. Numbers below 0 stand for checks that paid invoices of
// older books and are no longer known.
class clsAPCheck : public Record {
public:
    explicit clsAPCheck(Database& database = CompanyDatabase())
        : Record(database, "AP Checks", "clsAPCheck") {}

    Field<int> Check{this, "Check"};
    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode};
    Field<QDate> CheckDate{this, "Date"};
    Field<Money> Amount{this, "Amount"}; // the sum of its processed payments
    Field<bool> Printed{this, "Printed"};
    Field<bool> Cleared{this, "Cleared"}; // the bank, as its reconciliation found
    Field<QString> Note{this, "Note", 50};
    Field<int> CashAccount{this, "Cash account"}; // that it was posted to; 0: not known

    // ReadByVendor and ReadByDate go on through "PrimaryKey" afterwards; without values they start from the record's own.
    template <class... Keys> bool ReadByVendor(const char* operation, const Keys&... vendorAndCheck) {
        return ReadBy("ByVendor", operation, vendorAndCheck...);
    }
    template <class... Keys> bool ReadByDate(const char* operation, const Keys&... dateAndCheck) {
        return ReadBy("ByDate", operation, dateAndCheck...);
    }

    // What it pays, without payments that go when a pending deletion is processed.
    std::list<clsAPPayment> Payments();

    bool CheckExists(int number, bool reuseVoided = false); // without voided ones when they may be reused

    // Check numbers, in their order
    QList<int> List(const QString& vendor = {}, bool includeVoided = false, bool includeZero = false);
    QList<int> ListThisYear(int year); // from that year on
    QList<int> ListUnprinted();
    QList<int> Uncleared();

    void VerifyCheckAmounts(); // makes each amount the sum of the processed payments

    bool HasWholeKey() const override { return Check() != 0; }

protected:
    void Describe(TableLayout& layout) const override;

private:
    QList<int> Numbers(const QString& condition, const Values& bound = {});
};
