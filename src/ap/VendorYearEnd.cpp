#include "ap/VendorYearEnd.h"

#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

bool ProcessVendorYearEnd(VendorYearEnd choice, int year) {
    const QString problem =
        QStringLiteral("Could not access Control Information to change current purchasing year.\n%1\nThe "
                       "vendor totals have not been changed.  Try again in a moment, or choose \"Later\".");
    return RunWithControlInfo(problem, QStringLiteral("Vendor Year End"), [&] {
        clsControlInfo& information = ControlInfo();
        information.Read();
        if (information.CurrentPurchasingYear() != year) {
            AppMsgBox(QStringLiteral("Another user has already done the vendor year end for %1.").arg(year),
                      InformationIcon, QStringLiteral("Vendor Year End"));
            return;
        }
        information.Update([&](clsControlInfo& fresh) { fresh.CurrentPurchasingYear = short(year + 1); });
        if (choice == VendorYearEnd::KeepTotals) return;
        // Until now the new year's checks were counted together with those of the year that ends.
        const QString newYear = QStringLiteral("coalesce(sum(Amount), 0)");
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "AP Vendors" AS v SET ("Purchases last year", "Purchases this year") = )"
                           R"((SELECT %1, %2 FROM "AP Checks" AS c WHERE c.Vendor = v.Vendor AND Date >= ?))")
                .arg(choice == VendorYearEnd::RollOver
                         ? QStringLiteral(R"(v."Purchases this year" - )") + newYear
                         : QStringLiteral(R"(v."Purchases last year")"),
                     newYear),
            {QDate(information.CurrentPurchasingYear(), 1, 1)});
    });
}

QStringList WrongWithoutRollOver(int year) {
    QStringList wrong;
    for (const Values& row : CompanyDatabase().Query(QStringLiteral(R"(
            SELECT Vendor, Name, "Purchases last year", Paid FROM (SELECT *, "Purchases this year" -
                (SELECT coalesce(sum(Amount), 0) FROM "AP Checks" AS c WHERE c.Vendor = v.Vendor AND Date > ?) AS Paid
                FROM "AP Vendors" AS v) WHERE Paid NOT IN (0, "Purchases last year") ORDER BY Vendor)"),
                                                     {QDate(year, 12, 31)}))
        wrong << QStringLiteral("%1 %2: %3, but was paid %4")
                     .arg(row[0].ToText().trimmed(), row[1].ToText(), row[2].ToMoney().ToText(),
                          row[3].ToMoney().ToText());
    return wrong;
}

bool ResetInsuranceTotals() {
    return RunInTransaction(CompanyDatabase(), QStringLiteral("Insurance Year End"), [] {
        CompanyDatabase().Execute(QStringLiteral(
            R"(UPDATE "AP Vendors" SET "WC withheld this year" = 0, "GLI withheld this year" = 0)"));
    });
}

int PurchasingYear() {
    const int set = ControlInfo().CurrentPurchasingYear();
    return set ? set : ControlInfo().SysDate().year();
}

QStringList YearsWithPayments(const QString& vendor) {
    ControlInfo().Read();
    const QDate today = ControlInfo().SysDate();
    const int year = PurchasingYear();
    QStringList years;
    // Until the year end, checks of the new year count together with those of the year before.
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(
        WITH Mine AS (SELECT * FROM "AP Vendors" WHERE Vendor = ?1),
            Checks AS (SELECT Date, Amount FROM "AP Checks" WHERE Vendor = ?1)
        SELECT CAST(strftime('%Y', Date) AS INTEGER) FROM Checks WHERE Date BETWEEN ?2 AND ?3
        UNION SELECT ?4 FROM Mine
            WHERE "Purchases this year" <> (SELECT coalesce(sum(Amount), 0) FROM Checks WHERE Date > ?5)
        UNION SELECT ?4 - 1 FROM Mine WHERE "Purchases last year" <> 0
        ORDER BY 1)"),
             {vendor, YearStart(today).addYears(-1), YearEnd(today), year, QDate(year, 12, 31)}))
        years << QString::number(row[0].ToInt());
    return years;
}
