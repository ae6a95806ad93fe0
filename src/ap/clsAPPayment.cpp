#include "ap/clsAPPayment.h"

bool APPaymentRecord::ReadKeys(const char* operation, const Values& given) {
    if (!InKeyOrder()) return Record::ReadKeys(operation, given);
    const Values keys = given.isEmpty() ? OwnKeys() : given;
    if (IsBlank(keys[0])) return false;
    const bool lastOfInvoice = given.isEmpty() && qstrcmp(operation, "MoveLast") == 0;
    return Seek(0, operation, lastOfInvoice ? keys.first(2) : given, keys.first(1));
}

void clsAPPayment::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor", "Invoice", "Type", "Check"});
    layout.Index("By check", {"Check", "Vendor", "Invoice", "Type"}, true);
    layout.BelongsTo("AP Invoices", {"Vendor", "Invoice", "Type"});
}

void clsAPJCPayment::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor", "Invoice", "Type", "Line", "Check"});
    layout.BelongsTo("AP Lines", {"Vendor", "Invoice", "Type", "Line"});
}

bool clsAPJCPayment::DeleteByPayment(const QString& vendor, const QString& invoice, int processed,
                                     int check) {
    return DataFile().Execute(
               QStringLiteral(
                   R"(DELETE FROM %1 WHERE Vendor = ? AND Invoice = ? AND Type = ? AND "Check" = ?)")
                   .arg(TableName()),
               {NormalizeVendorCode(vendor), NormalizeInvoiceCode(invoice), processed, check}) > 0;
}
