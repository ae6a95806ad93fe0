#include "ar/clsARPayment.h"

void clsARPayment::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"CustomerID", "InvoiceNumber", "Processed", "ReceiptID"});
    layout.Index("ByReceipt", {"ReceiptID"});
    layout.BelongsTo("AR Invoices", {"CustomerID", "InvoiceNumber", "Processed"});
}
