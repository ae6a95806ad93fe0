#include "shell/Backup.h"

#include "gl/GLArchive.h"
#include "gl/MergeArchives.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/Settings.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shared/data/SharedFolder.h"
#include "shell/BackupFile.h"
#include <QDir>
#include <QTemporaryDir>
#include <quazip/quazip.h>
#include <sqlite3.h>

namespace {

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

QString BackupKey() {
    return QStringLiteral("Backup/Company%1").arg(Session().Company);
}

// One line for each place where a backup lies, as all users have left them, and one for each restore.
QString NotesFile() {
    return QStringLiteral("%1/TW%2.backups")
        .arg(Session().DataPath)
        .arg(Session().Company, 3, 10, QLatin1Char('0'));
}

QList<QStringList> ReadNotes(int parts) {
    QList<QStringList> notes;
    for (const QString& line : ReadLines(NotesFile()))
        if (const QStringList note = line.split(u'\t'); note.size() == parts) notes << note;
    return notes;
}
constexpr int OfBackup = 4, OfRestore = 3; // parts of a line

void WriteNotes(const QList<QStringList>& notes) {
    QStringList lines;
    for (const QStringList& note : notes) lines << note.join(u'\t');
    WriteLines(NotesFile(), lines); // when it fails, the backup itself is good
}

QList<KnownBackup> NotedBackups() {
    QList<KnownBackup> backups;
    for (const QStringList& note : ReadNotes(OfBackup))
        backups.append(
            {note[3], QDateTime::fromString(note[0], Qt::ISODate).toLocalTime(), note[1], note[2], false});
    return backups;
}

QString NotedTime(const QString& backup) {
    return TimeMade(backup).toUTC().toString(Qt::ISODate);
}

// Other sticks that are used by turns have backups under the same name.
void NoteBackup(const QString& path, const QString& timeOfReplaced) {
    QList<QStringList> notes = ReadNotes(OfBackup);
    notes.removeIf([&](const QStringList& note) { return note[0] == timeOfReplaced; });
    notes << QStringList{NotedTime(path), Session().User, QSysInfo::machineHostName(), path};
    WriteNotes(notes + ReadNotes(OfRestore));
}

// Older backups have only the time of their file, of which some disks keep every other second.
bool IsMadeAt(const QDateTime& file, const QDateTime& noted) {
    return std::abs(file.secsTo(noted)) <= 2;
}

void RequireSound(const QString& original, const std::function<bool()>& isSound) {
    try {
        if (isSound()) return;
    } catch (const DatabaseError& problem) {
        if (!problem.IsDamage()) throw;
    }
    throw Failure{QStringLiteral("%1 is damaged.  Use \"Repair and Compact Data\", and make the backup then.")
                      .arg(Shown(original))};
}

// The months of which a backup has postings that a later one lacks: their archives were lost and begun anew.
QStringList MonthsBegunAnew(const QString& former, const QString& fresh) {
    QuaZip before(former), now(fresh);
    if (!before.open(QuaZip::mdUnzip) || !now.open(QuaZip::mdUnzip)) return {};
    QHash<QString, quint32> sums;
    for (const QuaZipFileInfo64& entry : now.getFileInfoList64()) sums[entry.name.toLower()] = entry.crc;
    QStringList begun;
    const QTemporaryDir folder;
    for (const QuaZipFileInfo64& entry : before.getFileInfoList64()) {
        const auto sum = sums.constFind(entry.name.toLower());
        if (sum == sums.constEnd() || *sum == entry.crc || !MonthOfArchive(entry.name).isValid()) continue;
        const QString older = folder.filePath("before"), present = folder.filePath("now");
        try {
            Extract(former, entry.name, older);
            Extract(fresh, entry.name, present);
            if (!HasPostingsOf(older, present)) begun << entry.name;
        } catch (const DatabaseError& problem) { // nothing can be taken from it
            if (problem.Code() == SQLITE_FULL) throw;
            qWarning("%s", qPrintable(problem.Text()));
        }
    }
    return begun;
}

// Whether the company has made the backup that lies there. Where it has made one before, another firm's may have taken
// its place: both would go on replacing each other's, so that ends the backup.
bool IsOwnBackup(const QString& file) {
    const QList<KnownBackup> known = NotedBackups();
    const auto isAny = [&known](const auto& isIt) { return std::any_of(known.begin(), known.end(), isIt); };
    const QDateTime made = TimeMade(file);
    // Another computer may name the folder differently.
    if (isAny([&](const KnownBackup& backup) { return IsMadeAt(made, backup.Made); })) return true;
    if (!isAny([&](const KnownBackup& backup) {
            return backup.File == file && backup.Computer == QSysInfo::machineHostName();
        }))
        return false;
    const std::optional<QString> company = CompanyIn(file);
    if (!company || IsThisCompany(company)) return company.has_value();
    throw Failure{
        QStringLiteral("No backup was made: \"%1\" backs up into this folder too.\n\nPlease choose another "
                       "folder for the backups of %2.")
            .arg(*company, Session().CompanyName)};
}

// The files beside the company's that restores and repairs have left, each with the time in its name.
QStringList LeftBy(const QStringList& reasons) {
    const QFileInfo company(CompanyDatabasePath());
    QStringList names;
    for (const QString& reason : reasons)
        names << QStringLiteral("%1-%2-*.%3").arg(company.completeBaseName(), reason, company.suffix());
    return company.dir().entryList(names, QDir::Files);
}
const QStringList Restored{QStringLiteral("replaced"), QStringLiteral("missing")},
    Repaired{QStringLiteral("damaged")};

// A backup lists the files that stood there when it was made, in the comment on the company's file. What is not in its
// list happened later, whatever the clocks of the computers say. Above them stands its own time: that of the file
// changes when it is copied, and on sticks when summer time begins or ends. Older backups have no comment.
const QString ListTitle = QStringLiteral("Restored and repaired before:");

QString ListOfLeft() {
    return (QStringList{ListTitle, QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs)} +
            LeftBy(Restored + Repaired))
        .join(u'\n');
}

