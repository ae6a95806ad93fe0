#pragma once

#include "cb/clsCBInformation.h"

// A contract and its lines as they were when its last payment request was processed. Each contract has at
// most one such copy, from which the request can be voided; it goes with the contract.
class clsCBProcessed : public ContractHeader {
public:
    explicit clsCBProcessed(Database& database = CompanyDatabase())
        : ContractHeader(database, "CB Processed Info", "clsCBProcessed", "CB Processed Lines") {}

    Field<QString> ARInvoiceNo{this, "Receivable Invno", 10}; // of the payment, or "NONE"
    bool IsInReceivables() const { return ARInvoiceNo() != u"NONE"; }

protected:
    void Describe(TableLayout& layout) const override {
        ContractHeader::Describe(layout);
        layout.BelongsTo("CB Information", {"CustomerID", "ContractID"});
    }
};

class clsCBProcessedLine : public ContractLine {
public:
    explicit clsCBProcessedLine(Database& database = CompanyDatabase())
        : ContractLine(database, "CB Processed Lines", "clsCBProcessedLine") {}

protected:
    void Describe(TableLayout& layout) const override {
        ContractLine::Describe(layout);
        layout.BelongsTo("CB Processed Info", {"CustomerID", "ContractID"});
    }
};
