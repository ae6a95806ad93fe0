#pragma once

#include "shared/data/Record.h"

// A row of "JC Detail": one cost charged to a job, category, class, vendor (or employee) and invoice (or
// check or payroll run). Every module that posts job costs writes them through this class.
//
// The actual cost of a category is the sum of its details: a save adds the change of the amount, a deletion
// takes it away, in one transaction with the row. A missing category is created, so that no posting is lost.
class clsJCDetail : public Record {
public:
    explicit clsJCDetail(Database& database = CompanyDatabase())
        : Record(database, "JC Detail", "clsJCDetail") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1}; // one of CostClassLetters
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Invoice{this, "Invoice", 10, Key<10>};
    Field<QDate> InvoiceDate{this, "Invoice date"};
    Field<QDate> ProcessingDate{this, "Processing date"};
    Field<QString> Name{this, "Name", 50};
    Field<Money> Amount{this, "Amount"};
    Field<bool> Billed{this, "Billed"}; // on a time and material invoice
    Field<double> Hours{this, "Hours", Limits{-99999999.99, 999999999.99, 2}};
    Field<bool> ReadOnly{this, "Read Only"}; // written by Accounts Payable or Payroll
    Field<bool> ToPrint{this, "Print"};      // still to appear on the job cost posting report
    // The part of the amount that journal postings have made. Payables set only the rest, which may also have
    // been typed by hand until the invoice came.
    Field<Money> FromJournal{this, "Journal amount"};
    // By how much it was typed over in the job since its invoice came: above or below what is posted.
    Field<Money> Typed{this, "Typed amount"};

    // Read takes the keys left out from the record. The row reached must belong to the job and category
    // given; with blank class, vendor and invoice ">=" reaches the category's first detail.

    bool HasWholeKey() const override; // all five keys
    // Adds the amount and hours of this new record to the cost that is stored under its key, or begins it
    // with the rest of its values. A cost that comes to nothing goes, with its payments. What a check has
    // paid of the amount at once is added to that check's payment likewise. False when the key is not
    // complete.
    bool Post(int paidByCheck = 0);
    using Record::RecordCount;
    int RecordCount(const QString& job, const QString& category);
    Money TotalPayments(); // of this detail, by check
    int PostingsToPrint();
    void ClearPrintFlag();

protected:
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout& layout) const override;
    bool ReadKeys(const char* operation, const Values& keys) override;
    bool DeleteKeys(const Values& keys) override;
    void Store(Bookmark at) override;
    QString SaveTitle() const override { return QStringLiteral("Save Detail"); }

private:
    struct Cost {
        Value Job, Category;
        Money Amount;
    };
    Cost Stored(Bookmark at);
    void AddToActual(const Cost& of, Money change);
};
