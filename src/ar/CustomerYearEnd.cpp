#include "ar/CustomerYearEnd.h"

#include "ar/ARLibrary.h"
#include "shared/Messages.h"

bool ProcessCustomerYearEnd(CustomerYearEnd choice) {
    const QString problem =
        QStringLiteral("Could not access Control Information to change current purchasing year.\n%1\nThe "
                       "customer totals have not been changed.  Try again in a moment, or choose \"Later\".");
    return RunWithControlInfo(problem, QStringLiteral("Customer Year End"), [&] {
        clsControlInfo& information = ControlInfo();
        information.Update(
            [](clsControlInfo& fresh) { fresh.CurrentSalesYear = short(fresh.CurrentSalesYear() + 1); });
        if (choice == CustomerYearEnd::KeepTotals) return;
        // By the new year's invoices, since those of the old one may have been removed.
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "AR Customers" AS c SET (PurchasesLastYear, PurchasesThisYear) = )"
                           R"((SELECT c.PurchasesThisYear - Sold, Sold FROM (SELECT coalesce()"
                           R"(sum(Amount + Adjustment + "Sales tax amount" - RetainageAmount), 0) AS Sold )"
                           R"(FROM "AR Invoices" AS i WHERE i.CustomerID = c.CustomerID )"
                           R"(AND Processed = 1 AND InvoiceDate >= ?)))"),
            {FirstDayOfSalesYear(information.CurrentSalesYear())});
    });
}
