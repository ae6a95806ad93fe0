#pragma once

#include "jc/clsJCProject.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// The projects; each row is stored when it is left.
class frmJCProject : public Window {
public:
    frmJCProject();

private:
    bool CheckNumber();
    EntryGrid::RowCheck CheckRow();
    bool MayClose() override {
        return MayLeave(AnswerYes, [this] { return Projects.CommitRow(); });
    }

    clsJCProject Project;
    EntryGrid& Projects = Body().Grid("ProjectGrid", 12);
    GridColumn& Number = Projects.Code("Project", &Project.Project);
    GridColumn& Name = Projects.Text("Name", &Project.Name);
};
