#include "po/clsPORemaining.h"

void ReleaseCommitment(const QString& job, clsPOPendingLine& line) {
    const Money open = line.OriginalNet() - line.NetInvoiced();
    if (open.IsZero()) return;
    clsPORemaining remaining;
    if (remaining.Read("=", job, line.Category())) {
        remaining.ActualIssued.Add(-open);
        remaining.Save();
    }
    line.OriginalNet = line.NetInvoiced();
}
