#pragma once

#include "shared/data/Record.h"

class clsJCDetail;

// A row of "JC Payments": a check that paid a cost detail, which its first five fields name. A missing detail
// is created. Payments never change a category's actual cost.
class clsJCPayment : public Record {
public:
    explicit clsJCPayment(Database& database = CompanyDatabase())
        : Record(database, "JC Payments", "clsJCPayment") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Invoice{this, "Invoice", 10, Key<10>};
    Field<int> Check{this, "Check number"};
    Field<Money> Amount{this, "Amount"};
    Field<bool> ReadOnly{this, "Read only"}; // written by Accounts Payable
    Field<bool> ToPrint{this, "Print"};      // still to appear on the payments report

    void SetDetail(const clsJCDetail& detail); // the keys of the cost that it pays

    // Read takes the keys left out from the record and stays within one detail: ">" with the lowest number
    // and then the moves step through its payments.

    bool HasWholeKey() const override; // all keys of its detail
    bool ReadByCheck(const char* operation, int check) { return ReadBy("By check", operation, check); }
    Money TotalPayments(); // all of this payment's detail
    int PostingsToPrint();
    void ClearPrintFlag();

protected:
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout& layout) const override;
    bool ReadKeys(const char* operation, const Values& keys) override;
    void Store(Bookmark at) override;
    QString SaveTitle() const override { return QStringLiteral("Save Payment"); }
};
