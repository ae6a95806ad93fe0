#include "jc/CopyJobs.h"

#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "shared/Messages.h"

bool CopyJobs(const JobCopy& copy, const QString& title) {
    return RunInTransaction(CompanyDatabase(), title, [&] {
        clsJCJob job, old;
        clsJCCategory category, from;
        Progress progress(QStringLiteral("Copying Jobs"), int(copy.From.size()));
        for (const QString& number : copy.From) {
            if (!old.Read("=", number))
                Abandon(
                    QStringLiteral("Job %1 is no longer on file.  Nothing was copied.").arg(number.trimmed()),
                    title);
            if (!job.Read("=", copy.Job)) {
                job.AddNew();
                job.Assign(old);
                job.Job = copy.Job;
                job.Name = copy.Name;
                job.BilledFromTM = Money();
                job.RemovedInvoices = Money();
                job.Save();
            }
            for (const clsJCCategory& each : Each(from, "PrimaryKey", old.Job())) {
                const bool isNew = !category.Read("=", job.Job(), each.Category());
                if (isNew) {
                    category.AddNew();
                    category.Job = job.Job;
                    category.Category = each.Category;
                    category.Project = job.Project;
                    category.Name = each.Name;
                    category.Account = job.Account;
                }
                if (copy.WithBudgets) category.Budget.Add(each.Budget());
                if (isNew || copy.WithBudgets) category.Save();
            }
            progress.Advance();
        }
    });
}
