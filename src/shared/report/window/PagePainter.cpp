#include "shared/report/window/PagePainter.h"

#include <QPainter>

namespace {

constexpr double Unit = 20;                      // of a character's width: fine enough for every device
constexpr double Twips = 1440;                   // an inch
constexpr double ShortSide = 8.5, LongSide = 11; // of the paper in inches
constexpr double Margin = 0.5;                   // of reports

QFont FontOf(Letters letters) {
    QFont font;
    font.setFamilies(letters == Letters::Serif
                         ? QStringList{QStringLiteral("Times New Roman"), QStringLiteral("Liberation Serif"),
                                       QStringLiteral("Nimbus Roman"), QStringLiteral("DejaVu Serif")}
                         : QStringList{QStringLiteral("Liberation Sans"), QStringLiteral("Arial"),
                                       QStringLiteral("Helvetica"), QStringLiteral("Nimbus Sans"),
                                       QStringLiteral("DejaVu Sans")});
    font.setBold(letters == Letters::SansBold);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

// Within its width, narrowed when the font at hand is wider than the page was laid out for. What may follow
// the edge at the right is the tail.
void DrawText(QPainter& painter, const QString& text, double left, double width, double base,
              ReportCell::Alignment align, const QString& tail = {}) {
    const double needed = QFontMetricsF(painter.font()).horizontalAdvance(text);
    const double narrowing = needed > width ? width / needed : 1;
    const double spare = width - needed * narrowing;
    painter.save();
    painter.translate(left + (align == ReportCell::Right    ? spare
                              : align == ReportCell::Centre ? spare / 2
                                                            : 0),
                      base);
    if (narrowing < 1) painter.scale(narrowing, 1);
    painter.drawText(QPointF(0, 0), text);
    if (!tail.isEmpty()) painter.drawText(QPointF(needed, 0), tail);
    painter.restore();
}

void DrawFixed(QPainter& painter, const FixedText& text) {
    if (text.Text.isEmpty()) {
        painter.drawLine(QPointF(text.Left, text.Top), QPointF(text.Left + text.Width, text.Top));
        return;
    }
    QFont font = FontOf(text.Face);
    font.setPixelSize(int(text.Size));
    painter.setFont(font);
    DrawText(painter, text.Text, text.Left, text.Width, text.Top + LetterAscent(text.Face) * text.Size,
             text.Align);
}

class PagePainter {
public:
    PagePainter(QPainter& painter, double lineHeight) : painter(painter), lineHeight(lineHeight) {}

    void Line(const ReportLine& line) {
        SetFont(line.Size, line.Bold);
        const double top = line.Top * lineHeight, height = line.Size * lineHeight;
        const double base = top + (height + metrics.ascent() - metrics.descent()) / 2;
        for (const ReportCell& cell : line.Cells) {
            const double left = cell.At * Unit, width = cell.Width * Unit;
            if (cell.Bar > 0)
                painter.fillRect(QRectF(left, top + height * 0.2, width * double(cell.Bar), height * 0.6),
                                 Qt::gray);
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
        QFont font = FontOf(bold ? Letters::SansBold : Letters::Sans);
        // Letters of a wider font are smaller, so that digits stay within their places.
        font.setPixelSize(100);
        const double digit = QFontMetricsF(font).horizontalAdvance(u'0');
        font.setPixelSize(int(Unit * lines * std::min(100 / digit, ReportLetters)));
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
        if (!text.isEmpty()) DrawText(painter, text, left, width, base, cell.Align, tail);
    }

    QPainter& painter;
    double lineHeight;
    float size = 0;
    bool isBold = false;
    QFontMetricsF metrics{QFont()};
};

void PaintLines(QPainter& painter, const ReportPages& report, qsizetype number, double inch) {
    const double width = report.Landscape ? LongSide : ShortSide,
                 height = report.Landscape ? ShortSide : LongSide;
    const double scale = (width - 2 * Margin) * inch / (report.Width * Unit);
    painter.translate(Margin * inch, Margin * inch);
    painter.scale(scale, scale);
    PagePainter page(painter, (height - 2 * Margin) * inch / scale / report.Height);
    for (const ReportLine& line : report.Pages[number].Lines) page.Line(line);
    if (!report.IsForm)
        page.Line({report.Height - 1,
                   0.85F,
                   false,
                   {{report.Printed, 0, report.Width / 2},
                    {report.Footer(number), report.Width / 2, report.Width / 2, ReportCell::Right}}});
}

} // namespace

void PaintReportPage(QPainter& painter, const ReportPages& report, qsizetype number, const QRectF& sheet) {
    const double width = report.Landscape ? LongSide : ShortSide,
                 height = report.Landscape ? ShortSide : LongSide, inch = sheet.width() / width;
    painter.save();
    painter.translate(sheet.topLeft());
    painter.setPen(QPen(Qt::black, 1.2));
    painter.setBrush(Qt::NoBrush);
    if (!report.Pages[number].Fixed.isEmpty()) {
        painter.save();
        painter.scale(inch / Twips, inch / Twips);
        painter.setPen(QPen(Qt::black, 10));
        for (const FixedText& text : report.Pages[number].Fixed) DrawFixed(painter, text);
        painter.restore();
    }
    if (report.Width > 0) { // whole on any paper, and in the middle of a wider one
        const double fitting = std::min(inch, sheet.height() / height);
        painter.translate((inch - fitting) * width / 2, 0);
        PaintLines(painter, report, number, fitting);
    }
    painter.restore();
}
