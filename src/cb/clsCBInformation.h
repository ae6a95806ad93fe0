#pragma once

#include "cb/clsCBDetail.h"

// The header of a contract, as it stands or as it was when its last payment request was processed, and the
// figures of a payment application that follow from its lines.
class ContractHeader : public Record {
public:
    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Contract{this, "ContractID", 6, Key<6>};
    Field<quint8> Processed{this, "Processed"}; // 0: carries a payment request that waits
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<short> Operation{this, "Operation"};
    Field<quint8> Temp{this, "Temp"};
    Field<QDate> ContractDate{this, "ContractDate"};
    Field<QDate> DueDate{this, "DueDate"};
    Field<QString> ProjectNo{this, "ProjectNo", 6};
    Field<QString> Architect{this, "Architect", 6, Key<6>}; // a vendor
    Field<short> ApplicationNo{this, "ApplicationNo"};
    Field<QDate> PeriodFrom{this, "PeriodFrom"};
    Field<QDate> PeriodTo{this, "PeriodTo"};
    Field<double> WIPRetainage{this, "RetainageForWIP", Limits{-999.99, 999.99, 2}}; // rates in percent
    Field<double> SMatRetainage{this, "RetainageForMaterials", Limits{-999.99, 999.99, 2}};
    Field<bool> LinkToAR{this, "LinkAR"}; // its requests become receivables invoices
    Field<QString> Description{this, "Description", 50};
    Field<int> IncomeAccount{this, "IncomeAccount"};
    Field<int> ARAccount{this, "ReceivablesAccount"};
    Field<int> CashAccount{this, "CashAccount"};
    Field<int> RetAccount{this, "RetainageAccount"};
    Field<int> TaxAccount{this, "SalesTaxAccount"};
    Field<Money> PriorCompleted{this, "PriorCompletedStored"}; // as of the last processed request
    Field<Money> PriorPreviousApp{this, "PriorPrevApplications"};
    Field<Money> PriorWIPRetainage{this, "PriorWIPRetainage"};
    Field<Money> PriorMatRetainage{this, "PriorMatlRetainage"};
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};

    // The last processed application and the current one: computed, never stored.
    Money PreviousBaseContract, PreviousChangeOrders, PreviousContractTotal, PreviousCompletedStored,
        PreviousPrevApplications, PreviousWIPRetainage, PreviousMatRetainage, PreviousPayment;
    Money ActualBaseContract, ActualChangeOrders, ActualContractTotal, ActualCompletedStored,
        ActualPrevApplications, ActualWIPRetainage, ActualMatRetainage, ActualPayment;
    Money BalanceToFinish;

    void InitTotals(); // from the header and its lines
    Money ActualRetainage() const { return ActualWIPRetainage + ActualMatRetainage; }
    // Whether the current application changes what is billed; one that only releases retainage does.
    bool BillsAnything() const {
        return ActualPayment || ActualCompletedStored != PriorCompleted() ||
               ActualRetainage() != PriorWIPRetainage() + PriorMatRetainage();
    }

protected:
    ContractHeader(Database& database, const char* table, const char* className, const char* lines)
        : Record(database, table, className), lines(lines) {}
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"CustomerID", "ContractID"}); }

private:
    const char* lines; // their table
};

class clsCBInformation : public ContractHeader {
public:
    explicit clsCBInformation(Database& database = CompanyDatabase())
        : ContractHeader(database, "CB Information", "clsCBInformation", "CB Detail") {}

    void ResetRetainages(); // of all lines, from the rates
};
