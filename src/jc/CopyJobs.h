#pragma once

#include <QStringList>

// Makes a new job from older ones: the header of the first, the categories of all and, when wanted, the sums
// of their budgets. A job that exists already keeps its header and gets what it lacks. The caller holds the
// lock "M04S1F02" on the new job.
struct JobCopy {
    QStringList From;
    QString Job, Name;
    bool WithBudgets = false;
};
bool CopyJobs(const JobCopy& copy, const QString& title);
