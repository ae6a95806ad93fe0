#include "ap/clsAPVendor.h"
#include "shared/window/PickList.h"

// The vendors that other windows let a user choose from.

static const CodeSource vendors(
    Codes::Vendors,
    [](const CodeContext& context) {
        if (!context.Unpaid) return clsAPVendor().List();
        CodeList unpaid;
        for (const Values& row : CompanyDatabase().Query(
                 QStringLiteral(R"(SELECT Vendor, Name FROM "AP Vendors" WHERE Vendor IN (SELECT Vendor )"
                                R"(FROM "AP Invoices" WHERE Type = 1 AND Paid = 0) ORDER BY Vendor)")))
            unpaid.append({row[0].ToText(), row[1].ToText()});
        return unpaid;
    },
    [](const QString& code, const CodeContext&) {
        clsAPVendor vendor;
        return vendor.Read("=", code) ? vendor.Name() : QString();
    });

static const CodePicker vendorPicker(Codes::Vendors, [](const CodeContext& context) {
    QList<QStringList> rows;
    for (const CodeAndName& row : ListOf(Codes::Vendors, context)) rows.append({row.Code, row.Name});
    return PickRow(QStringLiteral("Accounts Payable Vendors"),
                   {QStringLiteral("Vendor"), QStringLiteral("Name")}, rows)
        .value(0);
});
