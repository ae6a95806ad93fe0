#pragma once

#include "shared/window/Typing.h"

// Lists of codes, filled by the modules that own them and used by drop-downs, pick lists and range lists
// alike.
enum class Codes {
    Jobs,
    Categories, // of a job, or of a range list of jobs; else of all
    Classes,
    Projects,
    Accounts, // the posting accounts
    BalanceSheetAccounts,
    IncomeStatementAccounts,
    Vendors,
    Customers,
    Contracts,
    Invoices,
    Employees,
    Deductions,
    Companies,
    Divisions, // of the master catalog
    Items,
    Regions,
    PurchaseOrders,
    Buyers,
    UserTags,
    Remarks,
    Reasons,
    Resolutions
};

// What narrows a list; each list uses what it knows.
struct CodeContext {
    int Module = 0; // 0 AP, 1 AR, 2 CB, 3 GL, 4 JC, 5 PR, 6 TM, 7 PO
    int Database = 0;
    int WhatPO = 0;
    bool Unpaid = false;          // only vendors with unpaid invoices
    bool IncludeInactive = false; // employees
    QString Job, Category, Vendor, Customer, Contract, Division, Region, Item;
};

// A module tells a list once, in the .cpp file of its record class's windows:
//
//     static const CodeSource vendors(Codes::Vendors, [](const CodeContext& context) { … return names; });
class CodeSource {
public:
    CodeSource(Codes kind, std::function<CodeList(const CodeContext&)> list);
};
CodeList ListOf(Codes kind, const CodeContext& context = {});
QString NameOf(Codes kind, const QString& code, const CodeContext& context = {});
