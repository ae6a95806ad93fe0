#include "gl/clsGLAccount.h"
#include "shared/window/Selection.h"

// The accounts that other windows let a user choose from.

namespace {

CodeList Accounts(int from, int to) {
    CodeList accounts;
    for (const GLAccountItem& item : clsGLAccount().PostingAccounts())
        if (item.Account >= from && item.Account <= to)
            accounts.append({QString::number(item.Account), item.Name});
    return accounts;
}

QString AccountName(const QString& code, const CodeContext&) {
    clsGLAccount account;
    return account.IsGLPostingAccount(code) ? account.Name() : QString();
}

const CodeSource posting(
    Codes::Accounts, [](const CodeContext&) { return Accounts(0, 99999); }, AccountName);
const CodeSource balanceSheet(Codes::BalanceSheetAccounts,
                              [](const CodeContext&) { return Accounts(0, 29999); });
const CodeSource income(Codes::IncomeStatementAccounts,
                        [](const CodeContext&) { return Accounts(30000, 99999); });

} // namespace
