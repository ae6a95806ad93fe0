#include "conversion/Conversion.h"

#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "gl/clsGLAccount.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Database.h"
#include "shared/data/Record.h"
#include "shared/values/Spread.h"
#include <QDir>

ConversionRun::Brought ConversionRun::OnFile() const {
    Brought brought;
    const ReadLock together(CompanyDatabase());
    const clsControlInfo& company = ControlInfo();
    clsAPInvoice bill;
    for (clsAPInvoice& each : Each(bill)) {
        if (each.InvType() != clsAPInvoice::Processed) continue;
        brought[{Payable, company.APAccount()}] -=
            each.UnpaidBalance() + each.DiscountAmount() - each.DiscountTaken();
        if (hadPayables) brought[{Cash, company.APCashAccount()}] -= each.AmountPaid();
    }
    clsARInvoice sale;
    for (clsARInvoice& each : Each(sale)) {
        if (each.Processed() != clsARInvoice::ProcessedCopy) continue;
        brought[{Receivable, each.ReceivablesAccount()}] += each.Balance();
        if (!hadReceivables) continue;
        brought[{Cash, each.CashAccount()}] += each.TotalPayments();
        brought[{SalesTax, each.SalesTaxAccount()}] -= each.SalesTax();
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
    if (KeepsLedger)
        for (const auto& [account, amount] : OnFile()) taken[account] += amount - before[account];
    if (!leftOut.isEmpty()) Tell(module + QStringLiteral(": some items could not be converted."), leftOut);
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
    static const char* const names[] = {"Accounts Payable", "Accounts Receivable", "Cash", "Sales Tax"};
    QStringList accounts;
    Brought now = OnFile();
    for (const auto& [key, amount] : taken) {
        const auto [kind, account] = key;
        const bool isOwed = kind == Payable || kind == Receivable;
        const Money debit = isOwed ? Lacking(account, amount, now[key]) : amount;
        if (debit)
            accounts << QStringLiteral("%1, %2: %3 %4")
                            .arg(QLatin1String(names[kind]))
                            .arg(account)
                            .arg(debit.Abs().ToText(),
                                 debit > Money() ? QStringLiteral("debit") : QStringLiteral("credit"));
    }
    if (accounts.isEmpty()) return reminders;
    accounts.prepend(
        QStringLiteral("Unless the ledger has the converted invoices already, enter these amounts in a "
                       "journal entry, with income and expenses on the other side:"));
    return QStringList{accounts.join(u'\n')} + reminders;
}

QString ConversionRun::Outcome(const QString& text) const {
    QStringList texts{text};
    if (hadPayables || hadReceivables)
        texts << QStringLiteral(
            "Invoices from an earlier conversion were not updated: payments entered in the older program "
            "since then are missing.\nTo get them, convert into a new company.");
    texts << Reminders() << QStringLiteral("See \"What is left to do after a conversion\" in the help.");
    return texts.join(QStringLiteral("\n\n"));
}

void ConversionRun::Log(const QString& line) {
    if (logFailed) return;
    QByteArray text = line.toUtf8() + "\r\n";
    if (!log.isOpen() && log.open(QFile::WriteOnly | QFile::Unbuffered))
        text.prepend(heading.toUtf8() + "\r\n");
    if (log.isOpen() && log.write(text) == text.size()) return;
    logFailed = true;
    AppMsgBox(QStringLiteral("The log of this conversion, %1, cannot be written.\n%2")
                  .arg(QDir::toNativeSeparators(log.fileName()), log.errorString()),
              InformationIcon, title);
}

void ConversionRun::Tell(const QString& about, const QStringList& lines) {
    Log(about);
    for (const QString& line : lines) Log(u' ' + line);
    AppMsgBox(FirstLines(about, lines, logFailed ? QString() : QDir::toNativeSeparators(log.fileName())),
              InformationIcon, title);
}
