#pragma once

class QDate;
class QLabel;
class QString;
class Window;

// Tells below a posting date which new invoices belong to another month; their dates come from a query. The window
// grows with what its texts need.
void ShowOtherMonths(Window& window, QLabel* note, const char* dates, const QDate& postingDate);

// What a window proposes beside a month: the year in which that last began. In January, December is that of the year before.
QString YearOfMonth(int month);
