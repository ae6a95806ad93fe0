#pragma once

#include "shared/data/Record.h"

// One signed amount for one account. In the company the table holds the postings that wait for processing,
// in a month's archive those of the month that were processed.
//
// Sign rule for every writer: a debit or credit of x is x when that side is the account's normal balance and
// -x otherwise (SignedAmountOf). Writers post only to accounts that clsGLAccount::IsGLPostingAccount accepts,
// and no zero amounts.
class clsGLPosting : public Record {
public:
    explicit clsGLPosting(Database& database = CompanyDatabase())
        : Record(database, "GL Postings", "clsGLPosting") {}

    AutoNumber Key{this, "Key"};
    Field<int> Account{this, "Account"};
    Field<short> Sequence{this, "Sequence"}; // with Account the row of the chart; Save finds it when not set
    Field<Money> Amount{this, "Amount"};
    Field<QString> Source{this, "Source", 2}; // "AP", "AR", "PR" or "GJ"
    Field<QDate> PostingDate{this, "Posting date"};
    Field<QString> Description{this, "Description", 50};
    Field<QString> Reference{this, "Reference", 11};
    Field<short> Cleared{this, "Cleared"}; // 0 outstanding, 1 cleared, 2 does not pass through the bank
    Field<QString> Job{this, "Job", 6, FormatJobNumber}; // of journal postings that also go to job cost
    Field<QString> Category{this, "Category", 6, FormatJobNumber};
    Field<QString> Class{this, "Class", 1, ClassLetter};
    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode};
    Field<QString> Invoice{this, "Invoice", 10, NormalizeInvoiceCode};
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};

    // The one posting with this record's account, description and reference (those that are set), for writers
    // who gather amounts in it. Read with key 0 loads it too, though it answers false.
    bool ReadByContent();

    QString NormalBalance(); // "D" or "C", "" when the account is no posting account

    int PostingsToPrint(const QString& source); // those of the open month
    using Record::RecordCount;
    int RecordCount(const QString& source);

protected:
    // A new account without a sequence of its own takes that of the account's posting row.
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout&) const override {}
    bool ReadKeys(const char* operation, const Values& keys) override;

private:
    static QString ClassLetter(const QString& text) { return text.left(1).toUpper(); }
    Database& Accounts();
};

// The amount as a posting stores it: a debit ('D') or credit ('C') to an account with that normal balance.
inline Money SignedAmountOf(char side, Money amount, const QString& normalBalance) {
    return normalBalance == QLatin1Char(side) ? amount : -amount;
}
