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
            R"(WITH Ordered AS (SELECT DISTINCT p.Job, l.Category, )"
            R"(p.Status >= '2' OR p."Is Processed" = '1' AS Issued )"
            R"(FROM "PO Pending" AS p JOIN "PO Pending Line" AS l ON l.Number = p.Number WHERE %1), )"
            R"(Listed AS (SELECT Job, Category FROM Ordered WHERE Issued )"
            R"(UNION SELECT Job, Category FROM "JC Categories" WHERE Job IN (SELECT Job FROM Ordered) )"
            R"(UNION SELECT Job, Category FROM "JC Categories" WHERE %2) )"
            R"(SELECT k.Job, k.Category, coalesce(c.Budget, 0), coalesce(c.Actual, 0), )"
            R"(coalesce(c.Name, ''), coalesce(j.Name, '') FROM Listed AS k )"
            R"(LEFT JOIN "JC Categories" AS c ON c.Job = k.Job AND c.Category = k.Category )"
            R"(LEFT JOIN "JC Jobs" AS j ON j.Job = k.Job)")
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
            R"(WITH Ordered AS (SELECT p.Job, l.Category, p.Class, p.Number, )"
            R"(sum(l."Net Invoiced") AS Invoiced, )"
            R"(sum(CASE p.Status WHEN '0' THEN l."Net Amount" WHEN '1' THEN l."Adjusted Net" ELSE 0 END) )"
            R"(AS Pending, sum(CASE p.Status WHEN '0' THEN 0 )"
            R"(WHEN '1' THEN l."Net Amount" - l."Adjusted Net" ELSE l."Net Amount" END) AS Issued, )"
            R"(CASE WHEN p.Status > '0' THEN p."Date Issued" END AS Date, p.Description )"
            R"(FROM "PO Pending" AS p JOIN "PO Pending Line" AS l ON l.Number = p.Number )"
            R"(WHERE l."Line No" > 0 AND %1 GROUP BY p.Number, l.Category) )"
            R"(SELECT o.*, coalesce(c.Budget, 0), coalesce(c.Name, ''), coalesce(j.Name, '') )"
            R"(FROM Ordered AS o )"
            R"(LEFT JOIN "JC Categories" AS c ON c.Job = o.Job AND c.Category = o.Category )"
            R"(LEFT JOIN "JC Jobs" AS j ON j.Job = o.Job )"
            R"(UNION ALL SELECT c.Job, c.Category, '', ?, 0, 0, 0, NULL, CASE WHEN (c.Job, c.Category) IN )"
            R"((SELECT Job, line.Category FROM "PO Pending" JOIN "PO Pending Line" AS line USING (Number)) )"
            R"(THEN 'none of the chosen orders' ELSE 'no PO activity' END, c.Budget, c.Name, )"
            R"(coalesce(j.Name, '') FROM "JC Categories" AS c LEFT JOIN "JC Jobs" AS j ON j.Job = c.Job )"
            R"(WHERE ? AND c.Job IN (SELECT Job FROM Ordered) )"
            R"(AND (c.Job, c.Category) NOT IN (SELECT Job, Category FROM Ordered))")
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
               RangeListToSQL(QStringLiteral(R"(m."Item Code")"), choice.Items, 16),
               RangeListToSQL(QStringLiteral(R"(m."User Tag")"), choice.UserTags, AsStored),
               RangeListToSQL(QStringLiteral("v.Vendor"), choice.Vendors, 6),
               {QStringLiteral(R"((? OR m."Unit Price" <> 0 AND v."Ordering Unit Cost" <> 0))"),
                {choice.WithoutPrice}}});
    const Rows found = CompanyDatabase().Query(
        QStringLiteral(
            R"(SELECT m.Division, m."Item Code", v.Vendor, v.Region, v."Ordering Unit Cost", )"
            R"(v."Ordering Unit", v."Pricing Unit Cost", v."Pricing Unit", v."Conversion Factor", )"
            R"(v."Vendor Item Code", v."Previous Cost" FROM "PO Master Catalog" AS m )"
            R"(JOIN "PO Vendor Prices" AS v ON v."Item Code" = m."Item Code" WHERE %1 )"
            R"(ORDER BY m.Division, m."Item Code", v.Vendor, v.Region, v.Division <> m.Division, v.Division)")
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
        QStringLiteral(R"(SELECT Division, "Item Code" FROM "PO Master Catalog" WHERE "Item Code" IN )"
                       R"((SELECT "Item Code" FROM "PO Vendor Prices" WHERE %1))")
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
             QStringLiteral(R"(SELECT DISTINCT "Quotation Form" FROM "PO Pending" WHERE %1 ORDER BY 1)")
                 .arg(chosen.Text),
             chosen.Bound))
        forms << row[0].ToText();
    return forms;
}
