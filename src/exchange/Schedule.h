#pragma once

#include "ap/APInvoiceRun.h"
#include "exchange/XmlFile.h"
#include <QDate>

// What goes to the scheduling program: the chosen jobs with their categories, or with what is ordered for the
// activities. The second one has no jobs when nothing is.
XmlElement JobsForSchedule(const QString& jobs);
XmlElement OrdersForSchedule(const QString& jobs);

// What comes back: how far the activities of the jobs are, and what share of them is to be paid.
struct ScheduledActivity {
    QString Activity, Description, Vendor, Parent;
    std::optional<double> PercentPaid; // none: can't be read
    QDate EarlyStart, EarlyFinish;
    bool IsMilestone = false;
};
struct ScheduledJob {
    QString Job;
    QList<ScheduledActivity> Activities;
};
struct ScheduledPayments {
    int Company = 0;
    QList<ScheduledJob> Jobs;

    static std::optional<ScheduledPayments> Read(const XmlElement& root, QString& problem);
};

// Brings jobs, categories and activities up to date and makes an invoice for each activity and purchase order
// of which more is due than is billed. All of it or nothing.
struct ScheduleRun : APInvoiceRun {
    int NextInvoice = 0;
    QStringList Skipped; // what was left out, and why
    int Invoices = 0;

    bool Process(const ScheduledPayments& payments, const QStringList& jobs);

private:
    void Update(const QString& job, const ScheduledActivity& activity);
    void Pay(const QString& job, const ScheduledActivity& activity, const Take& take);
};
