#include "ar/clsARPayment.h"

#include "ar/clsARInvoice.h"

void clsARPayment::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"CustomerID", "InvoiceNumber", "Processed", "ReceiptID"});
    layout.Index("ByReceipt", {"ReceiptID"});
    layout.BelongsTo("AR Invoices", {"CustomerID", "InvoiceNumber", "Processed"});
}

void clsARPayment::SetInvoice(const clsARInvoice& copy) {
    Customer = copy.Customer;
    Invoice = copy.Invoice;
    Processed = copy.Processed;
}
