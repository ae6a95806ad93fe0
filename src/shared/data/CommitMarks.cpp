#include "shared/data/CommitMarks.h"

#include "shared/data/SharedFolder.h"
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

int Open(sqlite3_vfs*, const char* name, sqlite3_file* file, int flags, int* given) {
    if (flags & SQLITE_OPEN_MAIN_DB) folders.insert(QFileInfo(QString::fromUtf8(name)).path());
    // SQLite reads a mark only to tidy it away. It stays, and may be that of a colleague who lets nobody read it.
    if (flags & SQLITE_OPEN_READONLY && IsMark(name)) name = "/dev/null";
    return real->xOpen(real, name, file, flags, given);
}

// SQLite looks for a mark where the crashed computer had the folder. It may be here under another path, and empty. Whoever
// saves looks for a name that is free, or for his own mark, and needs no other folder.
int Access(sqlite3_vfs*, const char* name, int flags, int* isThere) {
    const int code = real->xAccess(real, name, flags, isThere);
    if (code != SQLITE_OK || *isThere || !IsMark(name)) return code;
    const QFileInfo mark(QString::fromUtf8(name));
    *isThere = mark.exists();
    for (const QString& folder : IsUndoing() ? folders : QSet<QString>{mark.path()}) {
        if (*isThere) break;
        struct stat found;
        *isThere = stat((folder + u'/' + mark.fileName()).toUtf8().constData(), &found) == 0;
        if (!*isThere && errno != ENOENT) return SQLITE_IOERR_ACCESS; // its server doesn't answer
    }
    return SQLITE_OK;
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
