#include "ap/clsAPInvoice.h"

void clsAPInvoice::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor", "Invoice", "Type"});
    layout.Index("ByType", {"Type", "Vendor", "Invoice"});
    layout.Index("UnpaidInvoices", {"Type", "Paid", "Vendor", "Invoice"});
}
