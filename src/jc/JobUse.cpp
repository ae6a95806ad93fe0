#include "jc/JobUse.h"

#include "shared/Messages.h"
#include "shared/data/Database.h"
#include "shared/data/Record.h"

namespace {

constexpr const char* Captions[] = {"Unpaid invoices", "Paid invoices with retainage to release",
                                    "Open orders", "Contracts", "Waiting entries"};

using Queries = QList<const char*>;
Queries& Told(int kind) {
    static Queries told[std::size(Captions)];
    return told[kind];
}

// "Open orders: 7, 9 and 3 more"
QString Line(const char* what, const Queries& queries, const Values& bound) {
    QStringList names;
    for (const char* query : queries)
        for (const Values& row : CompanyDatabase().Query(QString::fromLatin1(query), bound))
            names << row[0].ToText();
    return names.isEmpty() ? QString()
                           : QStringLiteral("\n%1: %2").arg(QLatin1String(what), FirstNames(names, 6));
}

} // namespace

UsesJobs::UsesJobs(Kinds kind, const char* query) {
    Told(kind) << query;
}

QString JobUse(const QString& job, const QString& category) {
    QString uses;
    for (int kind = 0; kind < int(std::size(Captions)); ++kind)
        uses += Line(Captions[kind], Told(kind), {FormatKey(job, 6), FormatKey(category, 6)});
    if (uses.isEmpty()) return {};
    return (category.trimmed().isEmpty()
                ? QStringLiteral("\n\nJob %1 is still in use.").arg(job.trimmed())
                : QStringLiteral("\n\nCategory %1 is still in use.").arg(category.trimmed())) +
           uses;
}

QString VendorUse(const QString& vendor) {
    const QString orders =
        Line("Open orders", {R"(SELECT trim(Number) FROM "PO Pending" WHERE Vendor = ? AND Status <> '4')"},
             {FormatKey(vendor, 6)});
    if (orders.isEmpty()) return {};
    return QStringLiteral(
               "\n\nVendor %1 is still in use.  Invoices on these orders cannot be entered without "
               "it.")
               .arg(vendor.trimmed()) +
           orders;
}
