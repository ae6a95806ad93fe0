#include "ap/clsAPLine.h"

#include "shared/values/Spread.h"

void clsAPLine::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor", "Invoice", "Type", "Line"});
    layout.BelongsTo("AP Invoices", {"Vendor", "Invoice", "Type"});
}

void clsAPLine::LoseDiscount() {
    const Money taken = DiscountTaken();
    DiscountLost = DiscountLost() + DiscountAmount() - taken;
    DiscountAmount = taken;
}

Money clsAPLine::DiscountLostBy(Money paid, Money due) {
    const Money open = DiscountLost() - Payments.Sum(&clsAPJCPayment::DiscountLost);
    return paid == due ? open : ShareOf(open, paid, due).Rounded();
}

bool clsAPLine::IsValidLine() const {
    if (IsBlank(Job())) return Account() != 0;
    return !IsBlank(Category()) && !IsBlank(Class());
}
