#pragma once

#include "shared/window/Window.h"

// The date under which the company works: that of batches and postings, and of dates left blank.
class frmProcessingDate : public Window {
public:
    enum Proposals { Kept, Today }; // at the log-in it is today
    explicit frmProcessingDate(Proposals proposal);

private:
    bool Save();
    Entry& Date = Body().Date("fldDate", QStringLiteral("&Processing date"));
};
