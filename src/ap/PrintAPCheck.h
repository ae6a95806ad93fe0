#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QList>

class Sheet;

// Where the print stands on the firm's check forms, moved in twips (1440 an inch): key "CheckPos" in section
// "Printer" of the settings file. Payroll's checks follow it too.
struct CheckPosition {
    int Right = 0, Down = 0;
};
CheckPosition ReadCheckPosition();
bool SaveCheckPosition(const CheckPosition& position); // false when the settings file cannot be written

// What all checks have in common on these forms: the check itself, and the line above each of its two stubs.
struct CheckFace {
    static constexpr double FirstStub = 5400, SecondStub = 10440; // their tops
    int Number;
    Money Amount;
    QDate Date;
    QString Name, Address1, Address2, City, State, Zip;
};
void PrintCheckFace(Sheet& sheet, const CheckFace& face);
void PrintStubHeading(Sheet& sheet, double top, const CheckFace& face);

// Prints a check with its two stubs and marks it printed once the sheet went out; it tells when that fails. On overflow the
// stubs do not show all invoices; the report "apcheck" does.
enum CheckPrint { NotPrinted, NotMarked, Marked };
CheckPrint PrintAPCheck(int number, bool& overflow);
void PrintInvoicesPaid(const QList<int>& checks); // that report
