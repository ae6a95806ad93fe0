#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QStringList>
#include <array>
#include <optional>

// Typed text to values and back: the rules that every field, key and report follows.

// Rounds half away from zero to 0 to 9 decimals.
double FNR(double value, int decimals);

// "(" reads as minus, everything but digits, "-", "." and "E" is dropped; held to ±999,999,999.99.
Money AtoC(const QString& text, int decimals = 2);
bool IsWithinAmounts(const QString& text); // false: AtoC would cut it
// The same limits for a number.
Money AtoC(double value, int decimals = 2);

// A percentage as typed ("57", "57.5%"), held to its bounds and rounded.
double AsciiToPercentage(const QString& text, double maximum, double minimum, int decimals);
// 57 with 2 decimals is "57.00%".
QString PercentageText(double percentage, int decimals = 2);

// Digits typed as month, day, year with any separators, or as MMDDYY; two-digit years below 68 are 20yy.
// An invalid date stands for a blank or unreadable entry.
QDate ParseDateEntry(const QString& text);
QString DateText(const QDate& date); // "mm/dd/yyyy", "" for no date
QDate QuarterStart(const QDate& date);
QDate QuarterEnd(const QDate& date);
QDate YearStart(const QDate& date);
QDate YearEnd(const QDate& date);
// The given day of the date's month or, once it is past, of the next month; a month's end in shorter months.
QDate NextDayOfMonth(const QDate& date, int day);
QString MonthText(const QDate& month, const QString& between = QStringLiteral(" ")); // "September 2010"

// Code keys: upper case, 0-9 and A-Z only; numbers without leading zeros, right-justified in the width.
QString FormatKey(const QString& code, int width);
// The typed form of job, category and project codes: trimmed, then the same rule for numbers in width 6.
QString FormatJobNumber(const QString& code);
QString NormalizeVendorCode(const QString& code);  // width 6
QString NormalizeInvoiceCode(const QString& code); // width 10

QString FormatPhone(const QString& text);
QString FormatZipCode(const QString& text);
QString ProperCase(const QString& text);
QString OverlayRight(const QString& text, const QString& overlay);
QString RemoveBlanks(const QString& text);
QString EscapeAmpersands(const QString& text);
QString StripAmpersands(const QString& text);

qint64 DigitsToNumber(const QString& text); // its digits, with a minus sign met before them
double TextToDouble(const QString& text);
bool TextToBoolean(const QString& text);

// Which keystrokes a field takes; the numbers are those of the entry windows.
enum class KeyFilter {
    Date,
    Number,
    Percentage,
    Digits,
    UpperCode,
    Code,
    CostClass,
    YesNo,
    Hexadecimal,
    SignedAmount, // a number that may end in C or D for credit or debit
    Any
};
// The character to use, or a null character for a refused one. Control characters always pass.
QChar FilterKeyAscii(QChar key, KeyFilter kind);
// A whole text from elsewhere, such as "($1,234.50)" from a spreadsheet, as it is typed in such a field:
// "-1234.50". None when it is anything but one such value.
std::optional<QString> ReadWhole(const QString& text, KeyFilter kind);

// A check amount on its two lines.
struct AmountLines {
    QString First, Second;
};
AmountLines AmountInWords(Money amount);
QString NumberInWords(int number); // 0 to 999

extern const std::array<const char*, 13> MonthNames; // 1 to 12
QStringList TwelveMonths();                          // "January" to "December", to choose from
struct State {
    const char* Code;
    const char* Name;
};
extern const std::array<State, 55> States; // 0 is no state
