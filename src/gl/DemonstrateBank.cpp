#include "gl/DemonstrateBank.h"

#include "gl/BankReconciliation.h"
#include "shared/Demonstrate.h"

namespace {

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
