#include "po/clsPORemaining.h"

void ReleaseCommitment(const QString& job, clsPOPendingLine& line, Release extent) {
    if (line.OriginalNet().IsZero() && line.NetInvoiced().IsZero()) return; // never issued
    clsPORemaining remaining;
    if (remaining.Read("=", job, line.Category())) {
        remaining.ActualIssued.Add(line.NetInvoiced() - line.OriginalNet());
        if (extent == Release::WithVariance) remaining.ActualVariance.Add(-line.VarianceAmount());
        remaining.Save();
    }
    line.OriginalNet = line.NetInvoiced();
}
