#include "jc/JobUse.h"

#include "shared/data/Database.h"
#include "shared/data/Record.h"

namespace {

constexpr qsizetype Named = 6; // of each kind

// Of job ?1, and of its category ?2 unless that is blank
constexpr std::pair<const char*, const char*> Uses[] = {{"Unpaid invoices", R"(
        SELECT trim(i.Vendor) || ' ' || trim(i.Invoice) FROM "AP Invoices" AS i WHERE Type = 1 AND NOT Paid
            AND EXISTS (SELECT 1 FROM "AP Lines" AS l WHERE l.Vendor = i.Vendor AND l.Invoice = i.Invoice
                AND l.Type = i.Type AND Job = ?1 AND ?2 IN ('', Category))
        UNION ALL SELECT trim(CustomerID) || ' ' || trim(InvoiceNumber) FROM "AR Invoices"
            WHERE Processed = 1 AND NOT Paid AND Job = ?1 AND ?2 = '')"},
                                                        {"Open orders", R"(
        SELECT trim(o.Number) FROM "PO Pending" AS o WHERE Job = ?1 AND Status <> '4'
            AND (?2 = '' OR EXISTS (SELECT 1 FROM "PO Pending Line" AS l WHERE l.Number = o.Number
                AND Category = ?2)))"},
                                                        {"Contracts", R"(
        SELECT trim(CustomerID) || ' ' || trim(ContractID) FROM "CB Information" WHERE Job = ?1 AND ?2 = '')"},
                                                        {"Waiting entries", R"(
        SELECT 'invoice ' || trim(i.Vendor) || ' ' || trim(i.Invoice) FROM "AP Invoices" AS i WHERE Type = 0
            AND EXISTS (SELECT 1 FROM "AP Lines" AS l WHERE l.Vendor = i.Vendor AND l.Invoice = i.Invoice
                AND l.Type = i.Type AND Job = ?1 AND ?2 IN ('', Category))
        UNION ALL SELECT 'invoice ' || trim(CustomerID) || ' ' || trim(InvoiceNumber) FROM "AR Invoices"
            WHERE Processed = 0 AND Job = ?1 AND ?2 = ''
        UNION ALL SELECT 'journal posting "' || Description || '"' FROM "GL Postings"
            WHERE Job = ?1 AND ?2 IN ('', Category)
        UNION ALL SELECT 'T&M invoice ' || trim(Invoice) FROM "TM Invoice" AS i WHERE "Is Processed" = '0'
            AND Job = ?1 AND (?2 = '' OR EXISTS (SELECT 1 FROM "TM Detail" AS l WHERE l.Customer = i.Customer
                AND l.Invoice = i.Invoice AND Category = ?2))
        UNION ALL SELECT DISTINCT 'time card of ' || trim(Employee) FROM "PR Time Card Detail"
            WHERE Process = 1 AND Job = ?1 AND ?2 IN ('', Category))"}};

// "Open orders: 7, 9 and 3 more"
QString Line(const char* what, const char* query, const Values& bound) {
    QStringList names;
    for (const Values& row : CompanyDatabase().Query(QString::fromLatin1(query), bound))
        names << row[0].ToText();
    if (names.isEmpty()) return {};
    const qsizetype more = names.size() - Named;
    return QStringLiteral("\n%1: %2")
               .arg(QLatin1String(what),
                    names.first(std::min(Named, names.size())).join(QStringLiteral(", "))) +
           (more > 0 ? QStringLiteral(" and %1 more").arg(more) : QString());
}

} // namespace

QString JobUse(const QString& job, const QString& category) {
    QString uses;
    for (const auto& [what, query] : Uses)
        uses += Line(what, query, {FormatKey(job, 6), FormatKey(category, 6)});
    if (uses.isEmpty()) return {};
    return (category.trimmed().isEmpty()
                ? QStringLiteral("\n\nJob %1 is still in use.").arg(job.trimmed())
                : QStringLiteral("\n\nCategory %1 is still in use.").arg(category.trimmed())) +
           uses;
}

QString VendorUse(const QString& vendor) {
    const QString orders =
        Line("Open orders", "SELECT trim(Number) FROM \"PO Pending\" WHERE Vendor = ? AND Status <> '4'",
             {FormatKey(vendor, 6)});
    if (orders.isEmpty()) return {};
    return QStringLiteral(
               "\n\nVendor %1 is still in use.  Invoices on these orders cannot be entered without "
               "it.")
               .arg(vendor.trimmed()) +
           orders;
}
