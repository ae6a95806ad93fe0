#include "conversion/Conversion.h"

#include "ap/APQuickCheck.h"
#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "gl/clsGLAccount.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Database.h"
#include "shared/data/Record.h"
#include <QDir>

ConversionRun::Brought ConversionRun::OnFile() const {
    Brought brought;
    const ReadLock together(CompanyDatabase());
    clsAPInvoice bill;
    for (clsAPInvoice& each : Each(bill)) {
        if (each.InvType() != clsAPInvoice::Processed) continue;
        brought.Payable -= each.UnpaidBalance() + each.DiscountAmount() - each.DiscountTaken();
        if (hadPayables) brought.Cash[ControlInfo().APCashAccount()] -= each.AmountPaid();
    }
    clsARInvoice sale;
    for (clsARInvoice& each : Each(sale)) {
        if (each.Processed() != clsARInvoice::ProcessedCopy) continue;
        brought.Receivable[each.ReceivablesAccount()] += each.Balance();
        if (hadReceivables) brought.Cash[each.CashAccount()] += each.TotalPayments();
    }
    return brought;
}

ConversionRun::ConversionRun(const QString& title, const QString& heading)
    : title(title), heading(heading), log(ResolveDataPath(QStringLiteral("CONVERT.LOG"))) {}

bool ConversionRun::Convert(const QString& module, const std::function<void(QStringList&)>& work) {
    Brought before;
    if (KeepsLedger) before = OnFile();
    QStringList leftOut;
    const bool done = RunInTransaction(CompanyDatabase(), title, [&] {
        leftOut.clear();
        work(leftOut);
    });
    if (!done) return false;
    hasConverted = true;
    if (KeepsLedger) {
        const Brought now = OnFile();
        taken.Payable += now.Payable - before.Payable;
        for (const auto& [account, owed] : now.Receivable)
            taken.Receivable[account] += owed - before.Receivable[account];
        for (const auto& [account, paid] : now.Cash) taken.Cash[account] += paid - before.Cash[account];
    }
    if (!leftOut.isEmpty()) Tell(module + QStringLiteral(": not everything could be taken over."), leftOut);
    return true;
}

// What the account lacks of the amount, so that it comes to what the invoices on file do. The older ledger, or the
// user, may have brought all of it.
static Money Lacking(int number, Money taken, Money onFile) {
    clsGLAccount account;
    if (!account.IsGLPostingAccount(number)) return taken;
    const Money balance = account.BalanceWithWaiting();
    return Within(onFile - (account.NormalBalance() == u"C" ? -balance : balance), taken);
}

QStringList ConversionRun::Reminders() const {
    if (!KeepsLedger) return reminders;
    QStringList accounts;
    const auto add = [&](const char* name, int account, Money debit) {
        if (debit)
            accounts << QStringLiteral("%1, %2: %3 %4")
                            .arg(QLatin1String(name))
                            .arg(account)
                            .arg(debit.Abs().ToText(),
                                 debit > Money() ? QStringLiteral("debit") : QStringLiteral("credit"));
    };
    Brought now = OnFile();
    const int payables = ControlInfo().APAccount();
    add("Accounts Payable", payables, Lacking(payables, taken.Payable, now.Payable));
    for (const auto& [account, owed] : taken.Receivable)
        add("Accounts Receivable", account, Lacking(account, owed, now.Receivable[account]));
    for (const auto& [account, paid] : taken.Cash) add("Cash", account, paid);
    if (accounts.isEmpty()) return reminders;
    accounts.prepend(QStringLiteral(
        "The invoices that came over now are not posted.  Unless the ledger has them already, enter these "
        "amounts by a journal entry, with income and expenses on the other side:"));
    return QStringList{accounts.join(u'\n')} + reminders;
}

QString ConversionRun::Outcome(const QString& text) const {
    QStringList texts{text};
    if (hadPayables || hadReceivables)
        texts << QStringLiteral("Invoices that came over in an earlier conversion stay as they were then.  "
                                "What has been paid or received in the older program since is not taken "
                                "over.\nFor its present state, convert it into a new company.");
    texts << Reminders()
          << QStringLiteral("The help tells under \"Books of older programs\" what is left to do.");
    return texts.join(QStringLiteral("\n\n"));
}

void ConversionRun::Log(const QString& line) {
    if (logFailed) return;
    QByteArray text = line.toUtf8() + "\r\n";
    if (!log.isOpen() && log.open(QFile::WriteOnly | QFile::Unbuffered))
        text.prepend(heading.toUtf8() + "\r\n");
    if (log.isOpen() && log.write(text) == text.size()) return;
    logFailed = true;
    AppMsgBox(QStringLiteral("%1 cannot be written, so the conversion leaves no log.\n%2")
                  .arg(QDir::toNativeSeparators(log.fileName()), log.errorString()),
              InformationIcon, title);
}

void ConversionRun::Tell(const QString& about, const QStringList& lines) {
    Log(about);
    for (const QString& line : lines) Log(u' ' + line);
    AppMsgBox(FirstLines(about, lines, logFailed ? QString() : QDir::toNativeSeparators(log.fileName())),
              InformationIcon, title);
}
