#include "ar/windows/PickInvoices.h"

#include "ar/clsARRecurringInvoice.h"
#include "shared/window/PickList.h"

namespace {

const QString Title = QStringLiteral("Invoices");

QString Pick(const QStringList& headings, const QList<QStringList>& rows) {
    if (!rows.isEmpty()) return PickRow(Title, headings, rows).value(0);
    AppMsgBox(QStringLiteral("Invoice list is empty."), InformationIcon, Title);
    return {};
}

} // namespace

QString PickARInvoice(const QString& customer) {
    QList<QStringList> rows;
    clsARInvoice row;
    for (clsARInvoice& invoice : Each(row, "PrimaryKey", customer)) {
        const QString number = invoice.Invoice().trimmed();
        if (rows.isEmpty() ||
            rows.last().first() != number) // a pending copy and the processed one are the same
            rows << QStringList{number, invoice.NetAmount().ToText(), invoice.InvoiceDate.Text(),
                                invoice.Job().trimmed()};
    }
    return Pick(
        {QStringLiteral("Invoice"), QStringLiteral("Amount"), QStringLiteral("Date"), QStringLiteral("Job")},
        rows);
}

QString PickARRecurringInvoice(const QString& customer) {
    QList<QStringList> rows;
    clsARRecurringInvoice row;
    for (clsARRecurringInvoice& invoice : Each(row, "PrimaryKey", customer))
        rows << QStringList{invoice.Invoice().trimmed(), invoice.NetAmount().ToText(),
                            invoice.Job().trimmed()};
    return Pick({QStringLiteral("Invoice"), QStringLiteral("Amount"), QStringLiteral("Job")}, rows);
}
