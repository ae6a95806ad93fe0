#pragma once

class QDate;
class QLabel;
class Window;

// Tells below a posting date which new invoices belong to another month; their dates come from a query. The window
// grows with what its texts need.
void ShowOtherMonths(Window& window, QLabel* note, const char* dates, const QDate& postingDate);

// What waits for a process: "Waiting: 5 invoices, $16,537.66; 1 credit memo, -$95.00; 1 change". A query gives the amount
// of each, after 0 for a new invoice, 1 for a credit memo, 2 for a change and 3 for a deletion.
void ShowWaiting(QLabel* note, const char* items);
