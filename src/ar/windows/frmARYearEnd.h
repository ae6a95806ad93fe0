#pragma once

#include "shared/window/Window.h"

// Rolls the customers' sales over before the first invoice of a new sales year is posted.
class frmARYearEnd : public Window {
public:
    // Opens for the first posting date beyond the sales year since the user has entered the company.
    static void OfferFor(const QDate& postingDate);

    frmARYearEnd();

private:
    bool Process();
    Entry* Choice;
};
