#pragma once

#include "shared/data/Record.h"

// Work tables from which the purchasing reports take their figures. The lists are range lists, empty for all.

// A row of "PO Budget Remaining": what is left of a category's budget.
class clsPOBudgetRemaining : public Record {
public:
    explicit clsPOBudgetRemaining(Database& database)
        : Record(database, "PO Budget Remaining", "clsPOBudgetRemaining") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<Money> Budget{this, "Budget"};
    Field<Money> ActualCost{this, "Actual cost"};
    Field<Money> POAmount{this, "PO Amount"};  // issued and not yet invoiced, and the retainage
    Field<Money> Retainage{this, "Retainage"}; // held back from subcontractors
    Field<Money> BudgetAvailable{this, "Budget Available"};
    Field<QString> CategoryName{this, "Category Name", 50};
    Field<QString> JobName{this, "Job Name", 50};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job", "Category"}); }
};
// Jobs that have orders for one of the categories are listed with all their categories, other jobs on request
// with those chosen.
void FillBudgetRemaining(clsPOBudgetRemaining& rows, const QString& jobs, const QString& categories,
                         bool otherJobs);

// A row of "PO Job Status": what an order takes of a category's budget.
class clsPOJobStatus : public Record {
public:
    explicit clsPOJobStatus(Database& database) : Record(database, "PO Job Status", "clsPOJobStatus") {}

    static inline const QString NoOrder = QStringLiteral("ZZZZZZZZZZ"); // the number where there is none

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1};
    Field<QString> Number{this, "PO Number", 10, Key<10>};
    Field<Money> Budget{this, "Budget"};
    Field<Money> LeftToBuy{this, "Left To Buy"}; // what costs, open and pending orders leave of it
    Field<Money> NetInvoiced{this, "Net Invoiced"};
    Field<Money> NetPending{this, "Net Pending"};
    Field<Money> NetIssued{this, "Net Issued"};
    Field<QDate> IssuedDate{this, "Issued Date"};
    Field<QString> POName{this, "PO Name", 50}; // without an order that there is none
    Field<QString> CategoryName{this, "Category Name", 50};
    Field<QString> JobName{this, "Job Name", 50};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job", "Category", "PO Number"}); }
};
struct JobBuyoutChoice {
    QString Vendors, Numbers, Jobs, Categories, Classes;
    bool WithoutOrders = false; // also the other categories of the jobs
};
// False when there is nothing to list.
bool FillJobBuyout(clsPOJobStatus& rows, const JobBuyoutChoice& choice);

// A row of "PO Material Catalog": what a vendor charges for an item, under the division of the item.
class clsPOMaterialCatalog : public Record {
public:
    explicit clsPOMaterialCatalog(Database& database)
        : Record(database, "PO Material Catalog", "clsPOMaterialCatalog") {}

    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> ItemCode{this, "Item Code", 16, Key<16>};
    Field<QString> Region{this, "Region", 15, Key<15>};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<Money> OrderingUnitCost{this, "Ordering Unit Cost"};
    Field<QString> OrderingUnit{this, "Ordering Unit", 6};
    Field<Money> PricingUnitCost{this, "Pricing Unit Cost"};
    Field<QString> PricingUnit{this, "Pricing Unit", 6};
    Field<double> ConversionFactor{this, "Conversion Factor"};
    Field<QString> VendorItemCode{this, "Vendor Item Code", 16};
    Field<Money> PreviousCost{this, "Previous Cost"};

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Division", "Item Code", "Vendor", "Region"});
    }
};
struct MaterialCatalogChoice {
    QString Divisions, Items, UserTags, Vendors;
    bool WithoutPrice = true;
};
// A vendor's price counts for the item in every division; that of its own division goes before others.
void FillMaterialCatalog(clsPOMaterialCatalog& rows, const MaterialCatalogChoice& choice);

// A row of "PO Priced Items": an item for which one of the chosen vendors has a price.
class clsPOPricedItem : public Record {
public:
    explicit clsPOPricedItem(Database& database) : Record(database, "PO Priced Items", "clsPOPricedItem") {}

    Field<QString> Division{this, "Division", 6, Key<6>};
    Field<QString> ItemCode{this, "Item Code", 16, Key<16>};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Division", "Item Code"}); }
};
void FillPricedItems(clsPOPricedItem& rows, const QString& vendors);

// The templates on which the orders request quotations, each once.
QStringList QuotationForms(const QString& numbers, const QString& vendors);
