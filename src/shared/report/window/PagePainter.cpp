#include "shared/report/window/PagePainter.h"

#include <QtWidgets>

namespace {

constexpr double Unit = 20; // of a character's width: fine enough for every device

class PagePainter {
public:
    PagePainter(QPainter& painter, const ReportPages& report, double lineHeight)
        : painter(painter), report(report), lineHeight(lineHeight) {}

    void Line(const ReportLine& line) {
        SetFont(line.Size, line.Bold);
        const double top = line.Top * lineHeight, height = line.Size * lineHeight;
        const double base = top + (height + metrics.ascent() - metrics.descent()) / 2;
        for (const ReportCell& cell : line.Cells) {
            const double left = cell.At * Unit, width = cell.Width * Unit;
            Text(cell, left, width, base);
            if (cell.Box > 0) painter.drawRect(QRectF(left, top, width, cell.Box * lineHeight));
            if (cell.Rules & ReportCell::Above) Rule(left, width, top);
            if (cell.Rules & (ReportCell::Below | ReportCell::DoubleBelow)) Rule(left, width, top + height);
            if (cell.Rules & ReportCell::DoubleBelow) Rule(left, width, top + height + 4);
        }
    }

private:
    void SetFont(float lines, bool bold) {
        if (lines == size && bold == isBold) return;
        size = lines;
        isBold = bold;
        QFont font;
        font.setFamilies({QStringLiteral("Liberation Sans"), QStringLiteral("Arial"),
                          QStringLiteral("Helvetica"), QStringLiteral("Nimbus Sans"),
                          QStringLiteral("DejaVu Sans")});
        font.setBold(bold);
        font.setHintingPreference(QFont::PreferNoHinting);
        // A digit fills its place, and letters stay within their line.
        font.setPixelSize(100);
        const double digit = QFontMetricsF(font).horizontalAdvance(u'0');
        font.setPixelSize(int(std::min(Unit * lines * 100 / digit, lineHeight * lines * 0.82)));
        metrics = QFontMetricsF(font);
        painter.setFont(font);
    }
    void Rule(double left, double width, double y) {
        painter.drawLine(QPointF(left, y), QPointF(left + width, y));
    }
    // Figures end one place before the edge, so that digits align whether or not a parenthesis follows them.
    void Text(const ReportCell& cell, double left, double width, double base) {
        QString text = cell.Text, tail;
        if (cell.Align == ReportCell::Right && (text.endsWith(u' ') || text.endsWith(u')'))) {
            tail = text.right(1).trimmed();
            text.chop(1);
            width -= Unit * 0.7;
        }
        if (text.isEmpty()) return;
        const double needed = metrics.horizontalAdvance(text);
        const double narrowing = needed > width ? width / needed : 1;
        const double spare = width - needed * narrowing;
        const double at = left + (cell.Align == ReportCell::Right    ? spare
                                  : cell.Align == ReportCell::Centre ? spare / 2
                                                                     : 0);
        painter.save();
        painter.translate(at, base);
        if (narrowing < 1) painter.scale(narrowing, 1);
        painter.drawText(QPointF(0, 0), text);
        if (!tail.isEmpty()) painter.drawText(QPointF(needed, 0), tail);
        painter.restore();
    }

    QPainter& painter;
    const ReportPages& report;
    double lineHeight;
    float size = 0;
    bool isBold = false;
    QFontMetricsF metrics{QFont()};
};

} // namespace

void PaintReportPage(QPainter& painter, const ReportPages& report, qsizetype number,
                     const QRectF& printable) {
    const double scale = printable.width() / (report.Width * Unit);
    const double lineHeight = printable.height() / scale / report.Height;
    painter.save();
    painter.translate(printable.topLeft());
    painter.scale(scale, scale);
    painter.setPen(QPen(Qt::black, 1.2));
    painter.setBrush(Qt::NoBrush);
    PagePainter page(painter, report, lineHeight);
    for (const ReportLine& line : report.Pages[number].Lines) page.Line(line);
    if (!report.IsForm)
        page.Line({report.Height - 1,
                   0.85F,
                   false,
                   {{report.Printed, 0, report.Width / 2},
                    {report.Footer(number), report.Width / 2, report.Width / 2, ReportCell::Right}}});
    painter.restore();
}
