#include "jc/JobReportTables.h"

#include "gl/GLLibrary.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "shared/Messages.h"
#include "shared/values/RangeList.h"
#include <QHash>

namespace {

QString Block(const QString& category, int size) {
    bool isNumber = false;
    const int number = category.trimmed().toInt(&isNumber);
    return isNumber ? FormatJobNumber(QString::number(number / size * size)) : QString();
}

// The cost of a category is what was posted and what is held back from its subcontractors.

// What a category is over its budget; once it is finished also what it stayed below, as a negative amount. A budget
// that is a credit may still come in until then.
Money Variance(const clsJCCategory& category, Money cost) {
    const Money over = cost - category.Budget();
    const double complete = category.PercentComplete();
    const bool exceeds = over > Money() && category.Budget() >= Money() && complete >= 0;
    return exceeds || complete >= 1 ? over : Money();
}

// A category's budget as long as it lasts, then what it has cost. The budget may be a credit.
Money ProjectedCost(const clsJCCategory& category, Money cost) {
    const Money budget = category.Budget();
    const bool lasts = (budget > Money() && cost < budget) || (budget < Money() && cost > budget);
    return lasts ? budget : cost;
}

// The cost details of the job's categories that are listed already, and their payments.
class DetailLines {
public:
    DetailLines(clsJCReportLine& lines, const JobDetailChoice& choice)
        : data(lines.DataFile()), schema(QString::fromUtf8(lines.Schema())), byPayment(choice.Payments) {
        chosen &= RangeListToSQL(QStringLiteral("d.Class"), choice.Classes, 1);
        chosen &= RangeListToSQL(QStringLiteral("d.Vendor"), choice.Vendors, 6);
        if (!choice.Billed) chosen &= {QStringLiteral("(NOT d.Billed)"), {}};
        if (!choice.Unbilled) chosen &= {QStringLiteral("(d.Billed)"), {}};
        if (!choice.AllDates)
            chosen &= {QStringLiteral(R"((coalesce(d."Invoice date", '') )"
                                      R"(BETWEEN coalesce(?, '') AND coalesce(?, '')))"),
                       {choice.From, choice.To}};
    }

    void Add(const QString& job) const {
        Run(R"(INSERT INTO "%1"."JC Detail"(Job, RecType, "1000s", "100s", Category, Class, Vendor, Invoice,
                    Name, "Invoice description", "Invoice date", "Processing date", Amount, Billed, Hours,
                    Payment)
                SELECT c.Job, 3, c."1000s", c."100s", c.Category, d.Class, d.Vendor, d.Invoice, d.Name,
                    coalesce(i.Description, ''), d."Invoice date", d."Processing date", d.Amount, d.Billed,
                    d.Hours, CASE WHEN ? THEN 0 ELSE (SELECT coalesce(sum(p.Amount), 0)
                        FROM main."JC Payments" AS p WHERE p.Job = d.Job AND p.Category = d.Category
                            AND p.Class = d.Class AND p.Vendor = d.Vendor AND p.Invoice = d.Invoice) END
                FROM "%1"."JC Detail" AS c
                JOIN main."JC Detail" AS d ON d.Job = c.Job AND d.Category = c.Category
                LEFT JOIN main."AP Invoices" AS i ON i.Vendor = d.Vendor
                    AND i.Invoice = d.Invoice AND i.Type = 1
                WHERE c.RecType = 2 AND c.Job = ? AND )" +
                chosen.Text,
            Values{byPayment, job} + chosen.Bound);
        if (!byPayment) return;
        Run(R"(INSERT INTO "%1"."JC Detail"(Job, RecType, "1000s", "100s", Category, Class, Vendor, Invoice,
                    "Check", Payment, "Payment date")
                SELECT d.Job, 4, d."1000s", d."100s", d.Category, d.Class, d.Vendor, d.Invoice,
                    p."Check number", p.Amount, CASE
                        WHEN d.Class = 'L' AND NOT EXISTS (SELECT 1 FROM main."AP Invoices" AS i
                            WHERE i.Vendor = d.Vendor AND i.Invoice = d.Invoice)
                        THEN (SELECT max("Check date") FROM main."PR Time card header"
                            WHERE "Check" = p."Check number" AND "Check" > 2)
                        ELSE (SELECT Date FROM main."AP Checks" WHERE "Check" = p."Check number") END
                FROM "%1"."JC Detail" AS d
                JOIN main."JC Payments" AS p ON p.Job = d.Job AND p.Category = d.Category
                    AND p.Class = d.Class AND p.Vendor = d.Vendor AND p.Invoice = d.Invoice
                WHERE d.RecType = 3 AND d.Job = ? AND p."Check number" <> 0)",
            {job});
    }

private:
    void Run(QString statement, const Values& bound) const {
        data.Execute(statement.replace(QStringLiteral("%1"), schema), bound);
    }

    Database& data;
    const QString schema;
    const bool byPayment;
    SqlCondition chosen{QStringLiteral("(1)"), {}};
};

} // namespace

