#pragma once

#include "shared/data/Record.h"

// Work tables from which the reports on jobs take their figures.

// A row of "JC Standing": how a category stands by its budget, with what is still held back from its subcontractors.
class clsJCStanding : public Record {
public:
    explicit clsJCStanding(Database& database) : Record(database, "JC Standing", "clsJCStanding") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<Money> Retainage{this, "Retainage"};
    Field<Money> Variance{this, "Variance"}; // over or (under)
    Field<Money> Projected{this, "Projected"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job", "Category"}); }
};
// Of these jobs; the lists here are range lists, empty for all.
void FillStandings(clsJCStanding& rows, const QString& jobs);

// "Over (under) counts retainage held back from subcontractors." for the head of a report; "" while none is.
QString CountsRetainage(const QString& figures, const QString& jobs, const QString& categories = {});

// A row of "JC Detail" as reports have it: a job, one of its categories, a cost detail of that, or a payment
// of the detail. The key has them in the order in which they are printed.
class clsJCReportLine : public Record {
public:
    explicit clsJCReportLine(Database& database) : Record(database, "JC Detail", "clsJCReportLine") {}

    enum Types { JobLine = 1, CategoryLine, DetailLine, PaymentLine };

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<quint8> RecType{this, "RecType"};
    Field<QString> Name{this, "Name", 50};
    Field<QString> Thousands{this, "1000s",
                             6}; // category 1250: 1000 and 1200; blank for one that is no number
    Field<QString> Hundreds{this, "100s", 6};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<Money> Budget{this, "Budget"};
    Field<Money> Amount{this, "Amount"}; // of a category only when its details are not listed
    Field<Money> Variance{this, "Variance"};
    Field<double> PercentComplete{this, "Percent complete"}; // 1 is complete
    Field<QString> Class{this, "Class", 1};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Invoice{this, "Invoice", 10, Key<10>};
    Field<QString> InvoiceDescription{this, "Invoice description", 50};
    Field<QDate> InvoiceDate{this, "Invoice date"};
    Field<QDate> ProcessingDate{this, "Processing date"};
    Field<bool> Billed{this, "Billed"};
    Field<double> Hours{this, "Hours"};
    Field<Money> Payment{this, "Payment"};
    Field<int> Check{this, "Check"};
    Field<QDate> PaymentDate{this, "Payment date"};

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Job", "Category", "Class", "Vendor", "Invoice", "Check"});
    }
};

// What the detail report lists.
struct JobDetailChoice {
    QString Jobs, Categories, Vendors, Classes;
    bool Details = true; // otherwise only jobs and all their categories
    bool Billed = true, Unbilled = true;
    bool EmptyCategories = true; // those without cost details too
    bool Payments = false;       // one by one
    bool AllDates = true;        // or invoices from … to
    QDate From, To;
};
// The user may cancel the listing of details between two jobs; those listed by then stay. False when others
// are missing.
bool FillJobDetailReport(clsJCReportLine& lines, const JobDetailChoice& choice);

// A row of "JC Profit/Loss": how a job stands by its costs and what was invoiced.
class clsJCProfitLoss : public Record {
public:
    explicit clsJCProfitLoss(Database& database) : Record(database, "JC Profit/Loss", "clsJCProfitLoss") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    Field<Money> ContractAmount{this, "Contract amount"};
    Field<double> PercentComplete{this, "Percent complete"}; // 100 is complete
    Field<Money> Earned{this, "Earned"};
    Field<Money> Billed{this, "Billed"};
    Field<Money> OverUnderBilled{this, "Over/Under Billed"};
    Field<Money> ActualCost{this, "Actual cost"};
    Field<Money> WorkDone{this, "Work done"}; // at cost, with what is held back from subcontractors
    Field<Money> ProjectedTotal{this, "Projected total"};
    Field<Money> ProjectedProfit{this, "Projected profit"};
    Field<Money> ProfitToDate{this, "Profit to date"};
    Field<Money> CostToComplete{this, "Cost to complete"};
    Field<Money> ContractBalance{this, "Contract balance"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job"}); }
};
void FillProfitLoss(clsJCProfitLoss& rows, const QString& jobs);
