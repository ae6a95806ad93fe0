#pragma once

#include "jc/clsJCCategory.h"

class clsAPLine;

// What a category will have cost once an invoice's line is processed. A processed line of the same number is
// reversed before, which lowers the costs of its own category. What was typed in the job already, over the cost or by
// hand until the invoice came, isn't added again.
struct BudgetWarning {
    explicit BudgetWarning(const clsAPLine& line);

    clsJCCategory Category;
    Money Change, NewTotal, OverBy;
    bool IsOver() const { return Category.Budget() < Money() ? OverBy < Money() : OverBy > Money(); }
};
