#include "po/POReportTables.h"

#include "po/OrderChoice.h"
#include "po/clsPOPending.h"
#include "po/clsPORemaining.h"
#include "shared/values/RangeList.h"

// What follows WHERE, with nothing chosen too.
static SqlCondition Where(std::initializer_list<SqlCondition> conditions) {
    SqlCondition all{QStringLiteral("1"), {}};
    for (const SqlCondition& condition : conditions) all &= condition;
    return all;
}

void FillBudgetRemaining(clsPOBudgetRemaining& rows, const QString& jobs, const QString& categories,
                         bool otherJobs) {
    const SqlCondition ordered = Where({RangeListToSQL(QStringLiteral("p.Job"), jobs, 6),
                                        RangeListToSQL(QStringLiteral("l.Category"), categories, 6)});
    const SqlCondition others = Where({{QStringLiteral("?"), {otherJobs}},
                                       RangeListToSQL(QStringLiteral("Job"), jobs, 6),
                                       RangeListToSQL(QStringLiteral("Category"), categories, 6)});
    const Rows found = CompanyDatabase().Query(
        QStringLiteral(
            "WITH Ordered AS (SELECT DISTINCT p.Job, l.Category, p.Status >= '2' OR p.\"Is Processed\" = '1' "
            "AS Issued FROM \"PO Pending\" AS p JOIN \"PO Pending Line\" AS l ON l.Number = p.Number "
            "WHERE %1), "
            "Listed AS (SELECT Job, Category FROM Ordered WHERE Issued "
            "UNION SELECT Job, Category FROM \"JC Categories\" WHERE Job IN (SELECT Job FROM Ordered) "
            "UNION SELECT Job, Category FROM \"JC Categories\" WHERE %2) "
            "SELECT k.Job, k.Category, coalesce(c.Budget, 0), coalesce(c.Actual, 0), "
            "coalesce(c.Name, ''), coalesce(j.Name, '') FROM Listed AS k "
            "LEFT JOIN \"JC Categories\" AS c ON c.Job = k.Job AND c.Category = k.Category "
            "LEFT JOIN \"JC Jobs\" AS j ON j.Job = k.Job")
            .arg(ordered.Text, others.Text),
        ordered.Bound + others.Bound);
    const RemainingBudgets budgets;
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    for (const Values& row : found) {
        rows.AddNew();
        rows.Job = row[0].ToText();
        rows.Category = row[1].ToText();
        rows.Budget = row[2].ToMoney();
        rows.ActualCost = row[3].ToMoney();
        rows.Retainage = budgets.Retainage.Of(rows.Job(), rows.Category());
        rows.POAmount = budgets.Ordered(rows.Job(), rows.Category()) + rows.Retainage();
        rows.BudgetAvailable = rows.Budget() - rows.ActualCost() - rows.POAmount();
        rows.CategoryName = row[4].ToText();
        rows.JobName = row[5].ToText();
        rows.Save();
    }
    transaction.Commit();
}

bool FillJobBuyout(clsPOJobStatus& rows, const JobBuyoutChoice& choice) {
    std::optional<ReadLock> together(std::in_place, CompanyDatabase());
    const SqlCondition chosen = Where({RangeListToSQL(QStringLiteral("p.Vendor"), choice.Vendors, 6),
                                       RangeListToSQL(QStringLiteral("p.Number"), choice.Numbers, 10),
                                       RangeListToSQL(QStringLiteral("p.Job"), choice.Jobs, 6),
                                       RangeListToSQL(QStringLiteral("p.Class"), choice.Classes, 1),
                                       RangeListToSQL(QStringLiteral("l.Category"), choice.Categories, 6)});
    // Of a revised order the change since its last issue is pending.
    const Rows found = CompanyDatabase().Query(
        QStringLiteral(
            "WITH Ordered AS (SELECT p.Job, l.Category, p.Class, p.Number, "
            "sum(l.\"Net Invoiced\") AS Invoiced, "
            "sum(CASE p.Status WHEN '0' THEN l.\"Net Amount\" WHEN '1' THEN l.\"Adjusted Net\" ELSE 0 END) "
            "AS Pending, sum(CASE p.Status WHEN '0' THEN 0 WHEN '1' THEN l.\"Net Amount\" - "
            "l.\"Adjusted Net\" ELSE l.\"Net Amount\" END) AS Issued, "
            "CASE WHEN p.Status > '0' THEN p.\"Date Issued\" END AS Date, p.Description "
            "FROM \"PO Pending\" AS p JOIN \"PO Pending Line\" AS l ON l.Number = p.Number "
            "WHERE l.\"Line No\" > 0 AND %1 GROUP BY p.Number, l.Category) "
            "SELECT o.*, coalesce(c.Budget, 0), coalesce(c.Name, ''), coalesce(j.Name, '') "
            "FROM Ordered AS o LEFT JOIN \"JC Categories\" AS c ON c.Job = o.Job AND c.Category = o.Category "
            "LEFT JOIN \"JC Jobs\" AS j ON j.Job = o.Job "
            "UNION ALL SELECT c.Job, c.Category, '', ?, 0, 0, 0, NULL, CASE WHEN (c.Job, c.Category) IN "
            "(SELECT Job, line.Category FROM \"PO Pending\" JOIN \"PO Pending Line\" AS line USING (Number)) "
            "THEN 'none of the chosen orders' ELSE 'no PO activity' END, c.Budget, c.Name, "
            "coalesce(j.Name, '') FROM \"JC Categories\" AS c LEFT JOIN \"JC Jobs\" AS j ON j.Job = c.Job "
            "WHERE ? AND c.Job IN (SELECT Job FROM Ordered) "
            "AND (c.Job, c.Category) NOT IN (SELECT Job, Category FROM Ordered)")
            .arg(chosen.Text),
        chosen.Bound + Values{clsPOJobStatus::NoOrder, choice.WithoutOrders});
    const RemainingBudgets budgets;
    QMap<std::pair<QString, QString>, Money> pending; // of all orders, whichever are listed
    clsPOPending order;
    for (const QString& number : OrderChoice().Find({clsPOPending::Waiting, {}}))
        if (order.Read("=", number))
            for (const auto& [category, added] : AddedByIssue(order).asKeyValueRange())
                pending[{order.Job(), category}] += added;
    QList<Money> left;
    for (const Values& row : found) {
        const QString job = row[0].ToText(), category = row[1].ToText();
        left << budgets.Available(job, category) - pending.value({job, category});
    }
    together.reset();
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    for (const Values& row : found) {
        rows.AddNew();
        rows.Job = row[0].ToText();
        rows.Category = row[1].ToText();
        rows.Class = row[2].ToText();
        rows.Number = row[3].ToText();
        rows.NetInvoiced = row[4].ToMoney();
        rows.NetPending = row[5].ToMoney();
        rows.NetIssued = row[6].ToMoney();
        rows.IssuedDate = row[7].ToDate();
        rows.POName = row[8].ToText();
        rows.Budget = row[9].ToMoney();
        rows.LeftToBuy = left.takeFirst();
        rows.CategoryName = row[10].ToText();
        rows.JobName = row[11].ToText();
        rows.Save();
    }
    transaction.Commit();
    return found.Count() > 0;
}

