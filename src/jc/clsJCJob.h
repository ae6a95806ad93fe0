#pragma once

#include "shared/data/Record.h"

// A row of "JC Jobs": a house or a contract that costs are charged to. Its deletion takes its categories,
// their cost details and payments along; a new job number moves them all.
class clsJCJob : public Record {
public:
    explicit clsJCJob(Database& database = CompanyDatabase()) : Record(database, "JC Jobs", "clsJCJob") {}

    static constexpr Limits Percent{-999.99, 999.99, 2};

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Project{this, "Project number", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    FieldArray<double> Markup{this, MarkupNames(), Percent}; // percent, in the order of CostClassLetters
    Field<Money> ContractAmount{this, "Contract amount"};
    Field<Money> BilledFromTM{this, "Amount billed from T&M"}; // each processed invoice adds to it

    Field<Money> RemovedInvoices{this, "Removed invoices"}; // billed by receivables invoices that are removed

    // Site
    Field<QString> Address1{this, "Address 1", 50};
    Field<QString> Address2{this, "Address 2", 50};
    Field<QString> City{this, "City", 50};
    Field<QString> State{this, "State", 2};
    Field<QString> Zip{this, "Zip", 50};
    Field<QString> CityStateZip{this, "City/State/Zip"};
    Field<QString> County{this, "County", 50};
    Field<QString> Block{this, "Block #", 50};
    Field<QString> Lot{this, "Lot #", 20};
    Field<QString> Contact{this, "Contact", 50};
    Field<QString> Phone{this, "Phone", 0, FormatPhone};

    // Purchaser
    Field<QString> PurchaserName{this, "Purchaser name", 50};
    Field<QString> PurchaserAddress1{this, "Purchaser address 1", 50};
    Field<QString> PurchaserAddress2{this, "Purchaser address 2", 50};
    Field<QString> PurchaserCity{this, "Purchaser City", 50};
    Field<QString> PurchaserState{this, "Purchaser State", 2};
    Field<QString> PurchaserZip{this, "Purchaser Zip", 10};
    Field<QString> PurchaserCityStateZip{this, "Purchaser City/State/Zip"};
    Field<QString> PurchaserContact{this, "Purchaser contact", 50};
    Field<QString> PurchaserPhone{this, "Purchaser phone", 0, FormatPhone};

    // Lender
    Field<QString> LenderName{this, "Lender name", 50};
    Field<QString> LenderLoan1Number{this, "1st loan number", 12};
    Field<Money> LenderLoan1Amount{this, "1st loan amount"};
    Field<QString> LenderLoan2Number{this, "2nd loan number", 12};
    Field<Money> LenderLoan2Amount{this, "2nd loan amount"};

    Field<QDate> StartDate{this, "Job start date"};
    Field<QDate> FinishDate{this, "Job finish date"};
    Field<QString> BuildingPermit{this, "Building permit number", 50};
    Field<double> SalesTaxRate{this, "Sales tax rate", {-999.99, 999.99, 4}};
    Field<bool> PercentComplete{this, "Percent complete"}; // reported so; otherwise as a completed contract
    Field<int> Account{this, "Account"};                   // General Ledger account of the job's costs
    FieldArray<QString> UserDefined{this, NumberedNames("User", 10), 50};

    bool ReadByName(const char* operation, const QString& name) { return ReadBy("ByName", operation, name); }
    CodeList List(bool byName = false) { return ListCodes(Job, Name, byName); }
    Money TotalBudget() { return OfCategories("Budget"); }
    Money TotalCosts() { return OfCategories("Actual"); }

protected:
    void Describe(TableLayout& layout) const override;
    QString SaveTitle() const override { return QStringLiteral("Save Job"); }
    QString DeleteTitle() const override { return QStringLiteral("Deleting a Job"); }

private:
    static const QList<QByteArray>& MarkupNames();
    Money OfCategories(const char* column); // their sum
};
