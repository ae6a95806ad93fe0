#include "ap/clsAPVendor.h"

#include "ap/VendorYearEnd.h"
#include "shared/clsControlInfo.h"

void clsAPVendor::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Vendor"});
    layout.Index("ByName", {"Name"});
    layout.Totals({"Purchases last year", "Purchases this year", "WC withheld this year",
                   "GLI withheld this year", "YTD Labor eligible for WC"});
}

QDate clsAPVendor::DefaultDate(const QDate& invoiceDate, Term term) const {
    const QDate from = invoiceDate.isValid() ? invoiceDate : ControlInfo().SysDate();
    const int days = term == DiscountTerm ? DaysForDiscount() : DaysForPayment();
    const int day = term == DiscountTerm ? DiscountExpires() : PaymentDue();
    if (!from.isValid() || (days == 0 && day == 0)) return from;
    if (days > 0) return from.addDays(days);
    return NextDayOfMonth(from, day);
}

static QString DayOfMonth(int day) {
    const bool isTeen = day / 10 == 1;
    const char* ending = isTeen          ? "th"
                         : day % 10 == 1 ? "st"
                         : day % 10 == 2 ? "nd"
                         : day % 10 == 3 ? "rd"
                                         : "th";
    return QString::number(day) + QString::fromLatin1(ending) + QStringLiteral(" of the month");
}

QString clsAPVendor::TermsText() const {
    QStringList terms;
    if (DiscountRate() != 0)
        terms << QString::number(DiscountRate()) + QStringLiteral("% ") +
                     (DaysForDiscount() == 0 && DiscountExpires() > 0
                          ? DayOfMonth(DiscountExpires())
                          : QString::number(DaysForDiscount()) + QStringLiteral(" Days"));
    if (DaysForPayment() > 0)
        terms << QStringLiteral("Net %1 Days").arg(DaysForPayment());
    else if (PaymentDue() > 0)
        terms << QStringLiteral("Net ") + DayOfMonth(PaymentDue());
    return terms.join(QStringLiteral(",  "));
}

Money clsAPVendor::GLI(Money netAmount) const {
    return netAmount.Times(GLIWithholdingRate() / 100);
}

Money clsAPVendor::GLI(Money netAmount, const QDate& invoiceDate) const {
    const QDate expires = GeneralLiabInsuranceExpires();
    return expires.isValid() && expires >= invoiceDate ? Money() : GLI(netAmount);
}

Money clsAPVendor::WorkersComp(Money netAmount) const {
    return netAmount.Times(WCLaborPercentage() / 100 * WCWithholdingRate() / 100);
}

Money clsAPVendor::WorkersComp(Money netAmount, const QDate& invoiceDate) const {
    const QDate expires = WorkersCompCertificateExpires();
    return expires.isValid() && expires >= invoiceDate ? Money() : WorkersComp(netAmount);
}

bool clsAPVendor::TransactionsPending() {
    return !DataFile()
                .QueryValue(QStringLiteral("SELECT 1 FROM %1 WHERE Vendor = ? AND Type = 0 LIMIT 1")
                                .arg(TableName("AP Invoices")),
                            {Vendor()})
                .IsNull();
}

QStringList clsAPVendor::PayableInvoices() {
    QStringList invoices;
    for (const Values& row : DataFile().Query(
             QStringLiteral("SELECT Invoice FROM %1 AS i WHERE Vendor = ? AND Type = 1 AND Paid = 0 "
                            "AND NOT EXISTS (SELECT 1 FROM %1 AS p WHERE p.Vendor = i.Vendor AND "
                            "p.Invoice = i.Invoice AND p.Type = 0) ORDER BY Invoice")
                 .arg(TableName("AP Invoices")),
             {Vendor()}))
        invoices << row[0].ToText();
    return invoices;
}

// What the checks on file come to, by vendor. Those dated ahead count as purchases of this year until the year end
// moves them.
static const QString PurchasesByCheck = QStringLiteral(R"((
    SELECT v.Vendor, coalesce(sum(Amount) FILTER (WHERE Date < ?2), 0) AS "Last year",
        coalesce(sum(Amount) FILTER (WHERE Date >= ?2), 0) AS "This year"
    FROM "AP Vendors" AS v LEFT JOIN "AP Checks" AS c ON c.Vendor = v.Vendor AND Date >= ?1
    GROUP BY v.Vendor) AS checked)");
static Values PurchasingYears() { // which that binds
    ControlInfo().Read();
    const QDate thisYear(PurchasingYear(), 1, 1);
    return {thisYear.addYears(-1), thisYear};
}

bool clsAPVendor::ResetPurchases(const QString& vendor) {
    return RunInTransaction(CompanyDatabase(), QStringLiteral("Purchases"), [&] {
        CompanyDatabase().Execute(QStringLiteral(R"(
            UPDATE "AP Vendors" AS v SET "Purchases last year" = "Last year", "Purchases this year" = "This year"
            FROM %1 WHERE checked.Vendor = v.Vendor AND ?3 IN ('', v.Vendor))")
                                      .arg(PurchasesByCheck),
                                  PurchasingYears() + Values{vendor});
    });
}

QStringList clsAPVendor::LoweredByReset() const {
    QStringList lowered;
    for (const Values& row : CompanyDatabase().Query(QStringLiteral(R"(
            SELECT v.Vendor, Name, "Purchases this year", "This year", "Purchases last year", "Last year"
            FROM "AP Vendors" AS v JOIN %1 ON checked.Vendor = v.Vendor ORDER BY v.Vendor)")
                                                         .arg(PurchasesByCheck),
                                                     PurchasingYears())) {
        const bool isMine = row[0].ToText() == Vendor();
        const auto compare = [&](const char* year, Money stored, Money counted) {
            if (counted < stored)
                lowered << QStringLiteral("%1 %2, %3: %4 becomes %5")
                               .arg(row[0].ToText().trimmed(), row[1].ToText(), QLatin1String(year),
                                    stored.ToText(), counted.ToText());
        };
        compare("this year", isMine ? PurchasesThisYear() : row[2].ToMoney(), row[3].ToMoney());
        compare("last year", isMine ? PurchasesLastYear() : row[4].ToMoney(), row[5].ToMoney());
    }
    return lowered;
}
