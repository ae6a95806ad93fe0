#include "bank/DemonstrateBank.h"

#include "bank/BankReconciliation.h"
#include "gl/clsGLAccount.h"
#include "shared/Demonstrate.h"

namespace {

void AddAccount(const char* name, const char* number, int cash, bool payroll) {
    clsGLAccount ledger;
    Require(ledger.IsGLPostingAccount(cash));
    clsBankAcct account;
    account.AddNew();
    account.Name = name;
    account.Number = number;
    account.StartingCheck = payroll ? 5001 : 1001;
    account.EndingCheck = payroll ? 9999 : 4999;
    account.CashAccount = cash;
    account.ServiceChargeAccount = 51500;
    account.InterestAccount = 30900;
    account.AP = !payroll;
    account.PR = payroll;
    account.StatementStartDate = QDate(2010, 9, 1);
    account.OpeningBalance = ledger.Balance(1);
    Require(account.Save());
}

// Everything of the month went through the bank but what was written or deposited on its last day.
void Mark(BankReconciliation& statement) {
    Require(statement.Gather(false));
    const QDate end = statement.Account.StatementEndDate();
    for (int list = 0; list < BankReconciliation::ListCount; ++list)
        for (int item = 0; item < int(statement.List(list).size()); ++item)
            if (const QDate date = statement.List(list)[size_t(item)].Date;
                date < end || (date == end && list == BankReconciliation::Journal))
                statement.SetMark(list, item, BankMark::Cleared);
}

} // namespace

void DemonstrateBank() {
    AddAccount("Operating Account", "0471-228-5", 10100, false);
    AddAccount("Payroll Account", "0471-229-3", 10200, true);
    clsBankAcct account;
    Require(account.Read("=", "Operating Account"));
    account.StatementStartDate = QDate(2010, 8, 1);
    account.StatementEndDate = QDate(2010, 8, 31);
    account.ServiceCharge = 42.50_usd;
    account.Interest = 61.18_usd;
    Require(account.Save());
    {
        // What the bank's statement must have said
        BankReconciliation statement(account);
        Mark(statement);
        const BankReconciliation::BookBalance books = statement.FromBooks();
        account.ClosingBalance =
            books.Cleared - books.JournalEntries - account.ServiceCharge() + account.Interest();
        const auto [credits, debits] = statement.Totals();
        account.OpeningBalance = account.ClosingBalance() - debits + credits;
        Require(account.Save());
    }
    BankReconciliation statement(account);
    Mark(statement);
    Require(statement.Proof().IsZero() && statement.Save());
}
