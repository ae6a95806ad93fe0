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
            AppMsgBox(QStringLiteral("Another user has ended the vendors' year %1 meanwhile.").arg(year),
                      InformationIcon, QStringLiteral("Vendor Year End"));
            return;
        }
        information.Update([&](clsControlInfo& fresh) { fresh.CurrentPurchasingYear = short(year + 1); });
        if (choice == VendorYearEnd::KeepTotals) return;
        // Until now the new year's checks were counted together with those of the year that ends.
        const QString newYear = QStringLiteral("coalesce(sum(Amount), 0)");
        CompanyDatabase().Execute(
            QStringLiteral("UPDATE \"AP Vendors\" AS v SET (\"Purchases last year\", \"Purchases this "
                           "year\") = (SELECT %1, %2 FROM \"AP Checks\" AS c WHERE c.Vendor = v.Vendor AND "
                           "Date >= ?)")
                .arg(choice == VendorYearEnd::RollOver
                         ? QStringLiteral("v.\"Purchases this year\" - ") + newYear
                         : QStringLiteral("v.\"Purchases last year\""),
                     newYear),
            {QDate(information.CurrentPurchasingYear(), 1, 1)});
    });
}

bool ResetInsuranceTotals() {
    return RunInTransaction(CompanyDatabase(), QStringLiteral("Insurance Year End"), [] {
        CompanyDatabase().Execute(QStringLiteral(
            "UPDATE \"AP Vendors\" SET \"WC withheld this year\" = 0, \"GLI withheld this year\" = 0"));
    });
}

QStringList YearsWithChecks(const QString& vendor) {
    const QDate today = ControlInfo().SysDate();
    QStringList years;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(
                 "SELECT DISTINCT strftime('%Y', Date) FROM \"AP Checks\" WHERE Vendor = ? AND Date "
                 "BETWEEN ? AND ? ORDER BY 1"),
             {vendor, YearStart(today).addYears(-1), YearEnd(today)}))
        years << row[0].ToText();
    return years;
}
