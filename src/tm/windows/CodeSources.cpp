#include "ap/clsAPVendor.h"
#include "ar/clsARCustomer.h"
#include "jc/clsJCJob.h"
#include "shared/values/RangeList.h"
#include "shared/window/Selection.h"
#include "tm/clsTMInvoice.h"

// What time and material billing lets a user choose from: the codes of its own invoices and catalog.

template <class RecordClass> static CodeList Named(const char* column, const char* table) {
    CodeList found;
    RecordClass record;
    for (const Values& row :
         CompanyDatabase().Query(QStringLiteral(R"(SELECT DISTINCT %1 FROM "%2" ORDER BY %1)")
                                     .arg(QLatin1String(column), QLatin1String(table))))
        found.append({row[0].ToText(), record.Read("=", row[0].ToText()) ? record.Name() : QString()});
    return found;
}

static const CodeSource customers(Codes::Customers, CodeContext::TM, [](const CodeContext&) {
    return Named<clsARCustomer>("Customer", "TM Invoice");
});
static const CodeSource vendors(Codes::Vendors, CodeContext::TM, [](const CodeContext&) {
    return Named<clsAPVendor>("Vendor", "TM Catalog");
});

static const CodeSource invoices(Codes::Invoices, CodeContext::TM, [](const CodeContext& context) {
    const SqlCondition ofCustomers = RangeListToSQL(QStringLiteral("Customer"), context.Customer, 6);
    CodeList found;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT Invoice, Description FROM "TM Invoice" %1 ORDER BY Invoice)")
                 .arg(ofCustomers.Text.isEmpty() ? QString() : QStringLiteral("WHERE ") + ofCustomers.Text),
             ofCustomers.Bound))
        found.append({row[0].ToText(), row[1].ToText()});
    return found;
});

static const CodeSource items(Codes::Items, CodeContext::TM, [](const CodeContext& context) {
    CodeList found;
    clsTMCatalog row;
    for (const clsTMCatalog& item : Each(row, "PrimaryKey", context.Vendor))
        found.append({item.ItemNo(), item.Description()});
    return found;
});
