#pragma once

#include "shared/window/Window.h"

struct BudgetWarning;

// Tells someone who enters an invoice that a line takes its category over the budget.
class frmJCOverBudget : public Window {
public:
    explicit frmJCOverBudget(const BudgetWarning& warning);
};
