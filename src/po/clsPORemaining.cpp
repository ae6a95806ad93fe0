#include "po/clsPORemaining.h"

void Commit(const QString& job, clsPOPendingLine& line, Money amount) {
    clsPORemaining remaining;
    if (remaining.Read("=", job, line.Category())) {
        remaining.ActualIssued.Add(amount - line.OriginalNet());
        remaining.Save();
    }
    line.OriginalNet = amount;
}

void ReleaseCommitment(const QString& job, clsPOPendingLine& line, Release extent) {
    if (line.OriginalNet().IsZero() && line.NetInvoiced().IsZero()) return; // never issued
    clsPORemaining remaining;
    if (extent == Release::WithVariance && remaining.Read("=", job, line.Category())) {
        remaining.ActualVariance.Add(-line.VarianceAmount());
        remaining.Save();
    }
    Commit(job, line, line.NetInvoiced());
}
