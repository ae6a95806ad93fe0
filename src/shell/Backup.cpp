#include "shell/Backup.h"

#include "gl/GLArchive.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shell/Settings.h"
#include <QDir>
#include <QFileInfo>
#include <QSaveFile>
#include <QSettings>
#include <QTemporaryDir>
#include <filesystem>
#include <quazip/quazip.h>
#include <quazip/quazipfile.h>
#ifdef Q_OS_UNIX
#include <unistd.h>
#endif

namespace {

struct Failure {
    QString Reason;
};

template <class Work> QString ReasonOfFailure(const Work& work) {
    try {
        work();
    } catch (const Failure& failure) {
        return failure.Reason;
    } catch (const DatabaseError& problem) {
        return problem.Text();
    } catch (const std::filesystem::filesystem_error& problem) {
        return QString::fromLocal8Bit(problem.what());
    }
    return {};
}

QString Shown(const QString& path) {
    return QDir::toNativeSeparators(path);
}

std::filesystem::path FilePath(const QString& path) {
    return std::filesystem::path(path.toStdU16String());
}

// In one step, also over an existing file.
void Rename(const QString& from, const QString& to) {
    std::filesystem::rename(FilePath(from), FilePath(to));
}

void WriteThrough(QFile& file) {
    bool written = file.flush();
#ifdef Q_OS_UNIX
    written = written && fsync(file.handle()) == 0;
#endif
    if (!written) throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(file.fileName()))};
}

class Percentage {
public:
    explicit Percentage(const QString& task) : progress(task, 100) {}
    void Show(double fraction) {
        while (shown < int(fraction * 100) && shown < 100) {
            ++shown;
            progress.Advance();
        }
    }

private:
    Progress progress;
    int shown = 0;
};

QString CompanyFileName() {
    return QFileInfo(CompanyDatabasePath()).fileName();
}

QString BackupKey() {
    return QStringLiteral("Backup/Company%1").arg(Session().Company);
}

// The month whose archive a file name stands for; invalid for other files and companies.
QDate MonthOfArchive(const QString& name) {
    const QDate january = ParseDateEntry(QStringLiteral("1/1/") + name.mid(3, 2));
    for (int month = 0; january.isValid() && month < 12; ++month)
        if (name.compare(GLArchiveFileName(january.addMonths(month), false), Qt::CaseInsensitive) == 0)
            return january.addMonths(month);
    return {};
}

void CopyDatabase(const QString& from, const QString& to, Percentage& progress, double start, double end) {
    Database copy(to, Database::Create);
    copy.ReplaceContent(from, [&](int percent) { progress.Show(start + (end - start) * percent / 100); });
    if (copy.HasTable(QStringLiteral("Locks"))) copy.Execute(QStringLiteral("DELETE FROM Locks"));
    if (!copy.IsSound())
        throw Failure{
            QStringLiteral("%1 is damaged.  Repair the company before you make a backup.").arg(Shown(from))};
}

void AddToArchive(QuaZip& archive, const QString& folder, const QString& name) {
    QFile source(folder + u'/' + name);
    QuaZipFile entry(&archive);
    if (!source.open(QFile::ReadOnly) ||
        !entry.open(QFile::WriteOnly, QuaZipNewInfo(name, source.fileName())))
        throw Failure{QStringLiteral("%1 cannot be added to the backup.").arg(name)};
    QByteArray block;
    while (!(block = source.read(1 << 20)).isEmpty())
        if (entry.write(block) != block.size())
            throw Failure{QStringLiteral("The backup cannot be written.  The disk may be full.")};
    entry.close();
    if (entry.getZipError() != ZIP_OK || source.error() != QFile::NoError)
        throw Failure{QStringLiteral("The backup cannot be written.  The disk may be full.")};
}

// Reads every file of the archive to its end, which proves its check sum, and hands it on.
void ReadArchive(const QString& file,
                 const std::function<void(const QString&, const std::function<QByteArray()>&)>& take) {
    const Failure damaged{
        QStringLiteral("The backup %1 is damaged or not complete.  Nothing has been changed.")
            .arg(Shown(file))};
    QuaZip archive(file);
    if (!archive.open(QuaZip::mdUnzip)) throw damaged;
    int entries = 0;
    for (bool more = archive.goToFirstFile(); more; more = archive.goToNextFile()) {
        QuaZipFile entry(&archive);
        if (!entry.open(QFile::ReadOnly)) throw damaged;
        take(archive.getCurrentFileName(), [&] {
            const QByteArray block = entry.read(1 << 20);
            if (entry.getZipError() != UNZ_OK) throw damaged;
            return block;
        });
        const bool atEnd = entry.atEnd();
        entry.close();
        if (!atEnd || entry.getZipError() != UNZ_OK) throw damaged;
        ++entries;
    }
    if (archive.getZipError() != UNZ_OK || entries == 0 || entries != archive.getEntriesCount())
        throw damaged;
}

