#include "shared/data/Files.h"

#include <QDir>
#include <QRandomGenerator>
#include <QThread>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

std::filesystem::path FilePath(const QString& path) {
    return std::filesystem::path(path.toStdU16String());
}

const QString KeptTime = QStringLiteral("yyyy-MM-dd-hh-mm-ss-zzz");

DatabaseError Failure(const QString& path, const char* what, const QString& reason = {}) {
    return {0, QDir::toNativeSeparators(path) + u' ' + QLatin1String(what) +
                   (reason.isEmpty() ? QStringLiteral(".") : QStringLiteral(": ") + reason)};
}
constexpr const char* NoRoom = "cannot be written.  The disk may be full";

// Whoever shares the files can also lock them.
QString Shared(const QString& lockFile) {
    QFile file(lockFile);
    if (!file.exists() && file.open(QFile::WriteOnly)) file.setPermissions(DataFilePermissions);
    return lockFile;
}

// A crash may have left a journal, which is played back here.
bool OpensAsDatabase(const QString& path) {
    try {
        return Database(path).IsOpen();
    } catch (const DatabaseError& problem) {
        if (problem.IsBusy()) throw;
        return false;
    }
}

void ShareLike(const QString& path, const QString& like) {
    QFile::setPermissions(path, QFile::permissions(like));
    // Only a member of that group can hand the file on to it; for others it keeps that of the folder.
    if (const QFileInfo wanted(like);
        wanted.groupId() != QFileInfo(path).groupId() &&
        chown(QFile::encodeName(path).constData(), uid_t(-1), wanted.groupId()) != 0)
        qWarning("%s stays with its group.", qPrintable(path));
}

void CopyLocked(Database& source, const QString& to, const std::function<void(int)>& progress) {
    sqlite3_file* file = source.File();
    sqlite3_int64 size = 0;
    int code = file->pMethods->xFileSize(file, &size);
    QFile copy(to);
    if (!copy.open(QFile::WriteOnly)) throw Failure(to, "cannot be written");
    QByteArray block;
    for (sqlite3_int64 done = 0; code == SQLITE_OK && done < size; done += block.size()) {
        block.resize(qsizetype(std::min<sqlite3_int64>(1 << 20, size - done)));
        code = file->pMethods->xRead(file, block.data(), int(block.size()), done);
        if (copy.write(block) != block.size() || !copy.flush()) throw Failure(to, NoRoom);
        progress(int(100 * (done + block.size()) / size));
    }
    if (code != SQLITE_OK) throw Failure(source.FileName(), "cannot be read");
}

QString StandbyFor(const QString& target) {
    return target + QStringLiteral(".standby");
}

QString WithNumber(const QString& path) {
    return QStringLiteral("%1.%2").arg(path).arg(QRandomGenerator::global()->generate());
}

// The former file gets another name, and the fresh one its own.
void PutInPlace(const QString& fresh, const QString& target, const QString& former) {
    Rename(target, former);
    try {
        Rename(fresh, target);
    } catch (const DatabaseError&) {
        Rename(former, target);
        throw;
    }
}

const QString Dismissed = QStringLiteral(".dismissed");

bool ChangePlaces(const QString& one, const QString& other) {
    return renameat2(AT_FDCWD, QFile::encodeName(one).constData(), AT_FDCWD,
                     QFile::encodeName(other).constData(), RENAME_EXCHANGE) == 0;
}

void KeepJournal(const QString& path, const QString& kept) {
    const QString journal = QStringLiteral("-journal");
    if (QFileInfo(path + journal).size() > 0)
        Rename(path + journal, kept + journal);
    else
        QFile::remove(path + journal); // see SharedFolder.h
}

} // namespace

bool MakeSharedFolder(const QString& path) {
    if (QFileInfo(path).isDir()) return true;
    const QString name = QDir::cleanPath(QDir().absoluteFilePath(path)), above = QFileInfo(name).path();
    // A drive that is not there is its own parent.
    if (path.isEmpty() || above == name || !MakeSharedFolder(above)) return false;
    if (!QDir().mkdir(name)) return QFileInfo(name).isDir(); // another user may have made it
    using std::filesystem::perms; // QFile would take away that the folder hands on its group
    std::error_code problem;
    const std::filesystem::path folder = FilePath(name);
    std::filesystem::permissions(folder, perms::group_all, std::filesystem::perm_options::add, problem);
    std::filesystem::permissions(folder, perms::others_all, std::filesystem::perm_options::remove, problem);
    return true;
}

