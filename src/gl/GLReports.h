#pragma once

#include <QStringList>

// What processes print before and after they post. None of it may run inside a transaction.

QString OpenMonthText(); // "September, 2010"

// The open month's postings of these sources that wait for processing ("glproc").
void PrintPostings(const QStringList& sources, const QString& title);
// The job costs that no such report has shown yet ("jcproc"), when there are any.
void PrintJobCosts(const QString& title);
// The same for the payments of job costs by checks ("jcapchk").
void PrintJobPayments(const QString& title);
// The balances with which the open month ends ("glperend").
void PrintPeriodEnd();
