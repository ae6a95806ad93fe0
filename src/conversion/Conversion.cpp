#include "conversion/Conversion.h"

#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Database.h"
#include "shared/data/Record.h"
#include <QDir>

ConversionRun::Owed ConversionRun::OwedOnFile() {
    Owed owed;
    const ReadLock together(CompanyDatabase());
    clsAPInvoice bill;
    for (clsAPInvoice& each : Each(bill))
        if (each.InvType() == clsAPInvoice::Processed)
            owed.Payable += each.UnpaidBalance() + each.DiscountAmount() - each.DiscountTaken();
    clsARInvoice sale;
    for (clsARInvoice& each : Each(sale))
        if (each.Processed() == clsARInvoice::ProcessedCopy)
            owed.Receivable[each.ReceivablesAccount()] += each.Balance();
    return owed;
}

ConversionRun::ConversionRun(const QString& title, const QString& heading)
    : title(title), heading(heading), log(ResolveDataPath(QStringLiteral("CONVERT.LOG"))) {}

bool ConversionRun::Convert(const QString& module, const std::function<void(QStringList&)>& work) {
    Owed before;
    if (KeepsLedger) before = OwedOnFile();
    QStringList leftOut;
    const bool done = RunInTransaction(CompanyDatabase(), title, [&] {
        leftOut.clear();
        work(leftOut);
    });
    if (!done) return false;
    hasConverted = true;
    if (KeepsLedger) {
        const Owed now = OwedOnFile();
        unposted.Payable += now.Payable - before.Payable;
        for (const auto& [account, owed] : now.Receivable)
            unposted.Receivable[account] += owed - before.Receivable[account];
    }
    if (!leftOut.isEmpty()) Tell(module + QStringLiteral(": not everything could be taken over."), leftOut);
    return true;
}

QStringList ConversionRun::Reminders() const {
    QStringList accounts;
    const auto add = [&](const char* name, int account, Money debit) {
        if (debit)
            accounts << QStringLiteral("%1, %2: %3 %4")
                            .arg(QLatin1String(name))
                            .arg(account)
                            .arg(debit.Abs().ToText(),
                                 debit > Money() ? QStringLiteral("debit") : QStringLiteral("credit"));
    };
    add("Accounts Payable", ControlInfo().APAccount(), -unposted.Payable);
    for (const auto& [account, owed] : unposted.Receivable) add("Accounts Receivable", account, owed);
    if (accounts.isEmpty()) return reminders;
    accounts.prepend(QStringLiteral(
        "What is owed on the invoices that came over now is not posted.  Unless the ledger has it already, "
        "enter it by a journal entry, with income and expenses on the other side:"));
    return QStringList{accounts.join(u'\n')} + reminders;
}

QString ConversionRun::Outcome(const QString& text) const {
    QStringList texts{text};
    if (isLater)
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