void CopyWhole(const QString& from, const QString& to) {
    const PassingFile unfinished(WithNumber(to)); // a colleague may copy to the same place
    // What a removed database of that name left behind would be played back into the copy.
    if (!QFile::exists(to)) QFile::remove(to + QStringLiteral("-journal"));
    QFile original(from), copy(unfinished.Path);
    if (!original.open(QFile::ReadOnly)) throw Failure(from, "cannot be read", original.errorString());
    if (!copy.open(QFile::WriteOnly)) throw Failure(to, "cannot be written", copy.errorString());
    copy.setPermissions(DataFilePermissions);
    for (QByteArray block; !(block = original.read(1 << 20)).isEmpty();)
        if (copy.write(block) != block.size()) throw Failure(to, NoRoom);
    if (original.error() != QFile::NoError) throw Failure(from, "cannot be read", original.errorString());
    if (!ReachesDisk(copy)) throw Failure(to, NoRoom);
    if (!copy.rename(to)) throw Failure(to, "cannot be written", copy.errorString());
}

bool ReachesDisk(QFile& file) {
    if (!file.isOpen() || !file.flush()) return false;
    return fsync(file.handle()) == 0 || errno == EINVAL; // which some drives don't know
}

void Discard(QFile& file) {
    file.close();
    file.remove();
}

void LookAnew(const QString& path) {
    struct statx found;
    statx(AT_FDCWD, QFile::encodeName(path).constData(), AT_STATX_FORCE_SYNC, STATX_MTIME, &found);
}

void WriteThrough(const QString& path) {
    if (QFile file(path); !file.open(QFile::ReadWrite) || !ReachesDisk(file))
        throw Failure(path, "cannot be written");
}

void WriteNamesThrough(const QString& folder) {
    const int names = open(QFile::encodeName(folder).constData(), O_RDONLY);
    const bool failed = names >= 0 && fsync(names) != 0 && errno == EIO; // some drives can only refuse it
    if (names >= 0) close(names);
    if (failed) throw Failure(folder, "cannot be written");
}

void Rename(const QString& from, const QString& to) {
    std::error_code problem;
    std::filesystem::rename(FilePath(from), FilePath(to), problem);
    if (problem == std::errc::cross_device_link) {
        CopyWhole(from, to);
        std::filesystem::remove(FilePath(from), problem);
        if (problem) QFile::remove(to);
    }
    if (problem == std::errc::device_or_resource_busy || problem == std::errc::text_file_busy)
        throw Failure(from,
                      "is open in another program, maybe on another computer.  Please close it there, and "
                      "try again");
    if (problem) throw Failure(from, "cannot be renamed", QString::fromLocal8Bit(problem.message().c_str()));
}

void KeepAs(const QString& file, const QString& kept) {
    std::error_code problem;
    std::filesystem::create_hard_link(FilePath(file), FilePath(kept), problem);
    if (!problem) return;
    const QDateTime time = QFileInfo(file).lastModified();
    CopyWhole(file, kept);
    QFile copy(kept);
    if (copy.open(QFile::ReadWrite)) copy.setFileTime(time, QFile::FileModificationTime);
}

QString Dismiss(const QString& file) {
    const QString dismissed = WithNumber(file) + Dismissed;
    std::error_code problem;
    std::filesystem::rename(FilePath(file), FilePath(dismissed), problem);
    return problem ? QString() : dismissed;
}

void RemoveDismissed(const QString& file) {
    const QFileInfo named(file);
    for (const QString& left : named.dir().entryList(QDir::Files | QDir::Hidden))
        if (left.startsWith(named.fileName() + u'.') && left.endsWith(Dismissed))
            QFile::remove(named.path() + u'/' + left);
}

