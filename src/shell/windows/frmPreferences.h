#pragma once

#include "shared/window/Window.h"

// What the user prefers, in every company window.
class frmPreferences : public Window {
public:
    frmPreferences();

private:
    Entry& EnterMoves = Body().CheckBox("chkEnterAsTab", QStringLiteral("&Enter moves between fields"));
};
