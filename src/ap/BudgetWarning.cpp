#include "ap/BudgetWarning.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPLine.h"
#include "jc/clsJCDetail.h"
#include "shared/values/Spread.h"

BudgetWarning::BudgetWarning(const clsAPLine& line) : Change(line.Amount()) {
    Category.Read("=", line.Job(), line.Category());
    clsAPLine processed;
    const bool wasCharged =
        processed.Read("=", line.Vendor(), line.Invoice(), clsAPInvoice::Processed, line.Line()) &&
        processed.Job() == line.Job() && processed.Category() == line.Category();
    if (wasCharged) Change -= processed.Amount();
    clsJCDetail cost;
    if (cost.Read("=", line.Job(), line.Category(), line.Class(), line.Vendor(), line.Invoice())) {
        if (wasCharged)
            Change -= Within(cost.Typed(), Change);
        else if (!cost.ReadOnly())
            Change -= cost.Amount() - cost.FromJournal();
    }
    NewTotal = Category.Actual() + Change;
    OverBy = NewTotal - Category.Budget();
}
