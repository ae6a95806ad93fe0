#pragma once

#include "ar/clsARRecurringInvoice.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// The groups of recurring invoices. Each change is stored at once.
class frmARGroup : public Window {
public:
    frmARGroup();

private:
    EntryGrid::RowCheck Check();
    void Delete(const QList<int>& rows);

    clsARGroup Group;
    EntryGrid& Groups = Body().Grid("gridLine");
    GridColumn& Name = Groups.Text("Group Name", &Group.Group).Keys(KeyFilter::UpperCode);
};
