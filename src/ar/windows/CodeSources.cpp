#include "ar/clsARCustomer.h"
#include "po/clsPOCatalog.h"
#include "shared/window/PickList.h"

// The customers, and the items that receivables invoices bill, for windows that let a user choose from them.

static const CodeSource customers(
    Codes::Customers, [](const CodeContext&) { return clsARCustomer().List(); },
    [](const QString& code, const CodeContext&) {
        clsARCustomer customer;
        return customer.Read("=", code) ? customer.Name() : QString();
    });

static const CodePicker customerPicker(Codes::Customers, [](const CodeContext& context) {
    const CodeList customers = ListOf(Codes::Customers, context);
    if (customers.isEmpty()) {
        AppMsgBox(QStringLiteral("Customer list is empty."), InformationIcon,
                  QStringLiteral("Accounts Receivable Customers"));
        return QString();
    }
    QList<QStringList> rows;
    for (const CodeAndName& customer : customers) rows.append({customer.Code, customer.Name});
    return PickRow(QStringLiteral("Accounts Receivable Customers"),
                   {QStringLiteral("Customer"), QStringLiteral("Name")}, rows)
        .value(0);
});

static const CodeSource billed(Codes::Items, CodeContext::AR,
                               [](const CodeContext&) { return clsPOMasterCatalog().List(BillingDivision); });