void FillMaterialCatalog(clsPOMaterialCatalog& rows, const MaterialCatalogChoice& choice) {
    const SqlCondition chosen =
        Where({RangeListToSQL(QStringLiteral("m.Division"), choice.Divisions, 6),
               RangeListToSQL(QStringLiteral("m.\"Item Code\""), choice.Items, 16),
               RangeListToSQL(QStringLiteral("m.\"User Tag\""), choice.UserTags, AsStored),
               RangeListToSQL(QStringLiteral("v.Vendor"), choice.Vendors, 6),
               {QStringLiteral("(? OR m.\"Unit Price\" <> 0 AND v.\"Ordering Unit Cost\" <> 0)"),
                {choice.WithoutPrice}}});
    const Rows found = CompanyDatabase().Query(
        QStringLiteral(
            "SELECT m.Division, m.\"Item Code\", v.Vendor, v.Region, v.\"Ordering Unit Cost\", "
            "v.\"Ordering Unit\", v.\"Pricing Unit Cost\", v.\"Pricing Unit\", v.\"Conversion Factor\", "
            "v.\"Vendor Item Code\", v.\"Previous Cost\" FROM \"PO Master Catalog\" AS m "
            "JOIN \"PO Vendor Prices\" AS v ON v.\"Item Code\" = m.\"Item Code\" WHERE %1 "
            "ORDER BY m.Division, m.\"Item Code\", v.Vendor, v.Region, v.Division <> m.Division, v.Division")
            .arg(chosen.Text),
        chosen.Bound);
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    for (const Values& row : found) {
        if (rows.Read("=", row[0].ToText(), row[1].ToText(), row[2].ToText(), row[3].ToText())) continue;
        rows.AddNew();
        rows.Division = row[0].ToText();
        rows.ItemCode = row[1].ToText();
        rows.Vendor = row[2].ToText();
        rows.Region = row[3].ToText();
        rows.OrderingUnitCost = row[4].ToMoney();
        rows.OrderingUnit = row[5].ToText();
        rows.PricingUnitCost = row[6].ToMoney();
        rows.PricingUnit = row[7].ToText();
        rows.ConversionFactor = row[8].ToDouble();
        rows.VendorItemCode = row[9].ToText();
        rows.PreviousCost = row[10].ToMoney();
        rows.Save();
    }
    transaction.Commit();
}

void FillPricedItems(clsPOPricedItem& rows, const QString& vendors) {
    const SqlCondition chosen = Where({RangeListToSQL(QStringLiteral("Vendor"), vendors, 6)});
    const Rows found = CompanyDatabase().Query(
        QStringLiteral("SELECT Division, \"Item Code\" FROM \"PO Master Catalog\" WHERE \"Item Code\" IN "
                       "(SELECT \"Item Code\" FROM \"PO Vendor Prices\" WHERE %1)")
            .arg(chosen.Text),
        chosen.Bound);
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    for (const Values& row : found) {
        rows.AddNew();
        rows.Division = row[0].ToText();
        rows.ItemCode = row[1].ToText();
        rows.Save();
    }
    transaction.Commit();
}

QStringList QuotationForms(const QString& numbers, const QString& vendors) {
    const SqlCondition chosen = Where({RangeListToSQL(QStringLiteral("Number"), numbers, 10),
                                       RangeListToSQL(QStringLiteral("Vendor"), vendors, 6)});
    QStringList forms;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral("SELECT DISTINCT \"Quotation Form\" FROM \"PO Pending\" WHERE %1 ORDER BY 1")
                 .arg(chosen.Text),
             chosen.Bound))
        forms << row[0].ToText();
    return forms;
}
