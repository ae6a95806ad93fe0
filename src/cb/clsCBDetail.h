#pragma once

#include "shared/data/Record.h"

// What a line of a schedule of values says of the work, and what follows from it.
struct ScheduleFigures {
    Money Scheduled, PreviousWIP, WIPThisPeriod, Stored;

    Money Completed() const { return PreviousWIP + WIPThisPeriod + Stored; }
    Money Balance() const { return Scheduled - Completed(); }
    double Percentage() const { // 0 without a scheduled value
        return Scheduled ? Completed().ToDouble() / Scheduled.ToDouble() * 100 : 0;
    }
    // The work of this period is what the line then lacks.
    void Complete(double percentage) {
        WIPThisPeriod = Scheduled.Times(percentage / 100) - Stored - PreviousWIP;
    }
    Money Retainage(double wipRate, double materialsRate) const { // in percent
        return ((PreviousWIP + WIPThisPeriod).Times(wipRate / 100, 4) + Stored.Times(materialsRate / 100, 4))
            .Rounded();
    }
};

// A line of a contract's schedule of values, as it stands or as it was when last processed.
class ContractLine : public Record {
public:
    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Contract{this, "ContractID", 6, Key<6>};
    Field<QString> ItemNo{this, "ItemNo", 5, Key<5>};
    Field<quint8> Processed{this, "Processed"};
    Field<QString> COID{this, "COID", 2, Key<2>}; // blank but for change orders
    Field<QString> Status{this, "Status", 1};     // "N": new this period, "A": approved in a prior request
    Field<QString> Description{this, "Description", 50};
    Field<Money> ScheduledValue{this, "ScheduledValue"};
    Field<Money> PriorScheduledValue{this, "PriorScheduledValue"}; // at the last processed request
    Field<Money> PreviousWIP{this, "PreviousWIP"};
    Field<Money> WIPThisPeriod{this, "WIPThisPeriod"};
    Field<Money> MaterialsStored{this, "MaterialsStored"}; // presently
    Field<Money> Retainage{this, "Retainage"};             // held to date
    Field<Money> PriorRetainage{this, "PriorRetainage"};
    Field<quint8> Temp{this, "Temp"};
    Field<Money> PrevApplications{this, "PrevApplications"}; // its share of them, net of retainage
    Field<Money> CurApplication{this, "CurApplication"};     // of the last one processed

    ScheduleFigures Figures() const {
        return {ScheduledValue(), PreviousWIP(), WIPThisPeriod(), MaterialsStored()};
    }
    bool IsChangeOrder() const { return !COID().isEmpty(); }

protected:
    using Record::Record;
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"CustomerID", "ContractID", "ItemNo"});
    }
};

class clsCBDetail : public ContractLine {
public:
    explicit clsCBDetail(Database& database = CompanyDatabase())
        : ContractLine(database, "CB Detail", "clsCBDetail") {}

protected:
    void Describe(TableLayout& layout) const override {
        ContractLine::Describe(layout);
        layout.BelongsTo("CB Information", {"CustomerID", "ContractID"});
    }
};
