#include "ap/clsAPVendor.h"
#include "shared/window/PickList.h"

// The vendors that other windows let a user choose from.

static const CodeSource vendors(
    Codes::Vendors,
    [](const CodeContext& context) {
        if (!context.Unpaid) return clsAPVendor().List();
        CodeList unpaid;
        clsAPVendor row;
        for (clsAPVendor& vendor : Each(row))
            if (vendor.UnpaidInvoices()) unpaid.append({vendor.Vendor(), vendor.Name()});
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
