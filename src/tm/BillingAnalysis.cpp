#include "tm/BillingAnalysis.h"

#include "jc/JCLibrary.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "shared/values/RangeList.h"

bool AnalyseBilling(clsTMAnalysis& analysis, const QString& jobs, const QDate& begin, const QDate& end) {
    bool any = false;
    const ReadLock together(CompanyDatabase());
    clsJCJob row;
    clsJCDetail detail;
    for (const clsJCJob& job : Each(row)) {
        if (!KeyInRangeList(jobs, job.Job(), 6)) continue;
        struct Sums {
            Money Period, Years, All;
        } sums[6][2] = {};
        bool hasCosts = false;
        for (const clsJCDetail& cost : Each(detail, "PrimaryKey", job.Job())) {
            const auto index = CostClassLetters.indexOf(cost.Class().toUpper());
            if (index < 0) continue;
            hasCosts = true;
            Sums& sum = sums[index][cost.Billed()];
            const QDate date = cost.InvoiceDate();
            sum.All += cost.Amount();
            if (date >= begin && date <= end) sum.Period += cost.Amount();
            if (date.year() >= begin.year() && date.year() <= end.year()) sum.Years += cost.Amount();
        }
        if (!hasCosts) continue;
        any = true;
        for (int i = 0; i < 6; ++i) {
            analysis.AddNew();
            analysis.Job = job.Job;
            analysis.Class = CostClassLetters.mid(i, 1);
            analysis.Order = short(i);
            analysis.BilledInPeriod = sums[i][1].Period;
            analysis.BilledInYears = sums[i][1].Years;
            analysis.Billed = sums[i][1].All;
            analysis.UnbilledInPeriod = sums[i][0].Period;
            analysis.UnbilledInYears = sums[i][0].Years;
            analysis.Unbilled = sums[i][0].All;
            analysis.Save();
        }
    }
    return any;
}
