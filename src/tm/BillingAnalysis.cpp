/*
 * Totals job costs by class for the billing analysis, and records the cost and sales tax of a
 * single invoice for its margin. AnalyseBilling lets AddUp read jobs and costs under one lock, and
 * writes its rows only after that has returned. clsTMMargin::Add works on its own, from the
 * invoice's lines and markups.
 */
#include "tm/BillingAnalysis.h"

#include "jc/JCLibrary.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "shared/values/RangeList.h"
#include "tm/TMInvoiceEdit.h"

namespace {

struct Sums {
    Money Period, Years, All;
};
struct JobSums {
    QString Job;
    Sums Classes[6][2] = {}; // unbilled, billed
};

std::vector<JobSums> AddUp(const QString& jobs, const QDate& begin, const QDate& end) {
    std::vector<JobSums> found;
    const ReadLock together(CompanyDatabase());
    clsJCJob row;
    clsJCDetail detail;
    for (const clsJCJob& job : Each(row)) {
        if (!KeyInRangeList(jobs, job.Job(), 6)) continue;
        JobSums sums{job.Job()};
        bool hasCosts = false;
        for (const clsJCDetail& cost : Each(detail, "PrimaryKey", job.Job())) {
            const auto index = CostClassLetters.indexOf(cost.Class().toUpper());
            if (index < 0) continue;
            hasCosts = true;
            // The flag serves as index, false for 0 and true for 1, and AnalyseBilling unpacks the
            // pair in this order.
            Sums& sum = sums.Classes[index][cost.Billed()];
            const QDate date = cost.InvoiceDate();
            sum.All += cost.Amount();
            if (date >= begin && date <= end) sum.Period += cost.Amount();
            // Whole calendar years count here: for 15 March to 30 June 2010, a cost of 10 January
            // 2010 goes into Years and All but not into Period.
            if (date.year() >= begin.year() && date.year() <= end.year()) sum.Years += cost.Amount();
        }
        if (hasCosts) found.push_back(sums);
    }
    return found;
}

} // namespace

bool AnalyseBilling(clsTMAnalysis& analysis, const QString& jobs, const QDate& begin, const QDate& end) {
    const std::vector<JobSums> found = AddUp(jobs, begin, end);
    for (const JobSums& job : found)
        for (int i = 0; i < 6; ++i) {
            const auto& [unbilled, billed] = job.Classes[i];
            analysis.AddNew();
            analysis.Job = job.Job;
            analysis.Class = CostClassLetters.mid(i, 1);
            analysis.Order = short(i);
            analysis.BilledInPeriod = billed.Period;
            analysis.BilledInYears = billed.Years;
            analysis.Billed = billed.All;
            analysis.UnbilledInPeriod = unbilled.Period;
            analysis.UnbilledInYears = unbilled.Years;
            analysis.Unbilled = unbilled.All;
            analysis.Save();
        }
    return !found.empty();
}

void clsTMMargin::Add(const clsTMInvoice& invoice) {
    AddNew();
    Customer = invoice.Customer;
    Invoice = invoice.Invoice;
    clsTMDetail row;
    for (const clsTMDetail& line : Each(row, "ByInvoice", invoice.Customer(), invoice.Invoice()))
        Cost = Cost() + CostOf(line);
    if (clsTMMarkup markup; markup.Read("=", invoice.Customer(), invoice.Invoice()))
        SalesTax = markup.Rows().SalesTax();
    Save();
}
