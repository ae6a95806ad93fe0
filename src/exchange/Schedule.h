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
struct DueShare;
struct ScheduledPayments {
    int Company = 0;
    QList<ScheduledJob> Jobs;

    static std::optional<ScheduledPayments> Read(const XmlElement& root, QString& problem);
};

inline const QString ScheduleTitle = QStringLiteral("Accept Update from Scheduling");

// Brings jobs, categories and activities up to date and makes an invoice for each activity and purchase order
// of which more is due than is billed. All of it or nothing. Where less is due, one question for the run names the
// credits.
struct ScheduleRun : APInvoiceRun {
    int NextInvoice = 0;
    QStringList Skipped;             // what was left out, and why
    QMap<QString, QStringList> Held; // the invoices on hold, by their vendors and reasons
    int Invoices = 0;

    bool Process(const ScheduledPayments& payments, const QStringList& jobs);
    QString Remarks() const; // on both, for the user

private:
    void Update(const ScheduledJob& job, QList<DueShare>& due);
    void Update(const QString& job, const ScheduledActivity& activity);
    void Pay(const DueShare& due, bool takesBack, const Take& take);

    bool lacksActivities = false; // some of what was left out
};
