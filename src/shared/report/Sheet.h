#pragma once

#include "shared/report/Pages.h"

// One sheet of a pre-printed form, a check for instance, on which texts and rules stand at fixed places.
// These are measured in twips (1440 an inch) from the paper's top left corner; right and down move all of
// them.
//
//     Sheet check("Check 1001", position.Right, position.Down);
//     check.Y = 2520;
//     check.Size(14);
//     check.Text(1080, vendor.Name());
//     check.NextLine();
//     if (check.Print()) …
class Sheet {
public:
    explicit Sheet(const QString& title, int right = 0, int down = 0);

    void Size(double points, Letters letters = Letters::Serif);
    double Width(const QString& text) const; // in the letters in use
    double LineHeight() const;

    // On the current line, whose top is Y: the text begins, ends or has its middle at x.
    void Text(double x, const QString& text, ReportCell::Alignment align = ReportCell::Left);
    void Rule(double from, double to); // at Y
    void NextLine() { Y += LineHeight(); }
    double Y = 0;

    bool Print() const; // on the usual printer; false when the sheet did not go out
    std::shared_ptr<const ReportPages> Pages() const { return pages; }

private:
    std::shared_ptr<ReportPages> pages = std::make_shared<ReportPages>();
    int right, down;
    double size = 12; // points
    Letters letters = Letters::Serif;
};

// To follow "Could not print check 1001.": empty, or what to do about it when there is no printer.
QString NoPrinterText();
