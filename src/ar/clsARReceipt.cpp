#include "ar/clsARReceipt.h"

void clsARReceipt::Describe(TableLayout& layout) const {
    layout.Index("ByCustomer", {"CustomerID"});
}

bool clsARReceipt::SaveAt(Bookmark at) {
    if (PmtType() == CreditCards) {
        QString digits;
        for (QChar c : Check())
            if (c.isDigit()) digits += c;
        if (Check() != digits.right(4)) Check = digits.right(4);
    }
    return Record::SaveAt(at);
}

QList<int> clsARReceipt::Numbers(const QString& condition, const Values& bound) {
    QList<int> numbers;
    if (!Init()) return numbers;
    for (const Values& row :
         DataFile().Query(QStringLiteral("SELECT ReceiptID FROM %1 WHERE %2 ORDER BY ReceiptID")
                              .arg(TableName(), condition),
                          bound))
        numbers << int(row[0].ToInt());
    return numbers;
}

QList<int> clsARReceipt::List() {
    return Numbers(QStringLiteral("1"));
}

QList<int> clsARReceipt::Uncleared() {
    return Numbers(QStringLiteral("Cleared = 0"));
}

QList<int> clsARReceipt::PaidInto(int cashAccount, bool withCleared, bool withOpen) {
    const QString paid =
        QStringLiteral(
            "EXISTS (SELECT 1 FROM %1 p CROSS JOIN %2 i ON i.CustomerID = p.CustomerID "
            "AND i.InvoiceNumber = p.InvoiceNumber AND i.Processed = p.Processed WHERE "
            "p.ReceiptID = %3.ReceiptID AND (p.Processed = 1 OR %3.Applied = 0) AND i.CashAccount ")
            .arg(TableName("AR Payments"), TableName("AR Invoices"), TableName());
    return Numbers(
        QStringLiteral("(?1 OR Cleared = 0) AND (%1 = ?2) OR ?3 AND NOT %1 NOT IN (0, ?2)))").arg(paid),
        {withCleared, cashAccount, withOpen});
}

std::map<int, Money> clsARReceipt::CashAccounts() {
    std::map<int, Money> accounts;
    for (const Values& row : DataFile().Query(
             QStringLiteral(
                 "SELECT i.CashAccount, sum(p.Amount) FROM %1 p CROSS JOIN %2 i ON i.CustomerID = "
                 "p.CustomerID AND i.InvoiceNumber = p.InvoiceNumber AND i.Processed = p.Processed WHERE "
                 "p.ReceiptID = ? AND (p.Processed = 1 OR ?) GROUP BY i.CashAccount")
                 .arg(TableName("AR Payments"), TableName("AR Invoices")),
             {Receipt(), !Applied()}))
        accounts[int(row[0].ToInt())] = row[1].ToMoney();
    return accounts;
}

bool clsARReceipt::IsCleared(int cashAccount) const {
    return Cleared() || ClearedAccounts().split(u' ').contains(QString::number(cashAccount));
}

void clsARReceipt::SetCleared(int cashAccount, bool cleared) {
    QStringList done;
    bool all = cleared;
    for (const auto& [account, amount] : CashAccounts()) {
        if (account == cashAccount ? cleared : IsCleared(account))
            done << QString::number(account);
        else
            all = false;
    }
    Cleared = all;
    ClearedAccounts = all ? QString() : done.join(u' ');
}

QList<Bookmark> clsARReceipt::Invoices() {
    QList<Bookmark> invoices;
    // A cross join, so that SQLite begins with the few payments and not with all processed invoices.
    for (const Values& row : DataFile().Query(
             QStringLiteral("SELECT i.rowid FROM %1 p CROSS JOIN %2 i ON i.CustomerID = p.CustomerID AND "
                            "i.InvoiceNumber = p.InvoiceNumber AND i.Processed = p.Processed WHERE "
                            "p.ReceiptID = ? AND p.Processed = 1 ORDER BY i.CustomerID, i.InvoiceNumber")
                 .arg(TableName("AR Payments"), TableName("AR Invoices")),
             {Receipt()}))
        invoices << row[0].ToInt();
    return invoices;
}
