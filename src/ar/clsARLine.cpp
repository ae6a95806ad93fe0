#include "ar/clsARLine.h"

void clsARLine::Describe(TableLayout& layout) const {
    layout.Index("ByInvoice", {"CustomerID", "InvoiceNumber", "Processed", "Line"});
    layout.BelongsTo("AR Invoices", {"CustomerID", "InvoiceNumber", "Processed"});
}

bool clsARLine::SaveAt(Bookmark at) {
    if ((Quantity.IsSet() || Per.IsSet()) && !Total.IsSet()) Total = Per().Times(Quantity());
    return Record::SaveAt(at);
}
