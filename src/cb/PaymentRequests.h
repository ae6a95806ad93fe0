#pragma once

#include "cb/clsCBProcessed.h"

// A contract by its key.
struct ContractKey {
    QString Customer, Contract;
};

// "CB00001203": the receivables invoice of an application of contract 12; that of application 0 holds the
// retainage of all.
QString CBInvoiceNumber(const QString& contract, int application = 0);

// Closes the current payment request of each of these contracts. One that bills in receivables gets two
// pending invoices there: the payment of this application, and the retainage to date. The contract is then
// rolled forward to its next application; a copy of what was processed stays, from which it can be voided.
struct PaymentRequestRun {
    QList<ContractKey> Contracts;

    // False, said with the reason, when all was undone. A contract that receivables would not take is named
    // and stays as it is.
    bool Process();
    QList<ContractKey> Processed;
    Money Billed; // by them
    bool WroteInvoices = false;
};
void PrintProcessedRequests(const QList<ContractKey>& contracts); // on the printer

// What a void takes back: first what was entered for a request that waits, then the last one processed, unless
// it is voided already.
struct VoidableRequest {
    int Application = 0; // 0: there is none
    bool IsProcessed = false;
    bool IsChanged = false; // the contract was saved since it was processed
    // By how much "Prior" was corrected since then. That stays, as do the credit memos for which it is done.
    Money Corrected;
};
VoidableRequest LastPaymentRequest(const ContractKey& key);

// Takes it back: what was entered, or everything that processing has done. Items added since then stay on the
// contract; what else was changed goes back too. False, said with the reason, when it cannot be.
bool VoidLastPaymentRequest(const ContractKey& key);

// What reports show of contracts: a row for each, with the figures that follow from its lines.
class clsCBFigures : public Record {
public:
    explicit clsCBFigures(Database& database) : Record(database, "CB Figures", "clsCBFigures") {}

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Contract{this, "ContractID", 6, Key<6>};
    Field<Money> BaseContract{this, "BaseContract"};
    Field<Money> ChangeOrders{this, "ChangeOrders"};
    Field<Money> ContractTotal{this, "ContractTotal"};
    Field<Money> CompletedStored{this, "CompletedStored"};
    Field<Money> PrevApplications{this, "PrevApplications"};
    Field<Money> WIPRetainage{this, "WIPRetainage"};
    Field<Money> MatRetainage{this, "MatRetainage"};
    Field<Money> Payment{this, "Payment"};
    Field<Money> BalanceToFinish{this, "BalanceToFinish"};
    // Change orders by when they were approved and by what they do to the contract.
    Field<Money> AddedBefore{this, "AddedBefore"};
    Field<Money> DeductedBefore{this, "DeductedBefore"};
    Field<Money> AddedNow{this, "AddedNow"};
    Field<Money> DeductedNow{this, "DeductedNow"};

    void Add(ContractHeader& contract); // computes its totals

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"CustomerID", "ContractID"}); }
};
