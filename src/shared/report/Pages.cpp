/*
 * Turns a laid-out report into plain text and keeps the device that reports go to. PlainText walks
 * the pages: cells counted in characters are set through Place and their rules become lines of
 * their own, while texts in twips are gathered into lines by FixedLines. Both round their places
 * to whole characters, so a text that finds its place taken moves right instead of overwriting.
 * The device is one pointer shared by all callers; while it is null, reports go to the standard
 * output.
 */
#include "shared/report/Pages.h"

#include <QTextStream>
#include <cmath>

namespace {

// Not owned and not deleted here, so a device must outlive its time as the current one.
ReportDevice* current = nullptr;

class StandardOutput : public ReportDevice {
    void Preview(const std::shared_ptr<const ReportPages>& report) override { Print(report, false); }
    bool Print(const std::shared_ptr<const ReportPages>& report, bool) override {
        QTextStream(stdout) << report->PlainText();
        return true;
    }
};

// A text that takes more characters than its place has pushes what follows it.
void Place(QString& line, const QString& text, int at) {
    // A right-aligned text longer than its place starts left of it: 8 characters in a width of 5
    // at 0 would begin at -3.
    if (at < 0) at = 0;
    // Blanks count as free. Otherwise the text goes one blank past the end: after "Total 12" it
    // begins at 9.
    if (!QStringView(line).mid(at, text.size()).trimmed().isEmpty()) at = int(line.size()) + 1;
    // replace cannot write beyond the end of the line, so blanks fill it up first.
    if (line.size() < at + text.size()) line.resize(at + text.size(), u' ');
    line.replace(at, text.size(), text);
}

QString Trimmed(const QString& line) {
    qsizetype end = line.size();
    while (end > 0 && line[end - 1] == u' ') --end;
    return line.left(end);
}

void PlaceRules(QStringList& lines, const ReportLine& line, quint8 rule, QChar sign) {
    QString ruled;
    for (const ReportCell& cell : line.Cells)
        if (cell.Rules & rule)
            Place(ruled, QString(int(std::lround(cell.Width)), sign), int(std::lround(cell.At)));
    if (!ruled.isEmpty()) lines << ruled;
}

// An inch has 1440 twips, so twelve characters take an inch of paper.
constexpr double TwipsACharacter = 120;

// What stands beside each other becomes one line.
QStringList FixedLines(QList<FixedText> texts) {
    std::stable_sort(texts.begin(), texts.end(),
                     [](const FixedText& a, const FixedText& b) { return a.Top < b.Top; });
    QStringList lines;
    for (qsizetype first = 0, next; first < texts.size(); first = next) {
        // Measured from the topmost text, so a line cannot creep downwards: size 200 at 1000 takes
        // in what begins above 1120.
        const double end = texts[first].Top + texts[first].Size * 0.6;
        for (next = first + 1; next < texts.size() && texts[next].Top < end;) ++next;
        std::stable_sort(texts.begin() + first, texts.begin() + next,
                         [](const FixedText& a, const FixedText& b) { return a.Left < b.Left; });
        QString line;
        for (qsizetype i = first; i < next; ++i) {
            const FixedText& text = texts[i];
            const int width = int(std::lround(text.Width / TwipsACharacter));
            const QString shown = text.Text.isEmpty() ? QString(width, u'-') : text.Text;
            const int spare = width - int(shown.size());
            const int at = int(std::lround(text.Left / TwipsACharacter)) +
                           (text.Align == ReportCell::Right    ? spare
                            : text.Align == ReportCell::Centre ? spare / 2
                                                               : 0);
            Place(line, shown, at);
        }
        lines << Trimmed(line);
    }
    return lines;
}

} // namespace

QString ReportPages::Footer(qsizetype page) const {
    return QStringLiteral("Page %1 of %2").arg(page + 1).arg(Pages.size());
}

QString ReportPages::PlainText() const {
    QStringList pages;
    for (const ReportPage& page : Pages) {
        QStringList lines;
        float bottom = 0;
        for (const ReportLine& line : page.Lines) {
            // Gaps of up to 0.9 lines vanish: from bottom 1 to a line at 3.5 there are two empty
            // lines.
            for (; bottom + 0.9F < line.Top; ++bottom) lines << QString();
            PlaceRules(lines, line, ReportCell::Above, u'-');
            QString text;
            for (const ReportCell& cell : line.Cells) {
                const int at = int(std::lround(cell.At)),
                          spare = int(std::lround(cell.Width)) - int(cell.Text.size());
                // The bar is drawn first, so a text in the same cell is pushed behind it.
                if (cell.Bar > 0) Place(text, QString(int(std::lround(cell.Width * cell.Bar)), u'#'), at);
                Place(text, cell.Text,
                      cell.Align == ReportCell::Right    ? at + spare
                      : cell.Align == ReportCell::Centre ? at + spare / 2
                                                         : at);
            }
            lines << Trimmed(text);
            PlaceRules(lines, line, ReportCell::Below, u'-');
            PlaceRules(lines, line, ReportCell::DoubleBelow, u'=');
            bottom = std::max(bottom, line.Top + line.Size);
        }
        lines << FixedLines(page.Fixed);
        if (!IsForm) lines << QString() << Footer(pages.size());
        pages << lines.join(u'\n') + u'\n';
    }
    return pages.join(u'\f');
}

void SetReportDevice(ReportDevice* device) {
    current = device;
}

ReportDevice& CurrentReportDevice() {
    static StandardOutput standardOutput;
    return current ? *current : standardOutput;
}
