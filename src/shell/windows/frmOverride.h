#pragma once

#include "shared/window/Window.h"

// Asks for the password that a user has in a company, at most three times.
class frmOverride : public Window {
public:
    frmOverride(const QString& caption, const QString& reason, std::function<bool(const QString&)> check);

private:
    Entry& Password;
    int Tries = 0;
};
