#include "jc/JCLibrary.h"
#include "jc/JobArchive.h"
#include "jc/clsJCJob.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include <QDir>
#include <QFileInfo>
#include <QPushButton>

namespace {

// Asks which archive file jobs shall go to.
class frmJCArchiveIntro : public Window {
public:
    enum Choices { Existing, New, None };
    Choices Choice = None;

    frmJCArchiveIntro() : Window(QStringLiteral("Archive Job Cost")) {
        Body().Note(QStringLiteral("Jobs are copied to an archive file; they stay in the company as well."));
        const auto choose = [this](Choices choice) {
            return [this, choice] {
                Choice = choice;
                Done();
            };
        };
        SetDefault(Button("btnOpen", QStringLiteral("&Open an existing Archive"), choose(Existing)));
        Button("btnCreate", QStringLiteral("&Create a new archive"), choose(New));
        ExitButton("btnExit", QStringLiteral("Exit"));
    }
};

// Copies the chosen jobs to the open archive, or back from it.
class frmJCArchive : public Window {
public:
    explicit frmJCArchive(JobsGo direction)
        : Window(direction == JobsGo::ToArchive ? QStringLiteral("Copy Jobs To Archive File")
                                                : QStringLiteral("Copy Jobs To Master File")),
          way(direction) {
        clsJCJob job(way == JobsGo::ToArchive ? CompanyDatabase() : JobArchiveDatabase());
        jobs.Show(job.List());
        SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Copy(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }
    ~frmJCArchive() override { JobArchiveDatabase().Close(); }

private:
    void Copy() {
        const QStringList chosen = jobs.Chosen();
        if (chosen.isEmpty()) {
            Message(
                QStringLiteral("You must add one or more jobs to the 'Selected Jobs' list before jobs can be "
                               "%1.")
                    .arg(way == JobsGo::ToArchive ? QStringLiteral("archived")
                                                  : QStringLiteral("restored from the archives")));
            return;
        }
        CopyArchivedJobs(way, chosen, windowTitle());
        Done();
    }

    const JobsGo way;
    TwoLists jobs{Body(), QStringLiteral("All Jobs"), QStringLiteral("Selected Jobs")};
};

QString ChooseArchive(JobsGo way) {
    const QString filter = QStringLiteral("Database (*.mdb);;All files (*.*)");
    const QString folder = ResolveDataPath(ControlInfo().ArchiveDataPath());
    const QString open = QStringLiteral("Open Job Cost Archive File");
    if (way == JobsGo::FromArchive) return ChooseFile(open, filter, folder);
    frmJCArchiveIntro introduction;
    introduction.Run();
    if (introduction.Choice == frmJCArchiveIntro::None) return {};
    if (introduction.Choice == frmJCArchiveIntro::Existing) return ChooseFile(open, filter, folder);
    const QString caption = QStringLiteral("Create Job Cost Archive File");
    const QString file = ChooseFileToWrite(caption, filter, folder);
    if (file.isEmpty() || !QFileInfo::exists(FindFile(file)) ||
        AppMsgBox(
            QStringLiteral("%1 already exists.\nAdd the jobs to it?").arg(QDir::toNativeSeparators(file)),
            YesNo | QuestionIcon, caption) == AnswerYes)
        return file;
    return {};
}

void OpenArchive(JobsGo way) {
    for (Window* window : OpenWindows())
        if (dynamic_cast<frmJCArchive*>(window)) { // it has an archive open
            BringForward(window);
            return;
        }
    const QString file = ChooseArchive(way);
    if (!file.isEmpty() && OpenJobArchive(file)) OpenWindow<frmJCArchive>(way);
}

const Command archive("mnuJCArchive", [] { OpenArchive(JobsGo::ToArchive); });
const Command restore("mnuJCFromArchive", [] { OpenArchive(JobsGo::FromArchive); });

} // namespace