void FillStandings(clsJCStanding& rows, const QString& jobs) {
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    const RetainageToCome retainage;
    clsJCJob all;
    for (const clsJCJob& job : Each(all)) {
        if (!JobInList(jobs, job.Job())) continue;
        clsJCCategory categories;
        for (const clsJCCategory& category : Each(categories, "PrimaryKey", job.Job())) {
            rows.AddNew();
            rows.Job = category.Job;
            rows.Category = category.Category;
            rows.Retainage = retainage.Of(category.Job(), category.Category());
            const Money cost = category.Actual() + rows.Retainage();
            rows.Variance = Variance(category, cost);
            rows.Projected = ProjectedCost(category, cost);
            rows.Save();
        }
    }
    transaction.Commit();
}

QString CountsRetainage(const QString& figures, const QString& jobs, const QString& categories) {
    return RetainageToCome().IsAnyOf(jobs, categories)
               ? figures + QStringLiteral(" retainage held back from subcontractors.")
               : QString();
}

bool FillJobDetailReport(clsJCReportLine& lines, const JobDetailChoice& choice) {
    const DetailLines details(lines, choice);
    const RetainageToCome retainage;
    clsJCJob jobs;
    std::optional<Progress> progress;
    if (choice.Details) progress.emplace(QStringLiteral("Preparing Detail Report"), jobs.RecordCount(), true);
    for (const clsJCJob& job : Each(jobs)) {
        if (JobInList(choice.Jobs, job.Job())) {
            if (progress && progress->Cancelled()) return false;
            Transaction transaction(
                lines.DataFile(),
                Transaction::FillsMemory); // so that nobody posts between two lines of the job
            lines.AddNew();
            lines.Job = job.Job;
            lines.RecType = clsJCReportLine::JobLine;
            lines.Name = job.Name;
            lines.Save();
            clsJCCategory categories;
            for (const clsJCCategory& category : Each(categories, "PrimaryKey", job.Job())) {
                if (!KeyInRangeList(choice.Categories, category.Category(), 6)) continue;
                if (choice.Details && !choice.EmptyCategories &&
                    clsJCDetail().RecordCount(job.Job(), category.Category()) == 0)
                    continue;
                lines.AddNew();
                lines.Job = job.Job;
                lines.RecType = clsJCReportLine::CategoryLine;
                lines.Name = category.Name;
                lines.Thousands = Block(category.Category(), 1000);
                lines.Hundreds = Block(category.Category(), 100);
                lines.Category = category.Category;
                lines.Budget = category.Budget;
                if (!choice.Details) lines.Amount = category.Actual;
                lines.Variance =
                    Variance(category, category.Actual() + retainage.Of(category.Job(), category.Category()));
                lines.PercentComplete = category.PercentComplete;
                lines.Save();
            }
            if (choice.Details) details.Add(job.Job());
            transaction.Commit();
        }
        if (progress) progress->Advance();
    }
    return true;
}

void FillProfitLoss(clsJCProfitLoss& rows, const QString& jobs) {
    Transaction transaction(rows.DataFile(), Transaction::FillsMemory);
    const RetainageToCome retainage;
    QHash<QString, Money> billed;
    // All that was billed, but for what clsARInvoice::BillsRetainage tells
    const Rows invoices = CompanyDatabase().Query(
        QStringLiteral(
            R"(SELECT Job, sum(Amount + Adjustment) FROM main."AR Invoices" WHERE Processed = 1 )"
            R"(AND NOT (IncomeAccount <> 0 AND IncomeAccount = RetainageAccount AND IncomeAccount < ?) )"
            R"(GROUP BY Job)"),
        {FirstIncomeAccount});
    for (int i = 0; i < invoices.Count(); ++i) billed[invoices[i][0].ToText()] = invoices[i][1].ToMoney();

    clsJCJob all;
    for (const clsJCJob& job : Each(all)) {
        if (!JobInList(jobs, job.Job())) continue;
        Money actual, done, projected;
        clsJCCategory categories;
        for (const clsJCCategory& category : Each(categories, "PrimaryKey", job.Job())) {
            const Money cost = category.Actual() + retainage.Of(category.Job(), category.Category());
            actual += category.Actual();
            done += cost;
            projected += ProjectedCost(category, cost);
        }
        const double complete = projected ? done.ToDouble() / projected.ToDouble() : 0;
        rows.AddNew();
        rows.Job = job.Job;
        rows.Name = job.Name;
        rows.ContractAmount = job.ContractAmount;
        rows.PercentComplete = 100 * complete;
        rows.Earned = job.ContractAmount().Times(complete);
        rows.Billed = billed.value(job.Job()) + job.RemovedInvoices();
        rows.OverUnderBilled = rows.Billed() - rows.Earned();
        rows.ActualCost = actual;
        rows.WorkDone = done;
        rows.ProjectedTotal = projected;
        rows.ProjectedProfit = job.ContractAmount() - projected;
        rows.ProfitToDate = rows.ProjectedProfit().Times(complete);
        rows.CostToComplete = projected - actual;
        rows.ContractBalance = job.ContractAmount() - rows.Billed();
        rows.Save();
    }
    transaction.Commit();
}