bool IsMadeBefore(const QString& backup, const QStringList& left) {
    const QStringList list = CommentOn(backup);
    return std::any_of(left.begin(), left.end(), [&](const QString& name) {
        return list[0] == ListTitle ? !list.contains(name) : TimeMade(backup) < TimeOfKept(name);
    });
}

// The first month of which a backup has postings that a restore has undone; none when it has not. Such a backup was
// made before that restore, but after the one that was restored, whose closed months stay the same.
std::optional<QDate> UndoneSince(const QString& backup) {
    const QList<QStringList> notes = ReadNotes(OfRestore);
    QDateTime end; // restores after it were undone by a later one
    for (auto note = notes.rbegin(); note != notes.rend(); ++note) {
        const QStringList left = LeftBy(Restored).filter((*note)[2]);
        if (left.isEmpty() || (end.isValid() && TimeOfKept(left[0]) > end)) continue;
        if (!IsMadeBefore(backup, left)) return {};
        end = QDateTime::fromString((*note)[0], Qt::ISODateWithMs);
        if (TimeMade(backup) > end) return QDate::fromString((*note)[1], Qt::ISODate);
    }
    return {};
}

// Whether the backup's month archive has postings that a restore has undone: they are entered again, and would come
// twice.
bool HoldsUndone(const QString& backup, const QString& archive) {
    const std::optional<QDate> month = UndoneSince(backup);
    return month && MonthOfArchive(archive) >= *month;
}

