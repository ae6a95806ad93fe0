#pragma once

#include "ap/APCheckRun.h"
#include "shared/window/ReportWindow.h"

// Chooses the unpaid invoices that a check run offers. OK changes the filter.
class frmAPCheckFilter : public Window {
public:
    explicit frmAPCheckFilter(APCheckFilter& filter);

private:
    void ShowJobOptions();
    void Accept();

    APCheckFilter& filter;
    RangeButton& Vendors = Body().Range("btnVendors", "All &Vendors", Codes::Vendors,
                                        [] { return CodeContext{.Unpaid = true}; });
    Form& JobFrame = Body().Frame("Jobs");
    RangeButton& Jobs = JobFrame.Range("btnJobs", "All &Jobs", Codes::Jobs);
    std::array<Entry*, 3> JobOptions;
    Form& DateFrame = Body().Frame("Dates");
    Entry& AnyDate = DateFrame.Option("optAnyDate", "Show invoices due for payment on any date");
    Entry& DueBy = DateFrame.Option("optDueBy", "Show invoices due for payment on or before");
    Entry& DueDate = DateFrame.Beside().Date("fldDueDate", {});
    Entry& DiscountBy =
        DateFrame.Option("optDiscountBy", "Show invoices with discounts expiring on or before");
    Entry& DiscountDate = DateFrame.Beside().Date("fldDiscountDate", {});
};
