#pragma once

class QDate;
class QLabel;
class Window;

// Tells below a posting date which new invoices belong to another month; their dates come from a query. The window
// grows with what its texts need.
void ShowOtherMonths(Window& window, QLabel* note, const char* dates, const QDate& postingDate);
