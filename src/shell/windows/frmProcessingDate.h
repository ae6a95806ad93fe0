#pragma once

#include "shared/window/Window.h"

// The date by which the user works: that of batches and postings, and of dates left blank.
class frmProcessingDate : public Window {
public:
    enum Proposals { Kept, Today }; // at the log-in it is today
    explicit frmProcessingDate(Proposals proposal);

    static void LoggedIn(bool asked); // with the question, or by the command line
    // Asks on another day than before, and when a log-in that didn't ask has found a company's date of earlier days.
    // False: it is not due.
    static bool AskIfDue();

private:
    bool Save();

    QDate kept; // the date in force, where it is proposed: whoever confirms it changes nothing
    Entry& Date = Body().Date("fldDate", QStringLiteral("&Processing date"));
    QLabel* Reach = Body().Note(QStringLiteral("A date before today holds for you alone."));
};
