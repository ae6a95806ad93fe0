#include "jc/clsJCFormerJob.h"

#include "jc/clsJCJob.h"

void AddRemovedInvoices(const QString& job, Money billed) {
    if (job.trimmed().isEmpty() || billed.IsZero()) return;
    if (clsJCJob present; present.Read("=", job)) {
        present.RemovedInvoices.Add(billed);
        present.Save();
        return;
    }
    clsJCFormerJob former;
    if (!former.Read("=", job)) {
        former.AddNew();
        former.Job = job;
    }
    former.RemovedInvoices.Add(billed);
    former.Save();
}

Money TakeRemovedInvoices(const QString& job) {
    Money removed;
    if (clsJCJob present; present.Read("=", job)) removed = present.RemovedInvoices();
    if (clsJCFormerJob former; former.Read("=", job)) {
        removed += former.RemovedInvoices();
        former.Delete();
    }
    return removed;
}
