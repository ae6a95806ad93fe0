#pragma once

#include "shared/window/Window.h"

// Moves the print on check forms, for payables and payroll.
class frmCheckSetup : public Window {
public:
    frmCheckSetup();

private:
    enum Units { Inches, Points, Twips };
    double InTwips(const Entry& field) const;
    void ShowIn(Units units, double right, double down);
    bool Accept();

    Units shown = Twips;
    QLabel* Purpose = Body().Note("Adjust the position of the check on the page.");
    Entry& Horizontal =
        Body().Text("fldHorizontal", "Move left (-) or right (+)").Keys(KeyFilter::Number).Size(8);
    Entry& Vertical = Body().Text("fldVertical", "Move up (-) or down (+)").Keys(KeyFilter::Number).Size(8);
    Entry& Unit =
        Body().Frame("Units").Options("optUnits", {"Inches", "Points (72/inch)", "Twips (1440/inch)"});
};
