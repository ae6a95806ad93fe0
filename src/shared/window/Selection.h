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
    Crafts,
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
    enum Modules { AP, AR, CB, GL, JC, PR, TM, PO };
    Modules Module = AP; // that asks
    int Database = 0;    // 0: the codes as the module knows them; 1: all of the company
    int WhatPO = 0;
    bool Unpaid = false;          // only vendors with unpaid invoices
    bool IncludeInactive = false; // employees
    bool TakeInactive = false;    // their codes can be typed, though they are not listed
    QString Job, Category, Vendor, Customer, Contract, Division, Region, Item;
};

// A module tells a list once, in the .cpp file of its record class's windows, and how to look up the name of
// one code where the list may be long:
//
//     static const CodeSource vendors(
//         Codes::Vendors, [](const CodeContext& context) { … return names; },
//         [](const QString& code, const CodeContext&) {
//             clsAPVendor vendor;
//             return vendor.Read("=", code) ? vendor.Name() : QString();
//         });
//
// A module that has a list of its own, or only uses some of the codes, tells that beside the general one:
//
//     static const CodeSource billed(Codes::Customers, CodeContext::TM, [](const CodeContext&) { … });
class CodeSource {
public:
    using Lister = std::function<CodeList(const CodeContext&)>;
    using Namer = std::function<QString(const QString& code, const CodeContext&)>;
    CodeSource(Codes kind, Lister list, Namer name = {});
    CodeSource(Codes kind, CodeContext::Modules module, Lister list, Namer name = {});
};
CodeList ListOf(Codes kind, const CodeContext& context = {});
QString NameOf(Codes kind, const QString& code, const CodeContext& context = {});

// For a field where names are typed: the names of a list that is in their order as its codes. Those that
// several bear, and blank ones, have their code behind them: "Smith (SMI2)".
CodeList ByName(const CodeList& list);
QString NameAlone(const CodeAndName& named); // without that code
// Who is meant there by a listed name, a code, or the beginning of a name. Of several who bear a name that is typed
// without the code it is the only likely one; else all of them come back, and the window asks with WhichOne.
CodeList MeantByName(const QString& typed, const CodeList& likely, const CodeList& all);
QString WhichOne(const CodeList& several);

QString CaptionOf(Codes kind); // "Vendors"
QString HeadingOf(Codes kind); // "Vendor"
int WidthOf(Codes kind);       // of the keys in its range lists (RangeList.h)

// A window of a module's own that picks a code in place of the list; "" when cancelled. One for a module is
// shown when that module asks.
class CodePicker {
public:
    using Picker = std::function<QString(const CodeContext&)>;
    CodePicker(Codes kind, Picker pick);
    CodePicker(Codes kind, CodeContext::Modules module, Picker pick);
};
CodePicker::Picker PickerOf(Codes kind, const CodeContext& context = {}); // empty: the list does

// Lets the user choose codes and ranges of them from lists, side by side, or type "1, 5-9, AAA-ZZZ". An empty
// list takes all. False when cancelled, and the lists stay as they were. Categories follow the jobs chosen
// beside them.
struct RangeChoice {
    Codes Kind;
    QString List;
    CodeContext Context = {};
};
bool ChooseRanges(const QString& caption, QList<RangeChoice>& choices);

// A file to open or to write, "" when the user cancels. The filter reads "XML (*.xml);;All files (*.*)"; its
// first ending is added to a name typed without one. The start is a folder, or the file proposed. What
// becomes of a file that exists is asked by the caller.
QString ChooseFile(const QString& caption, const QString& filter, const QString& start = {});
QString ChooseFileToWrite(const QString& caption, const QString& filter, const QString& start = {});

// The range lists of a report or process; ShowForm lets the user change those of one kind.
class clsParse {
public:
    enum Kinds { JobsAndCategories, Vendors, Accounts, Projects, Employees, Deductions, Companies };
    bool ShowForm(int kind); // false when cancelled

    QString JobParse, CategoryParse, VendorParse, AccountParse, ProjectParse, EmployeeParse, DeductionParse,
        CompanyParse;
    bool HideCategories = false;
    bool Unpaid = false;
    bool IncludeInactiveEmployees = false;
    Codes AccountKind = Codes::Accounts;
};

// The same, one list at a time; each is true when the list chosen is not empty.
class clsParses : public CodeContext {
public:
    bool ParseVendor() { return Parse(Codes::Vendors, Vendor); }
    bool ParseCustomer() { return Parse(Codes::Customers, Customer); }
    bool ParseContract() { return Parse(Codes::Contracts, Contract); }
    bool ParsePO() { return Parse(Codes::PurchaseOrders, APO); }
    bool ParseJob() { return Parse(Codes::Jobs, Job); }
    bool ParseCategory() { return Parse(Codes::Categories, Category); }
    bool ParseClass() { return Parse(Codes::Classes, Class); }
    bool ParseInvoice() { return Parse(Codes::Invoices, Invoice); }
    bool ParseBuyer() { return Parse(Codes::Buyers, Buyer); }
    bool ParseDivision() { return Parse(Codes::Divisions, Division); }
    bool ParseItem() { return Parse(Codes::Items, Item); }
    bool ParseUserTag() { return Parse(Codes::UserTags, UserTag); }
    bool ParseRegion() { return Parse(Codes::Regions, Region); }

    QString APO, Class, Invoice, Buyer, UserTag; // and those of the context

private:
    bool Parse(Codes kind, QString& list);
};

// Picks one code; "" when cancelled. What it inherits narrows the lists. Items, invoices and purchase orders
// are those of the module, all other codes those of the company.
class clsPick : public CodeContext {
public:
    QString PickVendor() const { return Pick(Codes::Vendors); }
    QString PickArchitect() const { return Pick(Codes::Vendors); }
    QString PickCustomer() const { return Pick(Codes::Customers); }
    QString PickContract() const { return Pick(Codes::Contracts); }
    QString PickInvoice() const { return Pick(Codes::Invoices); }
    QString PickJob() const { return Pick(Codes::Jobs); }
    QString PickCategory() const { return Pick(Codes::Categories); }
    QString PickClass() const { return Pick(Codes::Classes); }
    QString PickAccount() const { return Pick(Codes::Accounts); }
    QString PickDivision() const { return Pick(Codes::Divisions); }
    QString PickItem() const { return Pick(Codes::Items); }
    QString PickRegion() const { return Pick(Codes::Regions); }
    QString PickRemark() const { return Pick(Codes::Remarks); }
    QString PickReason() const { return Pick(Codes::Reasons); }
    QString PickResolution() const { return Pick(Codes::Resolutions); }
    QString PickPO() const { return Pick(Codes::PurchaseOrders); }

private:
    QString Pick(Codes kind) const;
};