// A restore goes through two folders beside the company: unpacked and tested in the first, whose renaming to
// the second is the moment from which the backup holds.
QString RestoreFolder(const char* stage) {
    return QStringLiteral("%1/TW%2.%3")
        .arg(Session().DataPath)
        .arg(Session().Company, 3, 10, QLatin1Char('0'))
        .arg(QLatin1String(stage));
}
QString UnpackedFolder() {
    return RestoreFolder("unpacked");
}
QString AcceptedFolder() {
    return RestoreFolder("restore");
}

void Unpack(const QString& file, const QString& folder) {
    const QString company = CompanyFileName();
    ReadArchive(file, [&](const QString& name, const std::function<QByteArray()>& next) {
        const bool isCompany = name.compare(company, Qt::CaseInsensitive) == 0;
        if (!isCompany && !MonthOfArchive(name).isValid())
            throw Failure{QStringLiteral("%1 is not a backup of company %2 (it holds \"%3\").  Nothing has "
                                         "been changed.")
                              .arg(Shown(file))
                              .arg(Session().Company)
                              .arg(name)};
        QFile unpacked(folder + u'/' + (isCompany ? company : name));
        if (!unpacked.open(QFile::WriteOnly | QFile::NewOnly))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(unpacked.fileName()))};
        for (QByteArray block = next(); !block.isEmpty(); block = next())
            if (unpacked.write(block) != block.size())
                throw Failure{QStringLiteral("%1 cannot be written.  The disk may be full.")
                                  .arg(Shown(unpacked.fileName()))};
        WriteThrough(unpacked);
    });
    if (!QFileInfo::exists(folder + u'/' + company))
        throw Failure{QStringLiteral("The backup %1 holds no company database.  Nothing has been changed.")
                          .arg(Shown(file))};
}

void Test(const QString& folder) {
    for (const QString& name : QDir(folder).entryList(QDir::Files)) {
        Database unpacked(folder + u'/' + name);
        if (!unpacked.IsSound())
            throw Failure{
                QStringLiteral("\"%1\" in the backup is damaged.  Nothing has been changed.").arg(name)};
    }
    Database company(folder + u'/' + CompanyFileName());
    clsControlInfo information(company);
    // The archives go where the restored settings look for them.
    const QString archives = information.Read() ? information.ArchiveDataPath() : QString();
    if (!archives.isEmpty() && !QFileInfo(ResolveDataPath(archives)).isDir()) {
        information.ArchiveDataPath = QString();
        information.Save();
    }
}

void Replace(const QString& source, const QString& target) {
    const QString existing = FindFile(target);
    if (QFileInfo::exists(existing)) {
        try { // into the file itself, so that whoever opens it at this moment works on in the restored books
            Database(existing).ReplaceContent(source);
            return;
        } catch (const DatabaseError& problem) {
            if (problem.IsBusy()) throw;
        }
    }
    const QString copy = target + QStringLiteral(".new");
    QFile::remove(copy);
    if (!QFile::copy(source, copy)) throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(copy))};
    QFile written(copy);
    if (written.open(QFile::ReadWrite)) WriteThrough(written);
    written.close();
    QFile::remove(existing + QStringLiteral("-journal")); // it would be played back into the restored file
    Rename(copy, existing);
}

// Months that were opened after the backup will be processed again.
void RemoveLaterArchives(const QString& folder, const QStringList& restored, const QDate& openMonth) {
    for (const QString& name : MonthArchives(folder))
        if (!restored.contains(name, Qt::CaseInsensitive) && MonthOfArchive(name) >= openMonth)
            QFile::remove(folder + u'/' + name);
}

QString ActivityFile() {
    return UserDataFolder() + QStringLiteral("/TWActive.txt");
}

void WriteActivity(const QString& line) {
    QDir().mkpath(UserDataFolder());
    QSaveFile file(ActivityFile());
    if (file.open(QFile::WriteOnly) && file.write(line.toUtf8() + '\n') > 0) file.commit();
}

const QString ActiveText = QStringLiteral("TW active ");

QDateTime LastActivity() { // invalid after a proper end
    QFile file(ActivityFile());
    if (!file.open(QFile::ReadOnly)) return {};
    const QString line = QString::fromUtf8(file.readLine()).trimmed();
    return line.startsWith(ActiveText) ? QDateTime::fromString(line.mid(ActiveText.size()), Qt::ISODate)
                                       : QDateTime();
}

} // namespace

QString BackupFolder() {
    const QString folder = CompanyDatabase().IsOpen() ? ControlInfo().BackupPath().trimmed() : QString();
    return folder.isEmpty() ? DefaultBackupFolder() : ResolveDataPath(folder);
}

QString BackupFileName(const QString& folder) {
    return QStringLiteral("%1/TWDATA%2.Zip").arg(folder).arg(Session().Company);
}

QString LatestBackup() {
    for (const QString& file :
         {ProgramSettings().value(BackupKey()).toString(), BackupFileName(BackupFolder())})
        if (!file.isEmpty() && QFileInfo::exists(FindFile(file))) return FindFile(file);
    return {};
}

