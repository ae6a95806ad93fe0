#pragma once

#include "shared/window/Window.h"

// Rolls the vendors' purchases over when the first check of a new year was written.
class frmAPVendorYearEnd : public Window {
public:
    // Opens when the check is the first one dated after the purchasing year since the user has entered the
    // company. Call it when the checks are committed and the process still holds its lock.
    static void OfferFor(const QDate& latestCheck);

    frmAPVendorYearEnd();

private:
    bool Process();
    Entry* Choice;
    const int year; // that ends
};
