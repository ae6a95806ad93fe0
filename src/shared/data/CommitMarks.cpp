#include "shared/data/CommitMarks.h"

#include <QFileInfo>
#include <QSet>
#include <cerrno>
#include <sqlite3.h>
#include <sys/stat.h>

namespace {

sqlite3_vfs* real = nullptr;
sqlite3_vfs minding;
QSet<QString> folders; // of all files opened so far

bool IsMark(const char* name) {
    const char* ending = name ? strrchr(name, '-') : nullptr;
    return ending && strlen(ending) == strlen("-mj1A2B3C94F") && strncmp(ending, "-mj", 3) == 0;
}

bool IsGone(const QByteArray& path) {
    struct stat found;
    return stat(path.constData(), &found) != 0 && errno == ENOENT;
}

// Where the mark is now, or may be while a server doesn't answer; empty when the commit was completed.
QByteArray FindMark(const char* name) {
    const QFileInfo file(QString::fromUtf8(name));
    if (file.exists()) return name;
    for (const QString& folder : std::as_const(folders))
        if (const QByteArray moved = (folder + u'/' + file.fileName()).toUtf8(); !IsGone(moved)) return moved;
    return {};
}

int Open(sqlite3_vfs*, const char* name, sqlite3_file* file, int flags, int* given) {
    if (flags & SQLITE_OPEN_MAIN_DB) folders.insert(QFileInfo(QString::fromUtf8(name)).path());
    // SQLite reads a mark only to tidy it away. It stays, and may be that of a colleague who lets nobody read it.
    if (flags & SQLITE_OPEN_READONLY && IsMark(name)) name = "/dev/null";
    return real->xOpen(real, name, file, flags, given);
}

int Access(sqlite3_vfs*, const char* name, int flags, int* isThere) {
    const int code = real->xAccess(real, name, flags, isThere);
    if (code != SQLITE_OK || *isThere || !IsMark(name)) return code;
    const QByteArray found = FindMark(name);
    *isThere = !found.isEmpty() && QFileInfo::exists(QString::fromUtf8(found));
    return found.isEmpty() || *isThere ? SQLITE_OK : SQLITE_IOERR_ACCESS;
}

// The commit itself also waits until the folder is written. Any other deletion only tidies up.
int Delete(sqlite3_vfs*, const char* name, int waits) {
    return IsMark(name) && !waits ? SQLITE_OK : real->xDelete(real, name, waits);
}

} // namespace

void MindCommitMarks() {
    if (real) return;
    real = sqlite3_vfs_find(nullptr);
    minding = *real;
    minding.zName = "minding";
    minding.xOpen = Open;
    minding.xAccess = Access;
    minding.xDelete = Delete;
    sqlite3_vfs_register(&minding, true);
}
