#pragma once

#include "shared/data/Record.h"

// A row of "Locks": what a user holds, seen by everybody who works in the company.
class clsLock : public Record {
public:
    explicit clsLock(Database& database = CompanyDatabase()) : Record(database, "Locks", "clsLock") {}

    AutoNumber Key{this, "Key"};
    Field<QString> User{this, "User", 50};
    Field<QString> Function{this, "Function", 10};
    Field<QString> SystemLock{this, "System lock", 2};   // "EX" or "RO"
    Field<QString> ModuleLock{this, "Module lock", 50};  // "AP,GL"
    Field<QString> RecordLock{this, "Record Lock", 100}; // a record type and its key

protected:
    void Describe(TableLayout& layout) const override { layout.Index("By user", {"User", "Function"}); }
};
