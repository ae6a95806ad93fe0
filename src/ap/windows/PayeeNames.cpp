#include "ap/windows/PayeeNames.h"

#include "ap/clsAPCheck.h"
#include "ap/clsAPVendor.h"

PayeeNames::PayeeNames() {
    for (const CodeAndName& vendor : clsAPVendor().List()) names[vendor.Code] = vendor.Name;
}

QString PayeeNames::Of(const clsAPCheck& check) const {
    return check.Vendor().isEmpty() ? QStringLiteral("** VOID ** VOID ** VOID **")
                                    : names.value(check.Vendor());
}

bool HaveVendors(const QString& title) {
    if (clsAPVendor().RecordCount() > 0) return true;
    AppMsgBox(QStringLiteral("There are no vendors in Accounts Payable."), InformationIcon, title);
    return false;
}

bool HaveChecks(const QString& noChecks, const QString& title) {
    if (clsAPCheck().RecordCount() > 0) return HaveVendors(title);
    AppMsgBox(noChecks, InformationIcon, title);
    return false;
}
