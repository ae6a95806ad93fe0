#include "ar/CashAccountChange.h"

#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

namespace {

QMultiMap<QByteArray, NamesCashAccount>& Tables() { // by name, however the modules are linked
    static QMultiMap<QByteArray, NamesCashAccount> tables;
    return tables;
}

const NamesCashAccount recurring("recurring invoice", "recurring invoices", "AR Recurring Invoices",
                                 "CashAccount");

// By the key of the payments: SQLite looks through all of them for each invoice that a NOT IN leaves out.
const QString HasPayments = QStringLiteral(
    R"(EXISTS (SELECT 1 FROM "AR Payments" AS p WHERE p.CustomerID = "AR Invoices".CustomerID )"
    R"(AND p.InvoiceNumber = "AR Invoices".InvoiceNumber))");

QString Counted(qint64 count, const char* one, const char* several) {
    return QStringLiteral("%1 %2").arg(count).arg(QLatin1String(count == 1 ? one : several));
}

// Open invoices, each once though a change of it may wait. For a new one that was paid at once no money comes any more.
qint64 Invoices(int account, bool withPayments) {
    return CompanyDatabase()
        .QueryValue(
            QStringLiteral(R"(SELECT count(*) FROM (SELECT 1 FROM "AR Invoices" )"
                           R"(WHERE CashAccount = ? AND (Paid = 0 OR (Processed = 0 AND Operation <> 0)) )"
                           R"(AND %1 %2 GROUP BY CustomerID, InvoiceNumber))")
                .arg(withPayments ? QString() : QStringLiteral("NOT"), HasPayments),
            {account})
        .ToInt();
}

} // namespace

NamesCashAccount::NamesCashAccount(const char* one, const char* several, const char* table,
                                   const char* column, const char* counted)
    : One(one), Several(several), Table(table), Column(column), Counted(counted) {
    Tables().insert(table, *this);
}

void FollowCashAccount(int former) {
    const int now = ControlInfo().ARCashAccount();
    if (!former || !now || former == now) return;
    QStringList found;
    if (const qint64 open = Invoices(former, false)) found << Counted(open, "open invoice", "open invoices");
    for (const NamesCashAccount& each : std::as_const(Tables())) {
        if (!each.One) continue;
        const qint64 count =
            CompanyDatabase()
                .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "%1" WHERE "%2" = ? AND %3)")
                                .arg(QLatin1String(each.Table), QLatin1String(each.Column),
                                     QLatin1String(each.Counted)),
                            {former})
                .ToInt();
        if (count) found << Counted(count, each.One, each.Several);
    }
    const qint64 kept = Invoices(former, true);
    const QString stay =
        kept ? QStringLiteral(
                   "%1 with payments %2 %3.  When the rest is paid, see what that receipt posts to %3, and "
                   "move just that to %4 with a general journal entry.")
                   .arg(Counted(kept, "open invoice", "open invoices"),
                        kept == 1 ? QStringLiteral("keeps") : QStringLiteral("keep"))
                   .arg(former)
                   .arg(now)
             : QString();
    const QString title = QStringLiteral("Control Information");
    if (found.isEmpty()) {
        if (kept && AppMsgBox(stay, OKCancel | InformationIcon, title) == AnswerCancel) throw Abandoned{};
        return;
    }
    const QString question =
        QStringLiteral(
            "Customers' money still goes to account %1 for:\n\n%2\n\nLet it go to %3 from now on?\n\n%4")
            .arg(former)
            .arg(found.join(u'\n'))
            .arg(now)
            .arg(stay)
            .trimmed();
    const int answer = AppMsgBox(question, YesNoCancel | QuestionIcon, title);
    if (answer == AnswerCancel) throw Abandoned{}; // the account was mistyped
    if (answer != AnswerYes) return;
    const auto change = [&](const char* table, const char* column, const QString& which) {
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "%1" SET "%2" = ?2 WHERE "%2" = ?1 AND %3)")
                                      .arg(QLatin1String(table), QLatin1String(column), which),
                                  {former, now});
    };
    change("AR Invoices", "CashAccount", QStringLiteral("NOT ") + HasPayments);
    for (const NamesCashAccount& each : std::as_const(Tables()))
        change(each.Table, each.Column, QStringLiteral("1"));
}
