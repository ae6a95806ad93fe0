#pragma once

#include <QString>

// The letters of printed pages: Arial and Times New Roman, or the fonts cut to the same widths. Pages are
// laid out by their measures without a screen or a printer, so that they break alike on every computer.

enum class Letters : quint8 { Sans, SansBold, Serif };

double TextWidth(const QString& text, Letters letters); // as a multiple of the letters' size

// The size of a report's letters in widths of a character. They stay within their line, and a digit within
// its place.
constexpr double ReportLetters = 1.72;

// From the highest letter's top to the base, and to the lowest letter's end.
constexpr double LetterAscent(Letters letters) {
    return letters == Letters::Serif ? 0.891 : 0.905;
}
constexpr double LetterHeight(Letters letters) {
    return letters == Letters::Serif ? 1.107 : 1.117;
}