void MoveOver(const QString& fresh, const QString& target, const QString& like, const QString& kept) {
    if (QFileInfo(target).isDir()) throw Failure(target, "is a folder");
    WriteThrough(fresh);
    ShareLike(fresh, like);
    const QString standby = StandbyFor(target);
    const auto clear = [&standby] {
        if (!QFileInfo::exists(standby)) return;
        Dismiss(standby);
        RemoveDismissed(standby);
    };
    if (!QFileInfo::exists(target)) {
        Rename(fresh, target);
        return clear();
    }
    clear(); // what a crash has left
    if (!kept.isEmpty()) {
        Rename(fresh, standby);
        try {
            PutInPlace(standby, target, kept);
        } catch (const DatabaseError&) {
            Rename(standby, fresh);
            throw;
        }
    } else if (ChangePlaces(fresh, target)) {
        QFile::remove(fresh);
    } else {
        PutInPlace(fresh, target, standby);
    }
    clear();
}

void FinishMove(const QString& target) {
    const QString standby = StandbyFor(target);
    const auto isCutShort = [&] { return !QFileInfo::exists(target) && QFileInfo::exists(standby); };
    if (!isCutShort()) return;
    QThread::sleep(2); // else the second renaming follows at once
    if (isCutShort()) QFile::rename(standby, target);
}

void CopyDatabase(const QString& from, const QString& to, const std::function<void(int)>& progress) {
    Database source(from, Database::ReadOnly);
    const ReadLock together(source);
    source.QueryValue(QStringLiteral("SELECT count(*) FROM sqlite_master")); // the first read takes the lock
    CopyLocked(source, to, progress);
}

void SetDatabaseAside(const QString& path, const QString& kept) {
    OpensAsDatabase(path);
    KeepJournal(path, kept);
    Rename(path, kept);
}

void BeginAnew(const QString& books) {
    Database(books).ExecuteScript(
        QStringLiteral("PRAGMA user_version = %1")
            .arg(QRandomGenerator::global()->bounded(1, std::numeric_limits<int>::max())));
}

void ReplaceLocked(Database& books, const QString& source, const QString& kept) {
    if (!QFileInfo::exists(kept)) {
        const PassingFile copy(kept + QStringLiteral(".new"));
        CopyLocked(books, copy.Path, [](int) {});
        ShareLike(copy.Path, books.FileName());
        WriteThrough(copy.Path);
        Rename(copy.Path, kept);
    }
    BeginAnew(source);
    books.ReplaceContent(source);
}

void TakePlace(const QString& fresh, const QString& existing, const QString& kept) {
    const bool isKept = QFileInfo::exists(kept);
    if (!isKept) KeepJournal(existing, kept);
    QFile::remove(existing + QStringLiteral("-journal")); // would be played back into the new file
    MoveOver(fresh, existing, QFileInfo::exists(existing) ? existing : fresh, isKept ? QString() : kept);
}

void ReplaceDatabase(const QString& source, const QString& target, const QString& kept) {
    const QString existing = FindFile(target);
    if (QFileInfo::exists(existing) && OpensAsDatabase(existing)) {
        if (HoldTheSame(source, existing)) return;
        try {
            Database books(existing);
            const SoleUse nobodySaves(books);
            return ReplaceLocked(books, source, kept);
        } catch (const DatabaseError& problem) {
            if (problem.IsBusy()) throw;
        }
    }
    const PassingFile copy(existing + QStringLiteral(".copy"));
    CopyWhole(source, copy.Path);
    TakePlace(copy.Path, existing, kept);
}

void PutBack(const QString& kept, const QString& target) {
    if (!QFileInfo::exists(kept)) return;
    const QString replaced = FindFile(target);
    if (QFileInfo::exists(replaced) && OpensAsDatabase(replaced)) {
        try {
            if (!HoldTheSame(kept, replaced)) Database(replaced).ReplaceContent(kept);
            QFile::remove(kept);
            return;
        } catch (const DatabaseError& problem) {
            if (problem.IsBusy()) throw;
        }
    }
    QFile::remove(replaced + QStringLiteral("-journal"));
    KeepJournal(kept, replaced);
    MoveOver(kept, replaced, QFileInfo::exists(replaced) ? replaced : kept);
}

