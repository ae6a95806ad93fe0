#pragma once

#include "shared/window/Window.h"

class clsARCustomer;

// A customer's notes beside the invoice in which the user works, to copy from. It stays over that window and
// goes when its caller deletes it or the user closes it.
class frmARNote : public Window {
public:
    explicit frmARNote(clsARCustomer& customer);
    void ShowAbove(QWidget& lines); // into which the user copies
    static bool HasNotes(const clsARCustomer& customer);
};
