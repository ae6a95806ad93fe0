#include "ap/windows/PostingAccounts.h"

#include "ap/APLibrary.h"
#include "gl/clsGLAccount.h"
#include "shared/clsControlInfo.h"
#include "shared/window/Window.h"
#include <QLabel>

namespace {

APAccounts AccountsInForce() {
    APAccounts accounts;
    accounts.Settle(ControlInfo());
    return accounts;
}

} // namespace

PostingAccounts::PostingAccounts(Window& window, Form& form, Kinds kind)
    : window(window), former(AccountsInForce()), Cash(form.Account("fldCash", QStringLiteral("Cash"))),
      Payables(form.Account("fldPayables", QStringLiteral("Accounts Payable"))),
      Discounts(form.Account("fldDiscounts", QStringLiteral("Discounts Earned"))) {
    if (kind == OfInvoices) {
        WorkersComp = &form.Account("fldWorkersComp", QStringLiteral("Worker's Comp Withheld"));
        Liability = &form.Account("fldLiability", QStringLiteral("General Liability Withheld"));
    }
    for (const auto& [entry, account] : Entries())
        if (former.*account) entry->SetText(QString::number(former.*account));
}

QList<std::pair<Entry*, int APAccounts::*>> PostingAccounts::Entries() const {
    QList<std::pair<Entry*, int APAccounts::*>> entries{{&Cash, &APAccounts::CashAccount},
                                                        {&Payables, &APAccounts::PayablesAccount},
                                                        {&Discounts, &APAccounts::DiscountsAccount}};
    if (WorkersComp)
        entries << std::pair{WorkersComp, &APAccounts::WorkersCompAccount}
                << std::pair{Liability, &APAccounts::LiabilityAccount};
    return entries;
}

void PostingAccounts::TakeMissing() {
    const APAccounts now = AccountsInForce();
    for (const auto& [entry, account] : Entries()) {
        if (former.*account || !(now.*account) || !entry->IsBlank() || (mayLackCash && entry == &Cash))
            continue;
        former.*account = now.*account;
        entry->SetText(QString::number(now.*account));
    }
}

void PostingAccounts::ShowCashOfChecks(int account) {
    former.CashAccount = account;
    mayLackCash = account == 0;
    Cash.SetText(account ? QString::number(account) : QString());
}

bool PostingAccounts::Accepts() {
    TakeMissing();
    struct Usual {
        Entry* Account;
        const char* Field;
        const char* Name = nullptr;
        const char* Side = nullptr; // either, without one
    };
    for (const Usual& usual :
         {Usual{&Cash, "Cash", "Cash is", "debit"},
          Usual{&Payables, "Accounts payable", "Accounts Payable is", "credit"},
          Usual{&Discounts, "Discounts earned", "Discounts are", "credit"},
          Usual{WorkersComp, "Worker's compensation"}, Usual{Liability, "General liability insurance"}}) {
        if (!usual.Account || (mayLackCash && usual.Account == &Cash && Cash.IsBlank())) continue;
        const int number = int(usual.Account->Number());
        if (const QString problem = PostingProblem(number, usual.Field); !problem.isEmpty())
            return window.Refuse(problem, *usual.Account);
        clsGLAccount account;
        account.IsGLPostingAccount(number); // reads it
        const QString side =
            account.NormalBalance() == u"C" ? QStringLiteral("credit") : QStringLiteral("debit");
        if (!usual.Side || side == QLatin1String(usual.Side)) continue;
        const int answer = window.Message(
            QStringLiteral("%1 usually posted to a %2 account.  %3 (%4) is a %5 account.  Would you like "
                           "to select another account?")
                .arg(QLatin1String(usual.Name), QLatin1String(usual.Side), usual.Account->Text(),
                     account.Name(), side),
            YesNoCancel | QuestionIcon);
        if (answer == AnswerNo) continue;
        if (answer == AnswerYes) usual.Account->Focus();
        return false;
    }
    return true;
}

APAccounts PostingAccounts::Chosen() const {
    APAccounts chosen;
    for (const auto& [entry, account] : Entries())
        if (const int number = int(entry->Number()); number != former.*account) chosen.*account = number;
    return chosen;
}

void StartPostingDate(Entry& date, QLabel* warning, const QDate& earliest,
                      const std::function<void()>& follow) {
    const clsControlInfo& information = ControlInfo();
    warning->setText(QStringLiteral("General Ledger postings created during this process will not be posted "
                                    "immediately.  The currently open GL month is %1/%2")
                         .arg(information.CurrentlyOpenMonth())
                         .arg(information.CurrentlyOpenYear()));
    const auto show = [&date, warning, follow] {
        const QDate day = date.Date();
        warning->setVisible(day.isValid() && ControlInfo().IsInGLOpenMonth(day) != 1);
        if (follow) follow();
    };
    date.SetDate(std::max(information.SysDate(), earliest));
    date.Changed(show).Check([show] {
        show();
        return true;
    });
    show();
}
