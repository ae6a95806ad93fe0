#pragma once

#include "shared/window/ReportWindow.h"

// What the windows of the purchasing reports have in common.
class POReportWindow : public ReportWindow {
protected:
    explicit POReportWindow(const QString& report);

    // Chooses codes; the report's field with them is for SelectChosen, and "" leaves it out there.
    RangeButton& Choose(Form& form, const char* name, const char* all, Codes kind,
                        const QByteArray& field = {}, bool allOfCompany = false);
    void SelectChosen(clsReport& report) const;
    // "Vendors 1, 5-9; Jobs 2003" for the head of a report. Where chosen categories bring others along, a
    // text with %1 says it.
    QStringList ChosenText(const QString& ofCategories = {}) const;

    // Two dates in a frame: at first all there can be.
    struct Span {
        Span(Form& form, const QByteArray& name, const char* title);
        QString Select(const char* field) const;
        QString Text() const;
        Form& Frame;
        Entry &Begin, &End;
    };
    bool Accepts(const Span& span, const QString& problem, int icon);

private:
    struct Choice {
        RangeButton* Button;
        Codes Kind;
        QByteArray Field;
    };
    QList<Choice> choices;
};

// The end of the year of the processing date, or of today: orders are entered on the day that the calendar
// tells.
QDate LastProposedDate();
