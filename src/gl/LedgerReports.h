#pragma once

#include "shared/report/clsReport.h"

// The postings themselves: those that wait, and those in the archives of the months.

struct PostingSelection {
    QStringList Sources; // of "AP", "AR", "PR" and "GJ"
    QDate Month;         // invalid: all
};
// The functions below prepare a report. False, with a message, when there is nothing to print.
bool PreparePostingPreview(clsReport& report, const PostingSelection& selection, const QString& title);

// Months count back from the open one.
struct ArchivedMonths {
    int Oldest = 0, Newest = 0;
};
bool PrepareLedgerDetail(clsReport& report, ArchivedMonths months, const QString& accounts,
                         const QString& title);
bool PreparePostingBatches(clsReport& report, ArchivedMonths months, const QString& title);