// A new backup replaces the one that lies in its place, or keeps it under another name:
// 1. The company's own is one that it has noted, or has its name in a place where the company has made one before.
//    Another firm's in such a place ends the new backup (IsOwnBackup).
// 2. What else lies there is kept.
// 3. An own one from before the books were restored is kept: restoring it undoes that. What was undone is entered
//    again, and would come twice from its archives, so these aren't offered.
// 4. One from before the books were repaired is kept: the repair may have lost records.
// 5. One with month archives that are missing now, or with postings that theirs lack now, is kept.
// 6. All others are replaced.
// Gives what the user should know of one that is kept.
QString KeepFormerBackup(const QString& file, const QString& fresh, const QString& archives) {
    if (!QFileInfo::exists(file)) return {};
    const bool isOwn = IsOwnBackup(file), isOfThisCompany = isOwn || IsThisCompany(CompanyIn(file)),
               isRestored = isOfThisCompany && IsMadeBefore(file, LeftBy(Restored)),
               isRepaired = isOfThisCompany && !isRestored && IsMadeBefore(file, LeftBy(Repaired));
    const QStringList missing = isOfThisCompany && !isRestored ? MonthsMissingFrom(archives, NamesIn(file))
                                                               : QStringList(),
                      begunAnew = isOwn && !isRestored ? MonthsBegunAnew(file, fresh) : QStringList();
    if (isOwn && !isRestored && !isRepaired && missing.isEmpty() && begunAnew.isEmpty()) return {};
    const QString kept = KeptName(file, "kept", QFileInfo(file).lastModified());
    if (!QFileInfo::exists(kept))
        if (const QString reason = ReasonOfFailure([&] { KeepAs(file, kept); }); !reason.isEmpty())
            throw Failure{QStringLiteral("The backup that is there already can't be kept.  Please choose "
                                         "another folder.\n\n%1")
                              .arg(reason)};
    QStringList told;
    if (isRestored || isRepaired)
        told << QStringLiteral("The backup of %1, from before the books were %2, is kept as\n%3.")
                    .arg(TimeMade(file).toString(QStringLiteral("MM/dd/yyyy hh:mm")),
                         isRestored ? QStringLiteral("restored") : QStringLiteral("repaired"), Shown(kept));
    if (isRepaired || (isRestored && UndoneSince(file)))
        told << QStringLiteral("%1, restore this backup.  What was entered after it will be lost.")
                    .arg(isRepaired ? QStringLiteral("If records are missing since the repair")
                                    : QStringLiteral("If that restore was a mistake"));
    if (!begunAnew.isEmpty())
        told << FirstLines(
            QStringLiteral("The former backup is kept as\n%1.\n\nIt has postings that are missing from these "
                           "General Ledger archives.  If you need them, unpack the archives from it into a "
                           "folder, and use \"Merge General Ledger Archives\":")
                .arg(Shown(kept)),
            begunAnew);
    if (!missing.isEmpty())
        told << FirstLines(
            QStringLiteral("The former backup is kept as\n%1.\n\nIt has General Ledger archives that "
                           "are missing from\n%2.\n\nIf you need them, use \"Repair and Compact "
                           "Data\":")
                .arg(Shown(kept), Shown(archives)),
            missing);
    if (told.isEmpty())
        told << QStringLiteral("Another backup was there already.  It is kept as\n%1.").arg(Shown(kept));
    return told.join(QStringLiteral("\n\n"));
}

} // namespace

QString BackupFolder() {
    const QString folder = CompanyDatabase().IsOpen() ? ControlInfo().BackupPath().trimmed() : QString();
    return folder.isEmpty() ? DefaultBackupFolder() : ResolveDataPath(folder);
}

QString BackupFileName(const QString& folder) {
    return QStringLiteral("%1/TWDATA%2.Zip").arg(folder).arg(Session().Company);
}

QString KnownBackup::Text() const {
    return Made.toString(QStringLiteral("MM/dd/yyyy hh:mm")) +
           (User.isEmpty() ? QString() : QStringLiteral(" by %1 on %2").arg(User, Computer)) +
           QStringLiteral(": ") + Shown(File);
}

QDateTime TimeMade(const QString& backup) {
    const QDateTime noted = QDateTime::fromString(CommentOn(backup).value(1), Qt::ISODateWithMs);
    return noted.isValid() ? noted.toLocalTime() : QFileInfo(backup).lastModified();
}

void NoteRestore(const QDateTime& made, const QDate& openMonth, const QString& replacedAt) {
    WriteNotes(ReadNotes(OfBackup) + ReadNotes(OfRestore) +
               QList<QStringList>{
                   {made.toUTC().toString(Qt::ISODateWithMs), openMonth.toString(Qt::ISODate), replacedAt}});
}

