#pragma once

#include "shared/window/Window.h"

// Adds a catalog division that was typed in another window and is not on file. Run() gives true when it is
// there.
class frmPONewDivision : public Window {
public:
    explicit frmPONewDivision(const QString& division);

private:
    bool Add(const QString& division);

    Entry& Code = Body().Display("txtCode", QStringLiteral("Code"));
    Entry& Name = Body().Text("fldName", QStringLiteral("Name")).Size(50);
};
