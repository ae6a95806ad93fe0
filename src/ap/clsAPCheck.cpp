#include "ap/clsAPCheck.h"

void clsAPCheck::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Check"});
    layout.Index("ByVendor", {"Vendor", "Check"});
    layout.Index("ByDate", {"Date", "Check"});
}