QList<KnownBackup> KnownBackups() {
    QList<KnownBackup> backups = NotedBackups();
    QHash<QString, QDateTime> made; // other sticks and computers may have another one under the same name
    for (KnownBackup& backup : backups) {
        if (!made.contains(backup.File)) FinishMove(backup.File);
        if (const QFileInfo file(backup.File);
            !made.contains(backup.File) && file.isFile() && file.isReadable())
            made[backup.File] = TimeMade(backup.File);
        backup.IsReached = made.contains(backup.File) && IsMadeAt(made[backup.File], backup.Made);
    }
    for (const QString& own :
         {ProgramSettings().value(BackupKey()).toString(), BackupFileName(BackupFolder())}) {
        const QFileInfo file(own.isEmpty() ? own : FindFile(own));
        const bool isNew = std::none_of(backups.begin(), backups.end(), [&file](const KnownBackup& backup) {
            return backup.IsReached && backup.File == file.filePath();
        });
        if (file.isFile() && isNew)
            backups.append({file.filePath(), TimeMade(file.filePath()), {}, {}, true});
    }
    std::stable_sort(backups.begin(), backups.end(),
                     [](const KnownBackup& one, const KnownBackup& other) { return one.Made > other.Made; });
    return backups;
}

QString LatestBackup() {
    for (const KnownBackup& backup : KnownBackups())
        if (backup.IsReached) return backup.File;
    return {};
}

void ForgetBackups() {
    QFile::remove(NotesFile());
}

QString UnreachedBackup() {
    const QList<KnownBackup> backups = KnownBackups();
    if (backups.isEmpty() || backups.first().IsReached) return {};
    return QStringLiteral("The latest backup cannot be reached from here.  It was made on %1.")
        .arg(backups.first().Text());
}

QString MakeBackup(const QString& folder) {
    const QString file = FindFile(BackupFileName(folder));
    QString kept;
    const QString failure = ReasonOfFailure([&] {
        if (!ControlInfo().Read())
            throw Failure{QStringLiteral("The company has no Control Information.  Please save it before you "
                                         "make a backup.")};
        const QString archives = ResolveDataPath(ControlInfo().ArchiveDataPath());
        if (!QFileInfo(archives).isDir())
            throw Failure{QStringLiteral("The archive folder %1 cannot be reached.").arg(Shown(archives))};
        if (!MakeSharedFolder(folder))
            throw Failure{QStringLiteral("The folder %1 cannot be created.").arg(Shown(folder))};
        FinishMove(file);
        if (QFileInfo::exists(file)) IsOwnBackup(file);
        const PassingFile fresh(file + QStringLiteral(".new"));
        const QTemporaryDir copies;
        if (!copies.isValid()) throw Failure{copies.errorString()};
        const auto copyOf = [&copies](const QString& path) {
            return copies.filePath(QFileInfo(path).fileName());
        };

        Percentage progress(QStringLiteral("Making a backup of %1").arg(Session().CompanyName));
        QStringList files;
        {
            // What others process meanwhile changes the company and a month: it waits, to be in both copies or none.
            const ReadLock together(CompanyDatabase());
            ControlInfo().Read();
            const int connections = ConnectionsToServers();
            files << CompanyDatabasePath();
            for (const QString& month : MonthArchives(archives)) files << archives + u'/' + month;
            for (int i = 0; i < files.size(); ++i)
                RequireSound(files[i], [&] {
                    CopyDatabase(files[i], copyOf(files[i]), [&](int percent) {
                        progress.Show(0.2 * (i + percent / 100.0) / double(files.size()));
                    });
                    return true;
                });
            if (ConnectionsToServers() != connections)
                throw Failure{
                    QStringLiteral("The connection to the server was lost while the books were copied, so "
                                   "others may have saved meanwhile.  Please try again.")};
        }
        for (int i = 0; i < files.size(); ++i) {
            RequireSound(files[i], [&] {
                Database copy(copyOf(files[i]));
                // After a crash it is made anew.
                copy.ExecuteScript(QStringLiteral("PRAGMA journal_mode = OFF; PRAGMA synchronous = OFF"));
                if (copy.HasTable(QStringLiteral("Locks"))) copy.Execute(QStringLiteral("DELETE FROM Locks"));
                return copy.HasTable(QStringLiteral("GL Postings")) && copy.IsSound();
            });
            progress.Show(0.2 + 0.3 * (i + 1) / double(files.size()));
        }

        QStringList copied;
        for (const QString& path : std::as_const(files)) copied << copyOf(path);
        WriteArchive(fresh.Path, copied, ListOfLeft(),
                     [&](int added) { progress.Show(0.5 + 0.4 * added / double(files.size())); });
        kept = KeepFormerBackup(file, fresh.Path, archives);
        const QString timeOfReplaced = NotedTime(file);
        MoveOver(fresh.Path, file, fresh.Path);
        WriteNamesThrough(folder);
        ProgramSettings().setValue(BackupKey(), file);
        NoteBackup(file, timeOfReplaced);
        progress.Show(1);
    });
    if (failure.isEmpty() && !kept.isEmpty()) AppMsgBox(kept, InformationIcon, QStringLiteral("Backup"));
    return failure;
}

