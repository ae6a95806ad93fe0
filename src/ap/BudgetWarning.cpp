#include "ap/BudgetWarning.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPLine.h"
#include "jc/clsJCDetail.h"
#include "shared/values/Spread.h"

BudgetWarning::BudgetWarning(const clsAPLine& line) : Change(line.Amount()) {
    Category.Read("=", line.Job(), line.Category());
    clsAPLine processed;
    if (processed.Read("=", line.Vendor(), line.Invoice(), clsAPInvoice::Processed, line.Line()) &&
        processed.Job() == line.Job() && processed.Category() == line.Category()) {
        Change -= processed.Amount();
        clsJCDetail cost;
        if (cost.Read("=", line.Job(), line.Category(), line.Class(), line.Vendor(), line.Invoice()))
            Change -= Within(cost.Typed(), Change);
    }
    NewTotal = Category.Actual() + Change;
    OverBy = NewTotal - Category.Budget();
}
