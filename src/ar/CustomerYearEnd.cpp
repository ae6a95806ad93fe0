#include "ar/CustomerYearEnd.h"

#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

bool ProcessCustomerYearEnd(CustomerYearEnd choice) {
    const QString problem =
        QStringLiteral("Could not access Control Information to change current purchasing year.\n%1\nThe "
                       "customer totals have not been changed.  Try again in a moment, or choose \"Later\".");
    return RunWithControlInfo(problem, QStringLiteral("Customer Year End"), [&] {
        clsControlInfo& information = ControlInfo();
        information.Update(
            [](clsControlInfo& fresh) { fresh.CurrentSalesYear = short(fresh.CurrentSalesYear() + 1); });
        if (choice == CustomerYearEnd::KeepTotals) return;
        const int lastMonth = information.ARUseCalendarYear() ? 12 : information.MonthFiscalYearEnds();
        const QDate start = QDate(information.CurrentSalesYear() - 1, lastMonth, 1).addMonths(1);
        // By the new year's invoices, since those of the old one may have been removed.
        CompanyDatabase().Execute(
            QStringLiteral("UPDATE \"AR Customers\" AS c SET (PurchasesLastYear, PurchasesThisYear) = "
                           "(SELECT max(0, c.PurchasesThisYear - Sold), max(0, Sold) FROM (SELECT "
                           "coalesce(sum(Amount + Adjustment + \"Sales tax amount\" - RetainageAmount), 0) "
                           "AS Sold FROM \"AR Invoices\" AS i WHERE i.CustomerID = c.CustomerID AND "
                           "Processed = 1 AND InvoiceDate >= ?))"),
            {start});
    });
}