bool HoldTheSame(const QString& one, const QString& other) {
    QFile first(one), second(other);
    if (first.size() != second.size() || !first.open(QFile::ReadOnly) || !second.open(QFile::ReadOnly) ||
        !first.seek(100) || !second.seek(100))
        return false;
    while (!first.atEnd())
        if (first.read(1 << 20) != second.read(1 << 20)) return false;
    return true;
}

QString KeptName(const QString& path, const char* why, const QDateTime& time) {
    const QFileInfo file(path);
    return QStringLiteral("%1/%2-%3-%4.%5")
        .arg(file.absolutePath(), file.completeBaseName(), QLatin1String(why), time.toString(KeptTime),
             file.suffix());
}

QDateTime TimeOfKept(const QString& name) {
    return QDateTime::fromString(QFileInfo(name).completeBaseName().right(KeptTime.size()), KeptTime);
}

WholeFile::WholeFile(const QString& path)
    : target(QFileInfo::exists(path) ? QFileInfo(path).canonicalFilePath() : path) {
    setFileName(WithNumber(target));
}

WholeFile::~WholeFile() {
    if (isOpen()) Discard(*this);
}

bool WholeFile::open(OpenMode mode) {
    if (QFile::open(mode)) return true;
    setErrorString(
        QStringLiteral("%1 cannot be written: %2").arg(QDir::toNativeSeparators(target), errorString()));
    return false;
}

qint64 WholeFile::writeData(const char* data, qint64 size) {
    const qint64 written = QFile::writeData(data, size);
    isWhole = isWhole && written == size;
    return written;
}

bool WholeFile::Commit() {
    QString reason;
    try {
        const QFileInfo former(target);
        if (former.exists() && !former.isWritable()) throw Failure(target, "is read-only");
        if (!isWhole || !ReachesDisk(*this)) throw Failure(target, NoRoom);
        close();
        MoveOver(fileName(), target, former.exists() ? target : fileName());
        return true;
    } catch (const DatabaseError& problem) {
        reason = problem.Text();
    }
    Discard(*this);
    setErrorString(reason);
    return false;
}

void PassingFile::Remove() const {
    QFile::remove(Path + QStringLiteral("-journal"));
    QFile::remove(Path);
}

QStringList ReadLines(const QString& path) {
    for (const QString& name :
         {path, StandbyFor(path), path}) // while MoveOver renames it, or has been cut short
        if (QFile file(name); file.open(QFile::ReadOnly))
            return QString::fromUtf8(file.readAll()).split(u'\n');
    return {};
}

bool WriteLines(const QString& path, const QStringList& lines) {
    WholeFile file(path);
    if (!file.open(QFile::WriteOnly)) return false;
    file.write(lines.join(u'\n').toUtf8());
    file.setPermissions(DataFilePermissions);
    return file.Commit();
}

SoleUse::SoleUse(Database& database) : database(database) {
    database.ExecuteScript(
        QStringLiteral("PRAGMA foreign_keys = OFF; PRAGMA main.locking_mode = EXCLUSIVE;"));
    try {
        database.ExecuteScript(QStringLiteral("BEGIN EXCLUSIVE; COMMIT;"));
    } catch (...) {
        End();
        throw;
    }
}

SoleUse::~SoleUse() {
    try {
        End();
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
    }
}

void SoleUse::End() {
    database.ExecuteScript(QStringLiteral("PRAGMA main.locking_mode = NORMAL; PRAGMA foreign_keys = ON;"
                                          "SELECT count(*) FROM main.sqlite_master;"));
}

QByteArray ContentOf(Database& database) {
    sqlite3_int64 size = 0;
    sqlite3* handle = sqlite3_db_handle(database.Prepared("SELECT 1"));
    const std::unique_ptr<unsigned char, decltype(&sqlite3_free)> content(
        sqlite3_serialize(handle, "main", &size, 0), sqlite3_free);
    if (!content) database.Throw(sqlite3_extended_errcode(handle));
    return {reinterpret_cast<const char*>(content.get()), qsizetype(size)};
}

FileReplacement::FileReplacement(const QString& lockFile)
    : file(Shared(lockFile), Database::Create), held(file) {}
