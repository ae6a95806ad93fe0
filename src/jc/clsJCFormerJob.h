#pragma once

#include "shared/data/Record.h"

// A row of "JC Former Jobs": what removed receivables invoices have billed a job that is not on file. It may
// come back from an archive.
class clsJCFormerJob : public Record {
public:
    explicit clsJCFormerJob(Database& database = CompanyDatabase())
        : Record(database, "JC Former Jobs", "clsJCFormerJob") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<Money> RemovedInvoices{this, "Removed invoices"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job"}); }
};

// To be called with each receivables invoice that is removed: its job stays billed by it, also while it is away.
void AddRemovedInvoices(const QString& job, Money billed);
// What the company has under the number, the sum of a former job included, which is then forgotten.
Money TakeRemovedInvoices(const QString& job);