QString MakeBackup(const QString& folder) {
    return ReasonOfFailure([&] {
        const QString archives = ResolveDataPath(ControlInfo().ArchiveDataPath());
        if (!QFileInfo(archives).isDir())
            throw Failure{QStringLiteral("The archive folder %1 cannot be reached.").arg(Shown(archives))};
        if (!QDir().mkpath(folder))
            throw Failure{QStringLiteral("The folder %1 cannot be made.").arg(Shown(folder))};
        const QTemporaryDir copies;
        if (!copies.isValid()) throw Failure{copies.errorString()};

        Percentage progress(QStringLiteral("Making a backup of %1").arg(Session().CompanyName));
        const QStringList months = MonthArchives(archives);
        const double step = 0.7 / double(months.size() + 1);
        double done = 0;
        CopyDatabase(CompanyDatabasePath(), copies.filePath(CompanyFileName()), progress, done, done + step);
        for (const QString& month : months) {
            done += step;
            CopyDatabase(archives + u'/' + month, copies.filePath(month), progress, done, done + step);
        }

        const QString file = FindFile(BackupFileName(folder)), fresh = file + QStringLiteral(".new");
        QFile::remove(fresh);
        QuaZip archive(fresh);
        archive.setZip64Enabled(true);
        if (!archive.open(QuaZip::mdCreate) || !QFile::setPermissions(fresh, DataFilePermissions))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(fresh))};
        for (const QString& name : QDir(copies.path()).entryList(QDir::Files))
            AddToArchive(archive, copies.path(), name);
        archive.close();
        if (archive.getZipError() != ZIP_OK)
            throw Failure{QStringLiteral("%1 cannot be written.  The disk may be full.").arg(Shown(fresh))};
        progress.Show(0.9);

        QFile written(fresh);
        if (written.open(QFile::ReadWrite)) WriteThrough(written);
        written.close();
        ReadArchive(fresh, [](const QString&, const std::function<QByteArray()>& next) {
            while (!next().isEmpty()) {
            }
        });
        Rename(fresh, file);
        ProgramSettings().setValue(BackupKey(), file);
        progress.Show(1);
    });
}

QString RestoreBackup(const QString& file) {
    return ReasonOfFailure([&] {
        Progress progress(QStringLiteral("Restoring %1").arg(Shown(file)), 3);
        QDir(UnpackedFolder()).removeRecursively();
        if (!QDir().mkpath(UnpackedFolder()))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(UnpackedFolder()))};
        try {
            Unpack(FindFile(file), UnpackedFolder());
            progress.Advance();
            Test(UnpackedFolder());
            progress.Advance();
        } catch (...) {
            QDir(UnpackedFolder()).removeRecursively();
            throw;
        }
        CompanyDatabase().Close();
        QDir(AcceptedFolder()).removeRecursively();
        Rename(UnpackedFolder(), AcceptedFolder());
        FinishRestore();
        progress.Advance();
    });
}

void FinishRestore() {
    const QDir accepted(AcceptedFolder());
    if (!accepted.exists()) return;
    QStringList names = accepted.entryList(QDir::Files);
    QString archives;
    QDate openMonth;
    {
        Database company(accepted.filePath(CompanyFileName()), Database::ReadOnly);
        clsControlInfo information(company);
        if (information.Read()) openMonth = information.EarliestGLPostingDate();
        archives = ResolveDataPath(information.ArchiveDataPath());
    }
    names.removeAll(CompanyFileName());
    for (const QString& month : std::as_const(names))
        Replace(accepted.filePath(month), archives + u'/' + month);
    if (openMonth.isValid()) RemoveLaterArchives(archives, names, openMonth);
    Replace(accepted.filePath(CompanyFileName()), CompanyDatabasePath());
    QDir(AcceptedFolder()).removeRecursively();
}

QStringList MonthArchives(const QString& folder) {
    QStringList archives = QDir(folder).entryList(QDir::Files);
    archives.removeIf([](const QString& name) { return !MonthOfArchive(name).isValid(); });
    return archives;
}

void NoteActivity() {
    WriteActivity(ActiveText + QDateTime::currentDateTime().toString(Qt::ISODate));
}

void NoteLogOut() {
    WriteActivity(QStringLiteral("TW logged out"));
}

bool EndedAbnormally() {
    return LastActivity().isValid();
}

void KeepBackupAfterCrash() {
    const QDateTime last = LastActivity();
    const QString backup = LatestBackup();
    if (!last.isValid() || last.secsTo(QDateTime::currentDateTime()) >= 0.007 * 24 * 60 * 60 ||
        backup.isEmpty())
        return;
    const QFileInfo file(backup);
    QFile::copy(backup, QStringLiteral("%1/%2%3.zip")
                            .arg(file.absolutePath(), file.completeBaseName(),
                                 last.toString(QStringLiteral("-yy-MM-dd-hh-mm-ss"))));
}
