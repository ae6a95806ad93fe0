#pragma once

#include "jc/JCLibrary.h"
#include "shared/data/Record.h"
#include <array>

inline const QString TMTitle = QStringLiteral("Time & Material Billing");
constexpr int HighestTMInvoice = 99999999;

// The header of a time and material invoice: it bills one customer for the costs of one job.
class clsTMInvoice : public Record {
public:
    explicit clsTMInvoice(Database& database = CompanyDatabase())
        : Record(database, "TM Invoice", "clsTMInvoice") {}

    Field<QString> Customer{this, "Customer", 6, Key<6>};
    Field<QString> Invoice{this, "Invoice", 8, Key<8>}; // one counter serves all customers
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QDate> InvoiceDate{this, "Invoice Date"};
    Field<QDate> DueDate{this, "Due Date"};
    Field<QString> Description{this, "Description", 35};
    Field<QString> SalesMan{this, "Salesman", 35};
    Field<QString> FormName{this, "Form Name", 15};
    Field<QDate> BeginDate{this, "Begin Date"}; // of the costs drawn in
    Field<QDate> EndDate{this, "End Date"};
    Field<int> IncomeAccount{this, "Income Acct"};
    Field<int> ARAccount{this, "Receivable Acct"};
    Field<int> CashAccount{this, "Cash Acct"};
    Field<int> RetAccount{this, "Retainage Acct"};
    Field<int> TaxAccount{this, "Sales Tax Acct"};
    FieldArray<QString> Billed{this, ClassNames(), 1}; // "1" for each of CostClassLetters that is billed
    Field<QString> Processed{this, "Is Processed", 1}; // "1": is in receivables
    Field<QString> CreatedBy{this, "Created By", 50};
    Field<QDateTime> CreatedOn{this, "Created On"};

    bool Bills(const QString& costClass) const {
        const auto index = CostClassLetters.indexOf(costClass);
        return index >= 0 && Billed[int(index)]() == u"1";
    }
    bool ReadByInvoice(const QString& number) { return ReadBy("ByInvoice", "=", number); }
    QString ReceivablesNumber() const { return QStringLiteral("TM") + Invoice().trimmed(); }

    // The number after the highest one given out; 0, said, when there is none left.
    static int NextInvoiceNo();

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Customer", "Invoice"});
        layout.Index("ByInvoice", {"Invoice"});
    }

private:
    static const QList<QByteArray>& ClassNames();
};

// A line of such an invoice: a cost of the job, an item of the catalog, or what was typed.
class clsTMDetail : public Record {
public:
    explicit clsTMDetail(Database& database = CompanyDatabase())
        : Record(database, "TM Detail", "clsTMDetail") {}

    Field<QString> Customer{this, "Customer", 6, Key<6>};
    Field<QString> Invoice{this, "Invoice", 8, Key<8>};
    Field<QString> Source{this, "Source", 2}; // "JC" job cost, "IC" catalog
    AutoNumber LineNo{this, "Line Number"};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> LineInvoice{this, "Line Invoice", 11};
    Field<QString> Description{this, "Description", 50};
    Field<Money> Amount{this, "Amount"};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> ItemNo{this, "Item No", 6, Key<6>};
    Field<QString> Class{this, "Class", 1};
    Field<double> Quantity{this, "Quantity"};
    Field<Money> UnitCost{this, "Unit Cost"};
    Field<QString> Pricing{this, "Pricing", 1};           // "U" by the unit's cost, "S" by its sale price
    Field<QString> OriginalKey{this, "Original Key", 50}; // of the cost that it bills (JoinDetailKey)
    // What that, or the catalog's item, cost when the user last saw it, whatever is billed for it: "$1,000.00"; older
    // lines don't know
    Field<QString> OriginalAmount{this, "Original Amount", 20};

protected:
    void Describe(TableLayout& layout) const override {
        layout.Index("ByInvoice", {"Customer", "Invoice", "Source", "Line Number"});
        layout.Index("ByCost", {"Original Key"});
        layout.BelongsTo("TM Invoice", {"Customer", "Invoice"});
    }
};

// What is added to one class of costs, or as overhead or profit.
struct Markup {
    static constexpr int LongestDescription = 20;
    Money Basis;
    QString Description;
    double Percentage = 0;
    Money Amount, Billed;
    bool IsSalesTax() const { return Description.contains(QStringLiteral("sales tax"), Qt::CaseInsensitive); }
};

// Rows 0 to 5 for CostClassLetters; overhead is taken of their total, profit of that and the overhead.
struct Markups : std::array<Markup, 8> {
    static constexpr int Overhead = 6, Profit = 7;
    static QString Caption(int row);

    void Calculate(); // from the bases of the classes
    Money Total() const { return at(Profit).Billed; }
    Money SalesTax() const;
};

// The markups of an invoice as they are stored.
class clsTMMarkup : public Record {
public:
    explicit clsTMMarkup(Database& database = CompanyDatabase())
        : Record(database, "TM Markup", "clsTMMarkup") {}

    Field<QString> Customer{this, "Customer", 6, Key<6>};
    Field<QString> Invoice{this, "Invoice", 8, Key<8>};

private:
    struct Row {
        Row(Record* record, int row);
        Field<Money> Cost;
        Field<QString> Description;
        Field<double> Rate;
        Field<Money> Amount, Billed;
    };
    Row rows[8] = {{this, 0}, {this, 1}, {this, 2}, {this, 3}, {this, 4}, {this, 5}, {this, 6}, {this, 7}};

public:
    Field<Money> PreviousBilled{this, "Previous Billed"}; // that the job counts as billed already

    Markups Rows() const;
    void SetRows(const Markups& markups);

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Customer", "Invoice"});
        layout.BelongsTo("TM Invoice", {"Customer", "Invoice"});
    }
};

// An item that invoices bill besides job costs, with the prices of one vendor.
class clsTMCatalog : public Record {
public:
    explicit clsTMCatalog(Database& database = CompanyDatabase())
        : Record(database, "TM Catalog", "clsTMCatalog") {}

    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> ItemNo{this, "Item No", 6, Key<6>};
    Field<QString> Class{this, "Class", 1};
    Field<QString> Description{this, "Description", 50};
    Field<Money> UnitCost{this, "Unit Cost"};
    Field<QString> UnitDescription{this, "Unit Description", 4};
    Field<Money> SalePrice{this, "Sale Price"};
    Field<QString> CreatedBy{this, "Created By", 50};
    Field<QDateTime> CreatedOn{this, "Created On"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Vendor", "Item No"}); }
};
