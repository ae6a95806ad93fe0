#pragma once

#include "shared/window/Window.h"

// Lets a user do what the system manager must consent to.
class frmOverride : public Window {
public:
    frmOverride();

private:
    Entry& Password;
    int Tries = 0;
};
