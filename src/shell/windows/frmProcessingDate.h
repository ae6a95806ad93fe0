#pragma once

#include "shared/window/Window.h"

// The date under which the company works: that of batches and postings, and of dates left blank.
class frmProcessingDate : public Window {
public:
    frmProcessingDate();

private:
    bool Save();
    Entry& Date = Body().Date("fldDate", QStringLiteral("&Processing date"));
};
