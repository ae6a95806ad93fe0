#include "ar/windows/PickInvoices.h"

#include "ar/clsARRecurringInvoice.h"
#include "shared/window/PickList.h"

namespace {

const QString Title = QStringLiteral("Invoices");

// The row tells what is shown of each of the customer's invoices.
template <class Invoice, class Row>
QString Pick(const QString& customer, const QStringList& headings, const Row& shown) {
    QList<QStringList> rows;
    {
        const ReadLock together(CompanyDatabase());
        Invoice row;
        for (Invoice& invoice : Each(row, "PrimaryKey", customer))
            // A pending copy and the processed one are the same.
            if (rows.isEmpty() || rows.last().first() != invoice.Invoice().trimmed()) rows << shown(invoice);
    }
    if (!rows.isEmpty()) return PickRow(Title, headings, rows).value(0);
    AppMsgBox(QStringLiteral("Invoice list is empty."), InformationIcon, Title);
    return {};
}

} // namespace

QString PickARInvoice(const QString& customer) {
    return Pick<clsARInvoice>(
        customer,
        {QStringLiteral("Invoice"), QStringLiteral("Amount"), QStringLiteral("Date"), QStringLiteral("Job")},
        [](const clsARInvoice& invoice) {
            return QStringList{invoice.Invoice().trimmed(), invoice.NetAmount().ToText(),
                               invoice.InvoiceDate.Text(), invoice.Job().trimmed()};
        });
}

QString PickARRecurringInvoice(const QString& customer) {
    return Pick<clsARRecurringInvoice>(
        customer, {QStringLiteral("Invoice"), QStringLiteral("Amount"), QStringLiteral("Job")},
        [](const clsARRecurringInvoice& invoice) {
            return QStringList{invoice.Invoice().trimmed(), invoice.NetAmount().ToText(),
                               invoice.Job().trimmed()};
        });
}
