#include "ar/clsARRecurringInvoice.h"

void clsARRecurringInvoice::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"CustomerID", "InvoiceID"});
    layout.Index("ByGroup", {"GroupName", "CustomerID", "InvoiceID"});
}

int clsARRecurringInvoice::RecordCount(const QString& customer) {
    return CountRows(QStringLiteral("CustomerID = ?"), {FormatKey(customer, 6)});
}

void clsARRecurringLine::Describe(TableLayout& layout) const {
    layout.Index("ByInvoice", {"CustomerID", "InvoiceID", "Line"});
    layout.BelongsTo("AR Recurring Invoices", {"CustomerID", "InvoiceID"});
}

bool clsARRecurringLine::SaveAt(Bookmark at) {
    if ((Quantity.IsSet() || Per.IsSet()) && !Total.IsSet()) Total = Per().Times(Quantity());
    return Record::SaveAt(at);
}

QStringList clsARGroup::List() {
    QStringList groups;
    for (const CodeAndName& group : ListCodes(Group, Group, false)) groups << group.Code;
    return groups;
}

// A template that is being entered has no group yet, so these cannot be relations of the database.
void clsARGroup::Store(Bookmark at) {
    Transaction transaction(DataFile());
    const Value former = DataFile().QueryValue(
        QStringLiteral("SELECT GroupName FROM %1 WHERE rowid = ?").arg(TableName()), {Target(at)});
    Write(at);
    if (!former.IsNull())
        DataFile().Execute(QStringLiteral("UPDATE %1 SET GroupName = ? WHERE GroupName = ?")
                               .arg(TableName("AR Recurring Invoices")),
                           {Group(), former});
    transaction.Commit();
}

bool clsARGroup::DeleteKeys(const Values& given) {
    const Value name = Group.Convert(AllKeys(given)[0]);
    try {
        Transaction transaction(DataFile());
        if (!Record::DeleteKeys(given)) return false;
        DataFile().Execute(
            QStringLiteral("DELETE FROM %1 WHERE GroupName = ?").arg(TableName("AR Recurring Invoices")),
            {name});
        transaction.Commit();
        return true;
    } catch (const DatabaseError& problem) {
        return Fail(problem, DeleteTitle());
    }
}
