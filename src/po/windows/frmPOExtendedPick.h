#pragma once

#include "shared/window/Window.h"

class QTreeWidget;

// Chooses several vendors at once.
class frmPOExtendedPick : public Window {
public:
    frmPOExtendedPick();
    QStringList Chosen;

private:
    QTreeWidget* vendors;
};
