#pragma once

#include "shared/window/Window.h"

// Tells which pre-printed forms checks fit on.
class frmForms : public Window {
public:
    frmForms();
};
