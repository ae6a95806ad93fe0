#pragma once

#include "shared/window/FormParts.h"
#include "shared/window/ReportWindow.h"

// Makes this period's invoices from the templates of the groups chosen.
class frmARProcessRecurring : public Window {
public:
    frmARProcessRecurring();

private:
    void Process();
    bool CheckGroups(const QStringList& groups);
    void Begin();

    TwoLists Groups{Body(), "Reference Group List", "Selected Groups"};
    Entry& Date = Body().Date("fldDate", "&Invoice Date");
    Entry& Number = Body().Text("fldNumber", "&Starting Invoice Number").Keys(KeyFilter::Digits).Size(10);
};

class frmARRecurringReport : public ReportWindow {
public:
    frmARRecurringReport();

private:
    void Print(int destination) override;
    TwoLists Groups{Body(), "Reference Recurring Invoice List", "Selected Recurring Invoices"};
};
