#pragma once

#include "ap/windows/PostingAccounts.h"
#include "shared/window/Window.h"

struct APCheckChanges;

// Asks when and to which accounts voided checks are posted, and carries the changes out. Cancelled, nothing
// is changed; it also ends when the changes are outdated.
class frmAPVoidCheck : public Window {
public:
    explicit frmAPVoidCheck(APCheckChanges& changes);

private:
    bool Process();

    APCheckChanges& Changes;
    QLabel* Purpose =
        Body().Note(QStringLiteral("Please verify the processing date and accounts before voiding checks."));
    Entry& Date = Body().Date("dcDate", QStringLiteral("Posting date")).IfBlank(ProcessingDate);
    PostingAccounts Accounts{*this, Body()};
    QLabel* SeveralAccounts =
        Body().Note(QStringLiteral("These checks were drawn on several cash accounts.  Leave \"Cash\" blank "
                                   "to return each check to its own account."));
    QLabel* Warning = Body().Warning("txtWarning");
};
