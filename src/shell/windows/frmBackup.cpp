#include "shell/windows/frmBackup.h"

#include "shared/Colleagues.h"
#include "shared/Session.h"
#include "shared/Settings.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shell/Backup.h"
#include "shell/BackupFile.h"
#include "shell/Opening.h"
#include "shell/Repair.h"
#include "shell/Restore.h"
#include "shell/windows/Shell.h"
#include "shell/windows/frmTW.h"
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>

namespace {

// The lock that keeps everybody out, for work on the whole data file.
bool KeepOthersOut(HeldLock& lock, const QString& function, const QString& title) {
    if (!MainWindow()->CloseWindows()) return false;
    for (bool hasConsent = true;;) { // the command has asked for it
        QString reason;
        try {
            if (!lock.Take(function)) reason = Colleagues().Reason;
        } catch (const DatabaseError& problem) {
            if (!problem.IsDamage()) throw; // nobody else can log in now
        }
        const QStringList others = OthersAtWork();
        if (reason.isEmpty() && others.isEmpty()) return true;
        lock.Release();
        if (reason.isEmpty() || others.size() > 1) reason = others.join(QStringLiteral(", "));
        if (!HaveStopped(others, QStringLiteral("All other users must exit this company first.\n") + reason,
                         title, hasConsent))
            return false;
    }
}

void Restore() {
    const QString title = QStringLiteral("Restore");
    const int company = Session().Company;
    const QString user = Session().User;
    {
        HeldLock lock;
        frmRestore window;
        if (!KeepOthersOut(lock, QStringLiteral("M10S0F02"), title) || !window.Run()) return;
        Restored(window.FileName());
        if (CompanyDatabase().IsOpen()) return; // refused; nothing was touched
    }
    MainWindow()->Enter(company, user);
}

void Repair() {
    const QString title = QStringLiteral("Repair and Compact Data");
    const int company = Session().Company;
    const QString user = Session().User;
    HeldLock lock;
    if (!KeepOthersOut(lock, QStringLiteral("M10S0F03"), title) ||
        AppMsgBox(
            QStringLiteral("The data file will be tested, repaired if needed, and compacted.\n\nContinue?"),
            YesNo | QuestionIcon, title) != AnswerYes)
        return;
    const RepairResult result = RepairCompany();
    AppMsgBox(result.Report, result.Done ? InformationIcon : StopIcon, title);
    lock.Release();
    MainWindow()->Enter(company, user);
}

// Where a backup goes without a question: the user's own folder is made when it is missing.
bool IsReady(const QString& folder) {
    return QFileInfo(folder).isDir() || folder == DefaultBackupFolder();
}

// The company's, or while that is missing, as a stick that was unplugged, the one with the latest backup.
QString ReadyFolder() {
    if (IsReady(BackupFolder())) return BackupFolder();
    const QString latest = LatestBackup();
    return latest.isEmpty() ? DefaultBackupFolder() : QFileInfo(latest).path();
}

const Command backup("mnuBackup", [] { InsistOnBackup({}); });
const Command restore("mnuRestore", Restore);
const Command repair("mnuRepair", Repair);

} // namespace

bool Restored(const QString& backup) {
    const QString title = QStringLiteral("Restore");
    QString replaced;
    const QString failure = RestoreBackup(backup, &replaced);
    if (!failure.isEmpty()) return AppMsgBox(failure, StopIcon, title), false;
    QString told = QStringLiteral("The company is as it was when the backup was made.");
    if (!replaced.isEmpty())
        told += QStringLiteral(
                    "\n\nThe data file that it replaces is kept as\n%1.\n\nIf this restore was a mistake, "
                    "enter and process nothing, and see \"A restore by mistake\" in the help.\n\nKeep the "
                    "files with \"replaced\" in their names until each place for backups has a new backup.")
                    .arg(QDir::toNativeSeparators(replaced));
    AppMsgBox(told, InformationIcon, title);
    return true;
}

bool InsistOnBackup(const QString& process, bool hasConsent) {
    HeldLock lock;
    return TakeOrAsk(lock, "M10S0F01",
                     QStringLiteral("Everybody, including you, must close all windows before a backup.\n%1"),
                     ProgramTitle, hasConsent) &&
           frmBackup(process).Run();
}

bool OfferBackup(const QString& process, bool hasConsent) {
    if (Session().SkipBackup || InsistOnBackup(process, hasConsent)) return true;
    ShowStatus(QStringLiteral("\"%1\" was not run.").arg(process));
    return false;
}

frmBackup::frmBackup(const QString& process) : Window(QStringLiteral("Backup")) {
    if (!process.isEmpty())
        Body().Note(QStringLiteral("\"%1\" begins when the backup is made.").arg(process), "txtProcess");
    Folder.SetText(QDir::toNativeSeparators(BackupFolder()));
    QList<KnownBackup> backups = KnownBackups();
    backups.removeIf([](const KnownBackup& backup) { // a deleted company of this number may have left one
        if (!backup.Computer.isEmpty()) return false;
        const std::optional<QString> company = CompanyIn(backup.File);
        return company && !IsThisCompany(company);
    });
    QString last = UnreachedBackup();
    if (last.isEmpty())
        last = backups.isEmpty()
                   ? QStringLiteral("There is no backup of this company yet.")
                   : QStringLiteral("The last backup was made on %1.").arg(backups.first().Text());
    Body().Note(last, "txtLast");
    SetDefault(Button("btnBackup", QStringLiteral("&Make Backup"), [this] {
        if (Make()) Done();
    }));
    ExitButton("btnCancel", QStringLiteral("Cancel Backup"));
}

bool frmBackup::Make() {
    const QString typed = Folder.Text().trimmed(), folder = ResolveDataPath(typed);
    if (!IsReady(folder) &&
        !AskCarefully(QStringLiteral("There is no folder\n%1.\n\nMake it for the backups?")
                          .arg(QDir::toNativeSeparators(folder)))) {
        substitute = ReadyFolder();
        Folder.SetText(QDir::toNativeSeparators(substitute));
        return Folder.Focus(), false;
    }
    const QString failure = MakeBackup(folder);
    if (!failure.isEmpty()) return Refuse(failure, StopIcon);
    if (folder != BackupFolder() && folder != substitute)
        ControlInfo().Update([&](clsControlInfo& information) {
            information.BackupPath =
                folder == DefaultBackupFolder() ? QString() : typed; // each user has his own
        });
    ShowStatus(QStringLiteral("Backup made: %1").arg(QDir::toNativeSeparators(BackupFileName(folder))));
    return true;
}

frmRestore::frmRestore() : Window(QStringLiteral("Restore")) {
    File.SetText(QDir::toNativeSeparators(LatestBackup()));
    File.Pick([this] {
        return QDir::toNativeSeparators(QFileDialog::getOpenFileName(
            this, QStringLiteral("Backup to Restore"), File.IsBlank() ? BackupFolder() : File.Text(),
            QStringLiteral("Backups (*.zip *.Zip)")));
    });
    Body().Note(QStringLiteral("The company's books go back to the state of the backup.  What was entered "
                               "since then will be lost."));
    if (const QString later = UnreachedBackup(); !later.isEmpty()) Body().Note(later);
    OKAndCancel([this] {
        const QString file = FindFile(File.Text());
        if (!QFileInfo(file).isFile()) {
            return Refuse(QStringLiteral("Please choose a backup."), File);
        }
        return AskCarefully(
            QStringLiteral("Replace the books of %1 with the backup of %2?")
                .arg(Session().CompanyName, TimeMade(file).toString(QStringLiteral("MM/dd/yyyy hh:mm"))));
    });
}
