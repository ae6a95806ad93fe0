#pragma once

#include "ap/windows/PostingAccounts.h"
#include "shared/window/ReportWindow.h"

// How quick checks work. The accounts are kept with the company, dates and the way of part payments until
// the user leaves it, and the vendors and jobs by the window that opens it.
class frmAPManualCheckFilter : public Window {
public:
    frmAPManualCheckFilter(bool& onlyUnpaid, QString& jobs);

private:
    bool Accept();

    bool& onlyUnpaid;
    QString& jobs;
    Entry& OnlyUnpaid =
        Body().Frame("Vendors").CheckBox("chkUnpaid", "Show only Vendors with unpaid invoices.");
    PostingAccounts Accounts{*this, Body().Frame("Accounts")};
    Entry& Mode =
        Body()
            .Frame("Payments")
            .Options("optMode", {"Partial payments automatically distribute a percentage to each JC line.",
                                 "Partial payments completely pay the first unpaid JC line.",
                                 "Manually select which JC lines are paid and enter the amount for "
                                 "each line."});
    Form& Dates = Body().Frame("Dates");
    Entry& AnyDate = Dates.Option("optAnyDate", "Accept invoices due for payment on any date");
    Entry& DueBy = Dates.Option("optDueBy", "Accept invoices due for payment on or before");
    Entry& DueDate = Dates.Beside().Date("fldDueDate", {});
    Entry& DiscountBy = Dates.Option("optDiscountBy", "Accept invoices with discounts expiring on or before");
    Entry& DiscountDate = Dates.Beside().Date("fldDiscountDate", {});
    RangeButton& Jobs = Body().Range("btnJobs", "All &Jobs", Codes::Jobs);
};
