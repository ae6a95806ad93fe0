#include "bank/windows/frmBankPosting.h"

#include "gl/windows/PostingCheck.h"
#include "shared/clsControlInfo.h"
#include <QLabel>

frmBankPosting::frmBankPosting(BankReconciliation& statement)
    : Window(QStringLiteral("General Journal Postings")), Statement(statement) {
    Missing->setMinimumWidth(fontMetrics().averageCharWidth() * 80);
    const int cash = Statement.Account.CashAccount();
    clsGLAccount known;
    Cash.SetText(known.IsGLPostingAccount(cash) ? QStringLiteral("%1  %2").arg(cash).arg(known.Name())
                                                : QString::number(cash));
    Date.SetDate(OpenDate(Statement.Account.StatementEndDate()));
    Account.Check(PostingCheck(
        *this, Account,
        "That account is not a valid posting account.\nPlease choose an account from the list.", false));
    OKAndCancel([this] { return Accept(); });
}

bool frmBankPosting::Accept() {
    ControlInfo().Read();
    const QDate open = ControlInfo().EarliestGLPostingDate();
    if (!Date.Date().isValid()) return Refuse(QStringLiteral("Please enter a date for the posting."), Date);
    if (Date.Date() < open)
        return Refuse(QStringLiteral("The date must be on or after the first day of %1.")
                          .arg(MonthText(open, QStringLiteral(", "))),
                      Date);
    if (!clsGLAccount().IsGLPostingAccount(Account.Text()) ||
        Account.Number() == Statement.Account.CashAccount())
        return Refuse(QStringLiteral("Please enter a valid posting account or choose from the list."),
                      Account);
    if (Amount.Amount().IsZero()) return Refuse(QStringLiteral("Please enter an amount."), Amount);
    Statement.AddEntry(Date.Date(), int(Account.Number()), Amount.Amount(), Description.Text(),
                       Reference.Text());
    return true;
}
