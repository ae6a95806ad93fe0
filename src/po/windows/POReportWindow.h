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
    QString ChosenText() const; // "Vendors 1, 5-9; Jobs 2003" for the head of a report

    // Two dates in a frame: at first all to the end of the processing date's year.
    struct Span {
        Span(Form& form, const QByteArray& name, const char* title);
        QString Select(const char* field) const;
        QString Text() const;
        Form& Frame;
        Entry &Begin, &End;
    };
    static bool Accepts(const Span& span, const QString& problem, int icon);

private:
    struct Choice {
        RangeButton* Button;
        Codes Kind;
        QByteArray Field;
    };
    QList<Choice> choices;
};

QDate EndOfProcessingYear();
