#pragma once

#include "pr/clsPRCraft.h"
#include "shared/data/EditSession.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// All crafts at once. Other users' changes of other crafts stay.
class frmPRCraft : public Window {
public:
    frmPRCraft();

private:
    EntryGrid::RowCheck CheckCraft();
    bool MayDelete(const QList<int>& rows);

    EditSession Edit;
    clsPRCraft Row{Edit.Data()};
    EntryGrid& Crafts = Body().Grid("gridCrafts", 14);
    GridColumn& Craft = Crafts.Code("Craft", &Row.Craft, 4);
    GridColumn& Description = Crafts.Text("Description", &Row.Description);
    GridColumn& Unit = Crafts.Text("Unit", &Row.Unit);
    GridColumn& Regular = Crafts.Amount("Regular rate", &Row.RegularRate);
    GridColumn& Overtime = Crafts.Amount("Overtime rate", &Row.OvertimeRate);
    GridColumn& Premium = Crafts.Amount("Premium rate", &Row.PremiumRate);
};

// Asks for a craft that was typed in another window and is not on file. The caller reads it again to learn
// whether it is there now.
class frmAddCraft : public Window {
public:
    explicit frmAddCraft(const QString& craft);

private:
    bool Add(const QString& craft);

    Entry* Description;
    Entry* Unit;
    Entry *Regular, *Overtime, *Premium;
};
