#include "jc/windows/frmJCProject.h"

#include "shared/window/MainWindow.h"

frmJCProject::frmJCProject() : Window(QStringLiteral("Job Cost Projects")) {
    Number.Check([this] { return CheckNumber(); });
    Projects.MayDelete = false;
    Projects.CheckRow = [this] { return CheckRow(); };
    Projects.Show(RecordRows(Project, [this] { return Project.MoveFirst(); }));
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Close(); }));
}

bool frmJCProject::CheckNumber() {
    clsJCProject other;
    if (Number.IsBlank() || !other.Read("=", Number.Text()) || other.BookMark() == Projects.CurrentId())
        return true;
    return Refuse(QStringLiteral("That project already exists."));
}

EntryGrid::RowCheck frmJCProject::CheckRow() {
    if (Number.IsBlank()) return EntryGrid::Drop;
    if (!Name.IsBlank()) return EntryGrid::Store;
    AppMsgBox(QStringLiteral("You cannot save a project without a name."));
    Projects.GoTo(Name);
    return EntryGrid::Refuse;
}

static const Command projects("mnuJCProjects", [] { OpenWindow<frmJCProject>(); });
