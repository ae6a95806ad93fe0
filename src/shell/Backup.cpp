#include "shell/Backup.h"

#include "gl/GLArchive.h"
#include "gl/MergeArchives.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/Settings.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shell/Opening.h"
#include <QDir>
#include <QRegularExpression>
#include <QSaveFile>
#include <QSettings>
#include <QTemporaryDir>
#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

namespace {

struct Failure : DatabaseError {
    explicit Failure(const QString& reason) : DatabaseError(0, reason) {}
};

template <class Work> QString ReasonOfFailure(const Work& work) {
    try {
        work();
    } catch (const DatabaseError& problem) {
        return problem.Text();
    }
    return {};
}

QString Shown(const QString& path) {
    return QDir::toNativeSeparators(path);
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

// One line for each place where a backup lies, as all users have left them, and one for each restore.
QString NotesFile() {
    return QStringLiteral("%1/TW%2.backups")
        .arg(Session().DataPath)
        .arg(Session().Company, 3, 10, QLatin1Char('0'));
}

QStringList ReadLines(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? QString::fromUtf8(file.readAll()).split(u'\n') : QStringList();
}

bool WriteLines(const QString& path, const QStringList& lines) {
    QSaveFile file(path);
    if (!file.open(QFile::WriteOnly)) return false;
    file.write(lines.join(u'\n').toUtf8());
    file.setPermissions(DataFilePermissions);
    return file.flush() && file.commit(); // which alone misses a full disk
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

void AddToArchive(QuaZip& archive, const QString& path, const QString& comment) {
    QFile source(path);
    const QString name = QFileInfo(path).fileName();
    QuaZipNewInfo information(name, path);
    information.comment = comment;
    QuaZipFile entry(&archive);
    if (!source.open(QFile::ReadOnly) ||
        !entry.open(QFile::WriteOnly, information, nullptr, 0, Z_DEFLATED, Z_BEST_SPEED))
        throw Failure{QStringLiteral("%1 cannot be added to the backup.").arg(name)};
    QByteArray block;
    while (!(block = source.read(1 << 20)).isEmpty())
        if (entry.write(block) != block.size())
            throw Failure{QStringLiteral("The backup cannot be written.  The disk may be full.")};
    entry.close();
    if (entry.getZipError() != ZIP_OK || source.error() != QFile::NoError)
        throw Failure{QStringLiteral("The backup cannot be written.  The disk may be full.")};
}

Failure DamagedBackup(const QString& file) {
    return Failure{QStringLiteral("The backup %1 is damaged or not complete.").arg(Shown(file))};
}

using NextBlock = std::function<QByteArray()>;

// Hands the archive's current file on, which must read it to its end: that proves its check sum.
void ReadEntry(QuaZip& archive, const std::function<void(const NextBlock&)>& take) {
    const Failure damaged = DamagedBackup(archive.getZipName());
    QuaZipFile entry(&archive);
    if (!entry.open(QFile::ReadOnly)) throw damaged;
    take([&] {
        const QByteArray block = entry.read(1 << 20);
        if (entry.getZipError() != UNZ_OK) throw damaged;
        return block;
    });
    const bool atEnd = entry.atEnd();
    entry.close();
    if (!atEnd || entry.getZipError() != UNZ_OK) throw damaged;
}

bool IsDataFile(const QString& path) {
    QFile file(path);
    return QFileInfo(path).suffix().compare(u"mdb", Qt::CaseInsensitive) == 0 ||
           (file.open(QFile::ReadOnly) && file.read(15) == "SQLite format 3");
}

void ReadArchive(const QString& file, const std::function<void(const QString&, const NextBlock&)>& take) {
    if (IsDataFile(file))
        throw Failure{
            QStringLiteral("%1 is a data file, not a backup.\n\nTo use one that a restore has replaced, see "
                           "\"A restore by mistake\" in the help.")
                .arg(Shown(file))};
    QuaZip archive(file);
    if (!archive.open(QuaZip::mdUnzip)) throw DamagedBackup(file);
    int entries = 0;
    for (bool more = archive.goToFirstFile(); more; more = archive.goToNextFile(), ++entries)
        ReadEntry(archive, [&](const NextBlock& next) { take(archive.getCurrentFileName(), next); });
    if (archive.getZipError() != UNZ_OK || entries == 0 || entries != archive.getEntriesCount())
        throw DamagedBackup(file);
}

QStringList NamesIn(const QString& file) {
    QuaZip archive(file);
    return archive.open(QuaZip::mdUnzip) ? archive.getFileNameList() : QStringList();
}

void Extract(const QString& file, const QString& name, const QString& target) {
    QuaZip archive(file);
    if (!archive.open(QuaZip::mdUnzip) || !archive.setCurrentFile(name, QuaZip::csInsensitive))
        throw DamagedBackup(file);
    QFile extracted(target);
    if (!extracted.open(QFile::WriteOnly)) throw Failure{Shown(target)};
    ReadEntry(archive, [&](const NextBlock& next) {
        for (QByteArray block = next(); !block.isEmpty(); block = next())
            if (extracted.write(block) != block.size() || !extracted.flush()) throw Failure{Shown(target)};
    });
}

// The name of the company whose books a backup holds; none when they cannot be read.
std::optional<QString> CompanyIn(const QString& file) {
    std::optional<QString> name;
    const QString problem = ReasonOfFailure([&] {
        const QTemporaryDir folder;
        const QString books = folder.filePath(CompanyFileName());
        Extract(file, CompanyFileName(), books);
        name = Database(books, Database::ReadOnly)
                   .QueryValue(QStringLiteral("SELECT \"Company name\" FROM \"Control Information\""))
                   .ToText();
    });
    if (!problem.isEmpty()) qWarning("%s", qPrintable(problem));
    return name;
}

bool IsThisCompany(const std::optional<QString>& name) {
    return name && name->compare(Session().CompanyName, Qt::CaseInsensitive) == 0;
}

bool IsMeant(const QString& company, const QString& file, const char* question) {
    return IsThisCompany(company) ||
           AskCarefully(QStringLiteral("This is a backup of \"%1\", not of \"%2\":\n%3\n\n%4")
                            .arg(company, Session().CompanyName, Shown(file), QLatin1String(question)));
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

QStringList CommentOn(const QString& backup) {
    QuaZip archive(backup);
    QuaZipFileInfo64 company;
    if (archive.open(QuaZip::mdUnzip) && archive.setCurrentFile(CompanyFileName(), QuaZip::csInsensitive))
        archive.getCurrentFileInfo(&company);
    return company.comment.split(u'\n');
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

// They are entered again, and would come twice from its archive of that month.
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
    if (!QFileInfo::exists(kept)) KeepAs(file, kept);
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

// A restore goes through folders beside the company: the backup is unpacked and tested in the first, whose renaming to
// the second is the moment from which it holds. Without the company's file the second means nothing.
QString RestorePath(const char* stage) {
    return QStringLiteral("%1/TW%2.%3")
        .arg(Session().DataPath)
        .arg(Session().Company, 3, 10, QLatin1Char('0'))
        .arg(QLatin1String(stage));
}
QString UnpackedFolder() {
    return RestorePath("unpacked");
}
QString AcceptedFolder() {
    return RestorePath("restore");
}

QString AcceptedBooks() {
    return AcceptedFolder() + u'/' + CompanyFileName();
}

void Delete(const QString& file) {
    if (QFileInfo(file).isFile() && !QFile::remove(file))
        throw Failure{QStringLiteral("%1 cannot be deleted.").arg(Shown(file))};
}

QString OwnerOf(const QString& books) {
    static const QRegularExpression form(QStringLiteral("^TW0*(\\d+)\\.MDB$"),
                                         QRegularExpression::CaseInsensitiveOption);
    const QString number = form.match(books).captured(1);
    return number.isEmpty() ? QString()
                            : QStringLiteral("  It belongs to a company with number %1.").arg(number);
}

void Unpack(const QString& file, const QString& folder) {
    const QString company = CompanyFileName();
    ReadArchive(file, [&](const QString& name, const std::function<QByteArray()>& next) {
        const bool isCompany = name.compare(company, Qt::CaseInsensitive) == 0;
        const QDate month = MonthOfArchive(name);
        if (!isCompany && !month.isValid())
            throw Failure{QStringLiteral("%1 is not a backup of company %2: it holds \"%3\".%4")
                              .arg(Shown(file))
                              .arg(Session().Company)
                              .arg(name, OwnerOf(name))};
        QFile unpacked(folder + u'/' + (isCompany ? company : GLArchiveFileName(month, false)));
        if (!unpacked.open(QFile::WriteOnly | QFile::NewOnly))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(unpacked.fileName()))};
        for (QByteArray block = next(); !block.isEmpty(); block = next())
            if (unpacked.write(block) != block.size() || !unpacked.flush())
                throw Failure{QStringLiteral("There is not enough space on the disk to unpack the backup.")};
    });
    if (!QFileInfo::exists(folder + u'/' + company))
        throw Failure{QStringLiteral("The backup %1 holds no company database.").arg(Shown(file))};
}

// Lets only sound files with our own tables pass, and brings them to the present layout. A month that was
// already without its table when the backup was made stays as an empty file; gives the names of these.
QStringList Test(const QString& folder) {
    QStringList emptied;
    for (const QString& name : QDir(folder).entryList(QDir::Files)) {
        const bool isCompany = name == CompanyFileName();
        Database unpacked(folder + u'/' + name);
        const Value foreign = unpacked.QueryValue(
            QStringLiteral("SELECT name FROM sqlite_master WHERE type IN ('trigger', 'view')"));
        if (!foreign.IsNull() || !unpacked.IsSound() ||
            (isCompany && !unpacked.HasTable(QStringLiteral("Control Information"))))
            throw Failure{QStringLiteral("\"%1\" in the backup is damaged or holds no books.").arg(name)};
        if (!isCompany && !unpacked.HasTable(QStringLiteral("GL Postings"))) {
            unpacked.Close();
            QFile::resize(folder + u'/' + name, 0);
            emptied << name;
            continue;
        }
        const LayoutSet& layout = isCompany ? CompanyLayout() : ArchiveLayout();
        if (!layout.Matches(unpacked)) layout.Upgrade(unpacked);
    }
    return emptied;
}

// Makes the unpacked books those of this company, and gives their name. When the present ones no longer tell where its
// archives lie, the backup does, if there are some.
QString Adopt(const QString& folder, const std::optional<QString>& archives) {
    Database company(folder + u'/' + CompanyFileName());
    Transaction transaction(company);
    clsControlInfo information(company);
    if (!information.Read()) throw Failure{QStringLiteral("The backup holds no Control Information.")};
    information.CompanyNumber = short(Session().Company); // the file may have been copied to this number
    const QString path = archives.value_or(information.ArchiveDataPath()), there = ResolveDataPath(path);
    const bool holds = archives ? QFileInfo(there).isDir() : !MonthArchives(there).isEmpty();
    information.ArchiveDataPath = holds ? path : QString();
    information.Save(information.BookMark());
    transaction.Commit();
    return information.CompanyName();
}

QString PlanFile(const QString& folder) {
    return folder + QStringLiteral("/plan");
}

// What a restore goes by: the time in the names of what it replaces, the open month, the folder of the archives, and
// those that were there before. An older version has left no plan.
QStringList PlanOf(const QString& folder) {
    if (const QStringList plan = ReadLines(PlanFile(folder)); !plan.isEmpty()) return plan;
    const QString books = folder + u'/' + CompanyFileName();
    const Values information =
        Database(books, Database::ReadOnly)
            .Query(QStringLiteral("SELECT \"Currently open year\", \"Currently open month\", \"Archive data "
                                  "path\" FROM \"Control Information\""))[0];
    const QDate openMonth(int(information[0].ToInt()), int(information[1].ToInt()), 1);
    const QString archives = information[2].ToText();
    return QStringList{QFileInfo(books).lastModified().toString(Qt::ISODateWithMs),
                       openMonth.toString(Qt::ISODate), archives} +
           MonthArchives(ResolveDataPath(archives));
}

// The restore whose backup lies in a folder, with a plan by which another program can finish or undo it after a crash.
class Restoration {
public:
    explicit Restoration(const QString& folder) : folder(folder) {
        const QStringList plan = PlanOf(folder);
        time = QDateTime::fromString(plan.value(0), Qt::ISODateWithMs);
        openMonth = QDate::fromString(plan.value(1), Qt::ISODate);
        archives = ResolveDataPath(plan.value(2));
        present = plan.mid(3);
    }
    QString KeptCompany() const { return Kept(CompanyDatabasePath()); }

    // When the backup was made, its open month, and the time in the names of what it replaces
    QStringList Note(const QString& backup) const {
        return {TimeMade(backup).toUTC().toString(Qt::ISODateWithMs), openMonth.toString(Qt::ISODate),
                QFileInfo(KeptCompany()).completeBaseName().section(u'-', 2)};
    }

    void PutInPlace() const {
        WriteNamesThrough(Session().DataPath);
        RequireArchives();
        const QStringList months = MonthArchives(folder);
        for (const QString& month : months)
            if (QFileInfo(folder + u'/' + month).size() > 0)
                ReplaceDatabase(folder + u'/' + month, Archive(month), Kept(Archive(month)));
        // Months that were opened after the backup will be processed again.
        for (const QString& month : MonthArchives(archives))
            if (openMonth.isValid() && MonthOfArchive(month) >= openMonth &&
                !months.contains(month, Qt::CaseInsensitive))
                SetDatabaseAside(Archive(month), Kept(Archive(month)));
        WriteNamesThrough(archives);
        // Nothing is replaced then, but the next backups must know of this restore.
        if (QFile missing(Missing()); !QFileInfo::exists(CompanyDatabasePath()))
            missing.open(QFile::WriteOnly);
        ReplaceDatabase(folder + u'/' + CompanyFileName(), CompanyDatabasePath(), KeptCompany());
    }

    void TakeBack() const {
        RequireArchives();
        for (const QString& month : present + MonthArchives(folder)) {
            PutBack(Kept(Archive(month)), Archive(month));
            if (!present.contains(month, Qt::CaseInsensitive)) Delete(Archive(month));
        }
        WriteNamesThrough(archives);
        PutBack(KeptCompany(), CompanyDatabasePath());
        QFile::remove(Missing());
    }

private:
    QString Archive(const QString& month) const { return archives + u'/' + month; }
    QString Kept(const QString& path) const { return KeptName(path, "replaced", time); }
    QString Missing() const { return KeptName(CompanyDatabasePath(), "missing", time); }
    void RequireArchives() const {
        const QDir there(archives); // without the disk or share that belongs there it may be an empty folder
        if (!there.exists() || (there.isEmpty() && !present.isEmpty()))
            throw Failure{QStringLiteral("The archive folder %1 cannot be reached.  Connect it, or log in on "
                                         "a computer that reaches it.  If it is lost, restore once more.")
                              .arg(Shown(archives))};
    }

    QString folder, archives;
    QDateTime time;
    QDate openMonth;
    QStringList present; // the archives that were there before
};

// Puts the accepted backup in place, or everything back when that fails.
void FinishAccepted() {
    if (QFileInfo::exists(AcceptedBooks())) {
        const Restoration restoration(AcceptedFolder());
        try {
            restoration.PutInPlace();
        } catch (const DatabaseError&) {
            restoration.TakeBack();
            AbandonRestore();
            throw;
        }
    }
    AbandonRestore();
}

QString ReasonOfFailedRestore(const std::function<void()>& restore) {
    const QString reason = ReasonOfFailure(restore);
    if (reason.isEmpty()) return {};
    return QFileInfo::exists(AcceptedFolder())
               ? QStringLiteral("The restore is not finished.  The next log-in will continue it.\n\n") +
                     reason
               : reason + QStringLiteral("\n\nThe books are as they were.");
}

QString ActivityFile() {
    return UserDataFolder() + QStringLiteral("/TWActive.txt");
}

void WriteActivity(const QString& line) {
    QDir().mkpath(UserDataFolder());
    WriteLines(ActivityFile(), {line});
}

const QString ActiveText = QStringLiteral("TW active ");

QDateTime LastActivity() { // invalid after a proper end
    const QString line = ReadLines(ActivityFile()).value(0).trimmed();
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

QString KnownBackup::Text() const {
    return Made.toString(QStringLiteral("MM/dd/yyyy hh:mm")) +
           (User.isEmpty() ? QString() : QStringLiteral(" by %1 on %2").arg(User, Computer)) +
           QStringLiteral(": ") + Shown(File);
}

QDateTime TimeMade(const QString& backup) {
    const QDateTime noted = QDateTime::fromString(CommentOn(backup).value(1), Qt::ISODateWithMs);
    return noted.isValid() ? noted.toLocalTime() : QFileInfo(backup).lastModified();
}

QList<KnownBackup> KnownBackups() {
    QList<KnownBackup> backups = NotedBackups();
    QHash<QString, QDateTime> made; // other sticks and computers may have another one under the same name
    for (KnownBackup& backup : backups) {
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
    const QString file = FindFile(BackupFileName(folder)), fresh = file + QStringLiteral(".new");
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
        if (QFileInfo::exists(file)) IsOwnBackup(file);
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
            files << CompanyDatabasePath();
            for (const QString& month : MonthArchives(archives)) files << archives + u'/' + month;
            for (int i = 0; i < files.size(); ++i)
                RequireSound(files[i], [&] {
                    CopyDatabase(files[i], copyOf(files[i]), [&](int percent) {
                        progress.Show(0.2 * (i + percent / 100.0) / double(files.size()));
                    });
                    return true;
                });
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

        QFile::remove(fresh);
        QuaZip archive(fresh);
        archive.setZip64Enabled(true);
        if (!archive.open(QuaZip::mdCreate))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(fresh))};
        QFile::setPermissions(fresh, DataFilePermissions);
        for (int i = 0; i < files.size(); ++i) {
            AddToArchive(archive, copyOf(files[i]), i == 0 ? ListOfLeft() : QString());
            progress.Show(0.5 + 0.4 * (i + 1) / double(files.size()));
        }
        archive.close();
        if (archive.getZipError() != ZIP_OK)
            throw Failure{QStringLiteral("%1 cannot be written.  The disk may be full.").arg(Shown(fresh))};

        WriteThrough(fresh);
        ReadArchive(fresh, [](const QString&, const std::function<QByteArray()>& next) {
            while (!next().isEmpty()) {
            }
        });
        kept = KeepFormerBackup(file, fresh, archives);
        const QString timeOfReplaced = NotedTime(file);
        Rename(fresh, file);
        WriteNamesThrough(folder);
        ProgramSettings().setValue(BackupKey(), file);
        NoteBackup(file, timeOfReplaced);
        progress.Show(1);
    });
    if (!failure.isEmpty()) QFile::remove(fresh); // which may have filled the disk
    if (failure.isEmpty() && !kept.isEmpty()) AppMsgBox(kept, InformationIcon, QStringLiteral("Backup"));
    return failure;
}

std::optional<QString> ArchivePath() {
    try {
        const Value path =
            Database(CompanyDatabasePath(), Database::ReadOnly)
                .QueryValue(QStringLiteral("SELECT \"Archive data path\" FROM \"Control Information\""));
        if (path.IsNull()) return {}; // a repair has lost it
        return path.ToText();
    } catch (const DatabaseError& problem) {
        if (problem.IsBusy()) throw;
        return {};
    }
}

QString RestoreBackup(const QString& file, QString* replaced) {
    const QString failure = ReasonOfFailedRestore([&] {
        const FileReplacement replacement(ReplacementLock());
        const QString unpacked = UnpackedFolder();
        const std::optional<QString> archives = ArchivePath();
        QDir(unpacked).removeRecursively();
        if (!MakeSharedFolder(unpacked))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(unpacked))};
        QString name;
        QStringList emptied;
        {
            Progress progress(QStringLiteral("Testing %1").arg(Shown(file)), 2);
            Unpack(FindFile(file), unpacked);
            progress.Advance();
            emptied = Test(unpacked);
            name = Adopt(unpacked, archives);
            progress.Advance();
        }
        if (!IsMeant(name, file, "Restore it anyway?"))
            throw Failure{QStringLiteral("The backup was not restored.")};
        if (const QStringList others = OthersAtWork(); !others.isEmpty())
            throw Failure{
                QStringLiteral("%1 must exit the company first.").arg(others.join(QStringLiteral(", ")))};
        if (!WriteLines(PlanFile(unpacked), PlanOf(unpacked)))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(unpacked))};
        for (const QString& part : QDir(unpacked).entryList(QDir::Files))
            WriteThrough(unpacked + u'/' + part);

        Progress progress(QStringLiteral("Restoring %1").arg(Shown(file)), 1);
        CompanyDatabase().Close();
        AbandonRestore();
        const Restoration restoration(unpacked);
        WriteNotes(ReadNotes(OfBackup) + ReadNotes(OfRestore) +
                   QList<QStringList>{restoration.Note(FindFile(file))});
        Rename(unpacked, AcceptedFolder());
        FinishAccepted();
        if (const QString kept = restoration.KeptCompany(); replaced && QFileInfo::exists(kept))
            *replaced = kept;
        progress.Advance();
        if (!emptied.isEmpty())
            AppMsgBox(QStringLiteral("These month archives are damaged in the backup.  They stay as they are "
                                     "now: %1")
                          .arg(emptied.join(QStringLiteral(", "))),
                      ExclamationIcon);
    });
    if (!failure.isEmpty()) QDir(UnpackedFolder()).removeRecursively();
    return failure;
}