MonthsInBackups::MonthsInBackups() {
    QFileInfoList files;
    for (const KnownBackup& backup : KnownBackups())
        if (backup.IsReached)
            for (const QFileInfo& file :
                 QFileInfo(backup.File)
                     .dir()
                     .entryInfoList({QStringLiteral("TWDATA%1.zip").arg(Session().Company),
                                     QStringLiteral("TWDATA%1-*.zip").arg(Session().Company)},
                                    QDir::Files))
                if (!files.contains(file)) files << file;
    for (const QFileInfo& file : std::as_const(files))
        backups.append({file, TimeMade(file.filePath()), NamesIn(file.filePath()), {}});
    std::sort(backups.begin(), backups.end(),
              [](const Backup& one, const Backup& other) { return one.Made > other.Made; });
}

bool MonthsInBackups::MayTakeFrom(Backup& backup) {
    if (backup.MayTake) return *backup.MayTake;
    const QString file = backup.File.filePath();
    const std::optional<QString> company = CompanyIn(file);
    backup.MayTake = company && IsMeant(*company, file, "Take month archives from it anyway?");
    return *backup.MayTake;
}

QStringList MonthsInBackups::Find(const std::function<bool(const QString&)>& isWanted) {
    QStringList found;
    for (Backup& backup : backups)
        for (const QString& name : std::as_const(backup.Names))
            if (!found.contains(name, Qt::CaseInsensitive) && isWanted(name) &&
                !HoldsUndone(backup.File.filePath(), name) && MayTakeFrom(backup))
                found << name;
    return found;
}

QDateTime MonthsInBackups::FetchMonth(const QString& name, const QString& target) {
    for (Backup& backup : backups) {
        if (!backup.Names.contains(name, Qt::CaseInsensitive) || HoldsUndone(backup.File.filePath(), name) ||
            !MayTakeFrom(backup))
            continue;
        try {
            Extract(backup.File.filePath(), name, target);
            Database archive(target);
            CheckArchiveVersion(archive);
            if (archive.IsSound()) return backup.Made; // else an older one may have it
        } catch (const DatabaseError& problem) {
            if (problem.Code() == SQLITE_FULL) throw;
            qWarning("%s", qPrintable(problem.Text()));
        }
    }
    return {};
}

QStringList MonthArchives(const QString& folder) {
    QStringList archives = QDir(folder).entryList(QDir::Files);
    archives.removeIf([](const QString& name) { return !MonthOfArchive(name).isValid(); });
    return archives;
}

QStringList MonthsMissingFrom(const QString& folder, const QStringList& names) {
    const QStringList present = MonthArchives(folder);
    QStringList missing = names;
    missing.removeIf([&present](const QString& name) {
        return !MonthOfArchive(name).isValid() || present.contains(name, Qt::CaseInsensitive);
    });
    std::sort(missing.begin(), missing.end(), [](const QString& one, const QString& other) {
        return MonthOfArchive(one) < MonthOfArchive(other);
    });
    return missing;
}
