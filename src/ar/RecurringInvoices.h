#pragma once

#include <QDate>
#include <QStringList>

// Makes a waiting invoice of each template of these groups, group after group. The numbers rise from the
// first one, past those in use; when that is the next one of the company's sequence, this goes on after them.
// A template without its accounts or its customer is told and left out.
// Customers who have theirs of that date already, or of one up to five days off, are named, and get another
// one only when the user wants it.
// How many were written.
int GenerateRecurringInvoices(const QStringList& groups, const QDate& date, const QString& firstNumber);