QString FinishRestore() {
    // Whoever has restored or repaired the books here may be doing so now, and nobody works in them before the end.
    if (!QFileInfo::exists(UnpackedFolder()) && !QFileInfo::exists(AcceptedFolder()) &&
        !QFileInfo(ReplacementLock()).isWritable())
        return {};
    std::optional<FileReplacement> replacement;
    try {
        replacement.emplace(ReplacementLock());
    } catch (const DatabaseError& problem) {
        if (!problem.IsBusy()) throw;
        throw DatabaseError(problem.Code(),
                            QStringLiteral("The company's data is being restored or repaired.  "
                                           "Please try again later."));
    }
    QDir(UnpackedFolder()).removeRecursively();
    const QString failure = ReasonOfFailedRestore(FinishAccepted);
    if (QFileInfo::exists(AcceptedFolder())) return failure;
    if (!failure.isEmpty()) AppMsgBox(failure, ExclamationIcon, QStringLiteral("Restore"));
    return {};
}

void AbandonRestore() {
    Delete(AcceptedBooks());
    QDir(AcceptedFolder()).removeRecursively();
}

QString ReplacementLock() {
    return RestorePath("replacement");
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
            if (archive.IsSound()) return backup.Made;
        } catch (const DatabaseError& problem) { // an older one may have it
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
