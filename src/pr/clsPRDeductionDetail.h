#pragma once

#include "pr/PRFields.h"
#include "shared/data/OwnedRows.h"

class clsPRDeduction;
class clsPRTimeCardHeader;

// A row of "PR Deduction postings": the part of a pay item's amount that falls on these accounts and costs.
class clsPRDeductionPosting : public Record {
public:
    explicit clsPRDeductionPosting(Database& database = CompanyDatabase())
        : Record(database, "PR Deduction postings", "clsPRDeductionPosting") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>}; // the first four are the key of the item's amounts
    Field<int> Process{this, "Process"};
    Field<QString> Deduction{this, "Deduction", 6, Key<6>};
    ItemState State{this};
    Field<int> DebitAccount{this, "Debit account"};
    Field<int> CreditAccount{this, "Credit account"};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1, UpperCase};
    Field<Money> Amount{this, "Amount"};

protected:
    void Describe(TableLayout& layout) const override;
};

// A row of "PR Deduction detail": what a pay item came to for an employee in one payroll run. An item for the
// whole card has slot 0, one that is computed line by line the slots of their days.
class clsPRDeductionDetail : public Record {
public:
    explicit clsPRDeductionDetail(Database& database = CompanyDatabase())
        : Record(database, "PR Deduction detail", "clsPRDeductionDetail") {}

    static constexpr int Slots = 8;

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<int> Process{this, "Process"};
    Field<QString> Deduction{this, "Deduction", 6, Key<6>};
    ItemState State{this};
    // What the amounts were computed on
    FieldArray<double> RegularHours{this, NumberedNames("Regular hours", Slots), Hours};
    FieldArray<double> OvertimeHours{this, NumberedNames("Overtime hours", Slots), Hours};
    FieldArray<double> PremiumHours{this, NumberedNames("Premium hours", Slots), Hours};
    FieldArray<Money> Pay{this, NumberedNames("Pay", Slots)};
    FieldArray<Money> Amount{this, NumberedNames("Amount", Slots)};
    // The item's when the amounts were computed; clsPRDeduction::ReadTaken gives it with them. Without a function
    // they are not known.
    Field<QString> Func{this, "Function", 2, UpperCase};
    Field<int> Taxable{this, "Taxable"};
    Field<int> AddTax{this, "Add to tax"};
    Field<int> WagesTaxable{this, "Wages taxable"}; // for the wages that are told: the same, unless corrected

    // Begins what the item comes to on the card.
    void Begin(const clsPRTimeCardHeader& card, const clsPRDeduction& item);

    OwnedRows<clsPRDeductionPosting> Postings{this}; // saved with it

    Money TotalAmount() const;         // of all slots
    static QString TotalAmountInSQL(); // the same of rows that a query names "d"
    double TotalHours() const { return FNR(RegularHours[0]() + OvertimeHours[0]() + PremiumHours[0](), 2); }
    // Adds to the posting with these accounts and costs.
    void Post(int debitAccount, int creditAccount, Money amount, const QString& job = {},
              const QString& category = {}, const QString& costClass = {});

    template <class... Keys> bool ReadByDeduction(const char* operation, const Keys&... keys) {
        return ReadBy("By deduction", operation, keys...); // deduction, state, employee, process
    }
    void ClearPayroll(int process); // all of a run, without those of cards that have a check

protected:
    void Describe(TableLayout& layout) const override;
    void Loaded() override { Postings.Forget(); }
    void Store(Bookmark at) override;

private:
    static constexpr Limits Hours{-99999999.99, 999999999.99, 2};
};
