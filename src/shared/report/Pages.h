#pragma once

#include "shared/report/Letters.h"
#include <QDate>
#include <QList>
#include <QString>
#include <functional>
#include <memory>

// A report laid out: the same pages go to the preview window, the printer, a PDF file and plain text. Places
// are counted in characters from the left and in lines from the top, on pre-printed forms in twips.

struct ReportCell {
    enum Alignment : quint8 { Left, Right, Centre };
    enum Rule : quint8 { NoRule = 0, Above = 1, Below = 2, DoubleBelow = 4 };
    QString Text;
    float At = 0, Width = 0;
    Alignment Align = Left;
    quint8 Rules = NoRule;
    float Box = 0; // lines that a box around it covers
    float Bar = 0; // of a chart: how much of the width it fills, up to 1
};

struct ReportLine {
    float Top = 0;
    float Size = 1; // of its letters, in lines
    bool Bold = false;
    QList<ReportCell> Cells;
    float After = 0; // blank lines below it
};

// A text or a rule at its place on the sheet of a pre-printed form, in twips from the paper's corner
// (Sheet.h).
struct FixedText {
    double Left = 0, Top = 0, Width = 0;
    QString Text;    // none: a rule
    double Size = 0; // of its letters
    Letters Face = Letters::Serif;
    ReportCell::Alignment Align = ReportCell::Left;
};

struct ReportPage {
    QList<ReportLine> Lines;
    QList<FixedText> Fixed;
};

struct ReportPages {
    QString Title;
    QString Printed; // when it was made; left out of the plain text
    bool Landscape = false;
    bool IsForm = false; // without a footer
    float Width = 0;     // characters across the printable part of a page
    float Height = 0;    // lines down, the last one for the footer
    QList<ReportPage> Pages;

    QString Footer(qsizetype page) const; // "Page 1 of 3", on the last line
    QString PlainText() const;            // pages are parted by a form feed
};

// Where reports go: the preview window and the printer, or the tray of a test.
class ReportDevice {
public:
    virtual ~ReportDevice() = default;
    virtual bool HasPrinter() const { return true; }
    virtual void Preview(const std::shared_ptr<const ReportPages>& report) = 0;
    virtual bool Print(const std::shared_ptr<const ReportPages>& report, bool askForPrinter) = 0;
};
void SetReportDevice(ReportDevice* device);
ReportDevice& CurrentReportDevice(); // without a device reports go to the standard output as plain text
