#pragma once

#include "shared/data/Record.h"

// A bank account that is reconciled, with the figures of the statement at hand.
class clsBankAcct : public Record {
public:
    explicit clsBankAcct(Database& database = CompanyDatabase())
        : Record(database, "Bank account", "clsBankAcct") {}

    Field<QString> Name{this, "Name", 50};
    Field<QString> Number{this, "Number", 20};
    Field<int> StartingCheck{this, "Starting check"};
    Field<int> EndingCheck{this, "Ending check"};
    Field<int> CashAccount{this, "Cash account"};
    Field<int> ServiceChargeAccount{this, "Service charge account"};
    Field<int> InterestAccount{this, "Interest account"};
    // Its checks include those of payables and of payroll. That counts only where the cash account that a check
    // was posted to doesn't tell the bank account.
    Field<bool> AP{this, "AP"};
    Field<bool> PR{this, "PR"};
    Field<QDate> StatementStartDate{this, "Statement start date"};
    Field<QDate> StatementEndDate{this, "Statement end date"}; // blank between reconciliations
    Field<Money> OpeningBalance{this, "Opening balance"};
    Field<Money> ServiceCharge{this, "Service charge"};
    Field<Money> Interest{this, "Interest"};
    Field<Money> ClosingBalance{this, "Closing balance"};
    // Since when its statements list what payables invoices charge to the cash account; blank: always
    Field<QDate> InvoicesFrom{this, "Invoices from"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Name"}); }
};
