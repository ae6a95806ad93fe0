#include "shared/report/Sheet.h"

#include <cmath>

constexpr double TwipsAPoint = 20;

Sheet::Sheet(const QString& title, int right, int down) : right(right), down(down) {
    pages->Title = title;
    pages->IsForm = true;
    pages->Pages.resize(1);
}

void Sheet::Size(double points, Letters newLetters) {
    size = points;
    letters = newLetters;
}

double Sheet::Width(const QString& text) const {
    return TextWidth(text, letters) * size * TwipsAPoint;
}

double Sheet::LineHeight() const {
    return LetterHeight(letters) * size * TwipsAPoint;
}

void Sheet::Text(double x, const QString& text, ReportCell::Alignment align) {
    if (text.isEmpty()) return;
    const double width = Width(text);
    const double before = align == ReportCell::Left ? 0 : align == ReportCell::Right ? width : width / 2;
    pages->Pages[0].Fixed.append({std::round(x - before) + right, std::round(Y) + down, width, text,
                                  size * TwipsAPoint, letters, align});
}

void Sheet::Rule(double from, double to) {
    pages->Pages[0].Fixed.append({std::round(from) + right, std::round(Y) + down, to - from});
}

bool Sheet::Print() const {
    return CurrentReportDevice().Print(pages, false);
}

QString NoPrinterText() {
    return CurrentReportDevice().HasPrinter()
               ? QString()
               : QStringLiteral(
                     "\n\nThis computer has no printer.  Please set one up in its system settings, "
                     "then print again.");
}
