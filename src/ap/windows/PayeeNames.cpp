#include "ap/windows/PayeeNames.h"

#include "ap/clsAPCheck.h"
#include "ap/clsAPVendor.h"
#include "shared/Messages.h"

PayeeNames::PayeeNames() {
    for (const CodeAndName& vendor : clsAPVendor().List()) names[vendor.Code] = vendor.Name;
}

QString PayeeNames::Of(const clsAPCheck& check) const {
    return check.Vendor().isEmpty() ? QStringLiteral("** VOID ** VOID ** VOID **")
                                    : names.value(check.Vendor());
}

bool HaveChecks(const QString& noChecks, const QString& title) {
    const QString problem = clsAPCheck().RecordCount() == 0 ? noChecks
                            : clsAPVendor().RecordCount() == 0
                                ? QStringLiteral("There are no vendors in Accounts Payable.")
                                : QString();
    if (!problem.isEmpty()) AppMsgBox(problem, InformationIcon, title);
    return problem.isEmpty();
}
