#include "ap/clsAPLine.h"

void clsAPLine::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor", "Invoice", "Type", "Line"});
    layout.BelongsTo("AP Invoices", {"Vendor", "Invoice", "Type"});
}

bool clsAPLine::IsValidLine() const {
    if (IsBlank(Job())) return Account() != 0;
    return !IsBlank(Category()) && !IsBlank(Class());
}
