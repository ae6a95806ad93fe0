#include "ap/clsAPCheck.h"

#include "ap/clsAPInvoice.h"

void clsAPCheck::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Check"});
    layout.Index("ByVendor", {"Vendor", "Check"});
    layout.Index("ByDate", {"Date", "Check"});
}

std::list<clsAPPayment> clsAPCheck::Payments() {
    std::list<clsAPPayment> payments;
    clsAPPayment payment(DataFile());
    clsAPInvoice invoice(DataFile());
    for (const clsAPPayment& found : Each(payment, "By check", Check())) {
        if (found.Processed() == clsAPInvoice::Pending &&
            invoice.Read("=", found.Vendor(), found.Invoice(), clsAPInvoice::Pending) &&
            invoice.Operation() == clsAPInvoice::Remove)
            continue;
        payments.emplace_back(DataFile()).GoTo(found.BookMark());
    }
    return payments;
}

bool clsAPCheck::CheckExists(int number, bool reuseVoided) {
    return CountRows(reuseVoided ? QStringLiteral(R"("Check" = ? AND Vendor <> '')")
                                 : QStringLiteral(R"("Check" = ?)"),
                     {number}) > 0;
}

QList<int> clsAPCheck::Numbers(const QString& condition, const Values& bound) {
    QList<int> numbers;
    if (!Init()) return numbers;
    for (const Values& row :
         DataFile().Query(QStringLiteral(R"(SELECT "Check" FROM %1 WHERE %2 ORDER BY "Check")")
                              .arg(TableName(), condition),
                          bound))
        numbers.append(int(row[0].ToInt()));
    return numbers;
}

QList<int> clsAPCheck::List(const QString& vendor, bool includeVoided, bool includeZero) {
    QString condition = QStringLiteral("1");
    if (!vendor.isEmpty()) condition = QStringLiteral("Vendor = ?");
    if (!includeVoided) condition += QStringLiteral(" AND Vendor <> ''");
    if (!includeZero) condition += QStringLiteral(" AND Amount <> 0");
    return Numbers(condition, vendor.isEmpty() ? Values() : Values{NormalizeVendorCode(vendor)});
}

QList<int> clsAPCheck::ListThisYear(int year) {
    return Numbers(QStringLiteral("Date >= ? AND Amount <> 0 AND Vendor <> ''"), {QDate(year, 1, 1)});
}

QList<int> clsAPCheck::ListUnprinted() {
    return Numbers(QStringLiteral("Printed = 0 AND Cleared = 0 AND Amount > 0 AND Vendor <> ''"));
}

QList<int> clsAPCheck::Uncleared() {
    return Numbers(QStringLiteral("Cleared = 0 AND Amount <> 0"));
}

void clsAPCheck::VerifyCheckAmounts() {
    if (!Init()) return;
    DataFile().Execute(
        QStringLiteral(
            R"(UPDATE %1 AS c SET Amount = p.Paid FROM (SELECT "Check", sum(Amount) AS Paid FROM %2 )"
            R"(WHERE Type = 1 GROUP BY "Check") AS p WHERE c."Check" = p."Check" AND c.Amount <> p.Paid)")
            .arg(TableName(), TableName("AP Payments")));
}
