#pragma once

#include "shared/data/Record.h"
#include <map>

// A row of "AR Receipts": money received from a customer. Its payments say which invoices it pays.
//
// A new receipt gets its number when it is saved. Of a credit card only the last four digits are kept.
class clsARReceipt : public Record {
public:
    explicit clsARReceipt(Database& database = CompanyDatabase())
        : Record(database, "AR Receipts", "clsARReceipt") {}

    enum Types { Checks, Cash, CreditCards };

    AutoNumber Receipt{this, "ReceiptID"};
    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Check{this, "CheckNumber", 24}; // or the end of the card's number
    Field<QDate> DepositDate{this, "DepositDate"};
    Field<quint8> PmtType{this, "Type"};
    Field<QDate> CheckDate{this, "CheckDate"};
    Field<QString> ExpDate{this, "ExpDate", 10}; // of the card, as typed
    Field<Money> Amount{this, "Amount"};
    Field<bool> Applied{this, "Applied"}; // in the ledger
    Field<bool> Voided{this, "Voided"};
    Field<bool> FirstRecord{this, "FirstRecord"}; // made the first payment on one of its invoices
    Field<short> BatchNumber{this, "BatchNumber"};
    Field<bool> Cleared{this, "Cleared"}; // in the bank reconciliation
    // While only some of its cash accounts have cleared their part: these, with blanks between
    Field<QString> ClearedAccounts{this, "ClearedAccounts"};
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};

    QList<int> List(); // all receipt numbers
    QList<int> Uncleared();
    // The receipts that brought money into a cash account, maybe beside others. Wholly cleared ones, and those that pay no
    // invoice, only when asked.
    QList<int> PaidInto(int cashAccount, bool withCleared, bool withOpen);
    // What its invoices have brought into each cash account, those not processed yet once they are. Each is cleared
    // by its own bank statement.
    std::map<int, Money> CashAccounts();
    bool IsCleared(int cashAccount) const;
    void SetCleared(int cashAccount, bool cleared);
    bool IsCleared() const { return Cleared() || !ClearedAccounts().isEmpty(); } // or a part of it
    // The processed invoices that it pays, for clsARInvoice::GoTo.
    QList<Bookmark> Invoices();

protected:
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout& layout) const override;

private:
    QList<int> Numbers(const QString& condition, const Values& bound = {});
};
