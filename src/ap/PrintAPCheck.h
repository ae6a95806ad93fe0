#pragma once

// Where the print stands on the firm's check forms, moved in twips (1440 an inch): key "CheckPos" in section
// "Printer" of the settings file. Payroll's checks follow it too.
struct CheckPosition {
    int Right = 0, Down = 0;
};
CheckPosition ReadCheckPosition();
bool SaveCheckPosition(const CheckPosition& position); // false when the settings file cannot be written

// Prints a check with its two stubs and marks it printed once the sheet went out. On overflow the stubs do
// not show all invoices; the report "apcheck" does.
bool PrintAPCheck(int number, bool& overflow);
