#pragma once

class QDate;
class QLabel;

// Tells below a posting date which new invoices belong to another month; their dates come from a query.
void ShowOtherMonths(QLabel* note, const char* dates, const QDate& postingDate);
