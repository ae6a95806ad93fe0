#include "shared/data/SharedFolder.h"

#ifdef Q_OS_LINUX
#include <QByteArray>
#include <cerrno>
#include <cstdarg>
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace {

// What SQLite asks of the system
int (*realOpen)(const char*, int, int) = nullptr;
int (*realClose)(int) = nullptr;
int (*realControl)(int, int, ...) = nullptr;
int (*realStat)(const char*, struct stat*) = nullptr;
int (*realFileStat)(int, struct stat*) = nullptr;
int (*realUnlink)(const char*) = nullptr;
ssize_t (*realWrite)(int, const void*, size_t, off_t) = nullptr;

enum Server { None, NFS, SMB };

struct OpenFile {
    Server Where;
    dev_t Disk;
    ino_t File;
    QByteArray Name;
    std::optional<std::array<char, 16>> Saves = {}; // what the file's header counted when a save began
    time_t Asked = 0; // when it was last seen that the save that is being written holds
    bool IsSame(const OpenFile& other) const { return Disk == other.Disk && File == other.File; }
};
auto& files = *new std::map<int, OpenFile>;        // of databases on a server; some close last of all
auto& folders = *new std::map<QByteArray, Server>; // of all databases so far
// The number that stands in a journal's header, at random, for those of this program's saves
using Number = std::array<char, 4>;
constexpr off_t PlaceOfNumber = 12;
auto& ownJournals = *new std::map<QByteArray, Number>;

Server ServerOf(int file) {
    struct statfs system;
    if (fstatfs(file, &system) != 0) return None;
    const auto kind = quint32(system.f_type);
    return kind == 0x6969 ? NFS : kind == 0xff534d42 || kind == 0xfe534d42 || kind == 0x517b ? SMB : None;
}

QByteArray FolderOf(const char* name) {
    return {name, strrchr(name, '/') - name}; // SQLite gives whole paths
}

// Others share only files with these names.
bool HasName(const char* name, const char* ending) {
    return QByteArray(name).toLower().endsWith(ending);
}

bool IsOnServer(const char* name, const char* ending) {
    if (files.empty() || !HasName(name, ending)) return false; // each read asks, on a disk too
    const auto folder = folders.find(FolderOf(name));
    return folder != folders.end() && folder->second != None;
}

bool IsJournal(const char* name) {
    return IsOnServer(name, ".mdb-journal");
}

// Made where it is missing, for all who may write the database
int OpenJournal(const char* name) {
    struct stat database, journal;
    const QByteArray books(name, qsizetype(strlen(name) - strlen("-journal")));
    if (realStat(books.constData(), &database) != 0) return -1;
    const int file = realOpen(name, O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, database.st_mode & 0777);
    if (file >= 0 && fstat(file, &journal) == 0 && journal.st_size == 0) {
        if (journal.st_gid != database.st_gid && fchown(file, uid_t(-1), database.st_gid) != 0)
            errno = 0; // it stays with the group of the folder
        if ((journal.st_mode ^ database.st_mode) & 0777) fchmod(file, database.st_mode & 0777);
    }
    return file;
}

int Open(const char* name, int flags, int mode) {
    int file = realOpen(name, flags, mode);
    if (IsJournal(name)) {
        ownJournals.erase(name);
        // Somebody has left it who can't share it.
        if (file < 0 && errno == EACCES && flags & O_CREAT && realUnlink(name) == 0)
            file = realOpen(name, flags, mode);
        if (file >= 0 && folders[FolderOf(name)] == SMB) files[file] = {SMB, 0, 0, name};
        return file;
    }
    struct stat found;
    if (file < 0 || fstat(file, &found) != 0 || !S_ISREG(found.st_mode)) return file;
    const Server server = ServerOf(file);
    folders[FolderOf(name)] = server;
    if (server == None) return file;
    files[file] = {server, found.st_dev, found.st_ino, name};
    if (HasName(name, ".mdb"))
        if (const int journal = OpenJournal((name + QByteArray("-journal")).constData()); journal >= 0)
            realClose(journal);
    return file;
}

int Close(int file) {
    files.erase(file);
    return realClose(file);
}

qint64 LengthNow(int file) { // -1: it can't be told
    struct statx found;
    return statx(file, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_SIZE, &found) == 0
               ? qint64(found.stx_size)
               : -1;
}

// A Windows server forgets the locks of a save when it restarts, or gives up a computer that is asleep. A colleague then
// undoes what was written so far, and works on. The rest must not go into his books.
bool IsUndone(const QByteArray& journal) {
    const auto own = ownJournals.find(journal);
    if (own == ownJournals.end()) return false;
    const int file = realOpen(journal.constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW, 0);
    if (file < 0) return errno != ENOENT; // somebody has tidied up
    const auto forget = [](int read) { posix_fadvise(read, 0, 0, POSIX_FADV_DONTNEED); }; // what is in memory
    forget(file);
    Number present = {};
    const bool holds =
        pread(file, present.data(), present.size(), PlaceOfNumber) == ssize_t(present.size()) &&
        present == own->second;
    realClose(file);
    if (!holds)
        for (const auto& [database, place] : files)
            if (place.Name + "-journal" == journal) forget(database);
    return !holds;
}

ssize_t Write(int file, const void* from, size_t size, off_t to) {
    const auto found = files.find(file);
    if (found == files.end() || found->second.Where != SMB) return realWrite(file, from, size, to);
    OpenFile& written = found->second;
    if (IsJournal(written.Name.constData())) {
        if (to == 0 && size >= 512) // a new header; less ends the former one
            memcpy(ownJournals[written.Name].data(), static_cast<const char*>(from) + PlaceOfNumber,
                   sizeof(Number));
        return realWrite(file, from, size, to);
    }
    if (const time_t now = time(nullptr); now != written.Asked) {
        if (IsUndone(written.Name + "-journal")) {
            errno = EIO;
            return -1;
        }
        written.Asked = now;
    }
    const ssize_t result = realWrite(file, from, size, to);
    sync_file_range(file, to, off_t(size),
                    SYNC_FILE_RANGE_WRITE); // else it may leave this computer much later
    return result;
}

// With this a save holds. When the answer of the server gets lost, it is asked again, so that nobody hears of a failure
// that was none.
int Unlink(const char* name) {
    if (!IsJournal(name)) return realUnlink(name);
    const bool isUndone = IsUndone(name);
    ownJournals.erase(name);
    if (isUndone) {
        errno = EIO;
        return -1;
    }
    for (int tries = 0; tries < 3; ++tries) {
        const int file = realOpen(name, O_WRONLY | O_CLOEXEC | O_NOFOLLOW, 0);
        if (file < 0 && errno == ENOENT) return 0; // somebody has tidied up: the save holds without it
        if (file < 0) continue;
        const bool isEmpty = ftruncate(file, 0) == 0 || LengthNow(file) == 0;
        const int reason = errno;
        if (isEmpty) fsync(file);
        realClose(file);
        if (isEmpty) return 0;
        errno = reason;
    }
    return -1;
}

int Stat(const char* name, struct stat* found) {
    if (IsOnServer(name, ".mdb-wal")) { // no file here has one, and each read would ask the server
        errno = ENOENT;
        return -1;
    }
    if (!IsJournal(name)) return realStat(name, found);
    struct statx present;
    qint64 length = -1;
    if (statx(AT_FDCWD, name, AT_STATX_FORCE_SYNC, STATX_SIZE, &present) == 0) {
        length = qint64(present.stx_size);
    } else if (errno == ENOENT) {
        const int journal = OpenJournal(name);
        if (journal < 0) return -1;
        length = LengthNow(journal);
        realClose(journal);
    }
    *found = {};
    found->st_mode = S_IFREG;
    found->st_size =
        length < 0 ? 1 : length; // SQLite then tries to read it, and doesn't take half a save for whole
    return 0;
}

// Without the time of the last access, for which a server (NFS) is asked again after each read.
int FileStat(int file, struct stat* found) {
    struct statx present;
    if (!files.contains(file) ||
        statx(file, "", AT_EMPTY_PATH, STATX_INO | STATX_MODE | STATX_NLINK | STATX_SIZE, &present) != 0)
        return realFileStat(file, found);
    *found = {};
    found->st_dev = makedev(present.stx_dev_major, present.stx_dev_minor);
    found->st_ino = present.stx_ino;
    found->st_mode = present.stx_mode;
    found->st_nlink = present.stx_nlink;
    found->st_size = off_t(present.stx_size);
    return 0;
}

constexpr off_t Pending = 0x40000000, Reserved = Pending + 1,
                Readers = Pending + 2; // the bytes that SQLite locks

bool IsReaders(const struct flock& lock) {
    return lock.l_start == Readers && lock.l_len > 1;
}

std::array<char, 16> CountedSaves(int file) {
    std::array<char, 16> counted = {};
    posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED); // from the server, not from memory
    if (pread(file, counted.data(), counted.size(), 24) < 0) counted = {};
    return counted;
}

// After a restart of the server an open file can't be locked until it was read. A save that has begun must fail then.
int Lock(int file, const struct flock& wanted) {
    struct flock lock = wanted;
    const int result = realControl(file, F_SETLK, &lock);
    if (result == 0 || errno == EACCES || errno == EAGAIN || wanted.l_type == F_WRLCK) return result;
    CountedSaves(file);
    lock = wanted;
    return realControl(file, F_SETLK, &lock);
}

int LockOnSMB(int file, const struct flock& wanted) {
    struct flock readers = wanted;
    readers.l_type = F_UNLCK;
    // Nobody comes between: whoever writes, or has written, still holds the bytes that let others in.
    if (wanted.l_type == F_UNLCK || IsReaders(wanted))
        for (const auto& [other, place] : files)
            if (place.IsSame(files[file]) && Lock(other, readers) != 0) return -1;
    if (wanted.l_type == F_UNLCK) {
        if (wanted.l_start != Readers) files[file].Saves.reset();
        return 0;
    }
    int result = Lock(file, wanted), reason = errno;
    if (result == 0 && wanted.l_type == F_WRLCK) {
        if (wanted.l_start == Reserved) files[file].Saves = CountedSaves(file);
        // The server has restarted, and others have saved since.
        const auto& saves = files[file].Saves;
        if (IsReaders(wanted) && saves && *saves != CountedSaves(file)) result = -1, reason = EIO;
    }
    if (result != 0 && IsReaders(wanted)) { // others still read
        readers.l_type = F_RDLCK;
        Lock(file, readers);
    }
    if (result == 0 && IsReaders(wanted) && wanted.l_type == F_RDLCK)
        LengthNow(file); // as a colleague has left it
    errno = reason;
    return result;
}

// A reader only asks whether somebody waits to write: it is the lock on the readers' bytes that keeps both apart.
int LockOnNFS(int file, const struct flock& wanted) {
    struct flock lock = wanted;
    const bool asks = wanted.l_type == F_RDLCK && wanted.l_start == Pending;
    const int result = realControl(file, asks ? F_GETLK : F_SETLK, &lock);
    if (!asks || result != 0 || lock.l_type == F_UNLCK) return result;
    errno = EAGAIN;
    return -1;
}

int Control(int file, int command, ...) {
    va_list rest;
    va_start(rest, command);
    void* argument = va_arg(rest, void*);
    va_end(rest);
    const auto found = files.find(file);
    const Server where = found == files.end() ? None : found->second.Where;
    auto& lock = *static_cast<struct flock*>(argument);
    if (where == SMB && command == F_SETLK) return LockOnSMB(file, lock);
    if (where == NFS && command == F_SETLK) return LockOnNFS(file, lock);
    // Linux finds out whether somebody saves by taking his lock for a moment. Two who ask at the same time must not take
    // each other for one who does: both would read what a crash has left half written. Shared locks don't meet.
    if (where == SMB && command == F_GETLK) lock.l_type = F_RDLCK;
    return realControl(file, command, argument);
}

template <class Call> void Replace(const char* name, Call*& real, Call* ours) {
    sqlite3_vfs* system = sqlite3_vfs_find("unix");
    real = reinterpret_cast<Call*>(system->xGetSystemCall(system, name));
    system->xSetSystemCall(system, name, reinterpret_cast<sqlite3_syscall_ptr>(ours));
}

} // namespace

void MindSharedFolders() {
    if (realControl) return;
    Replace("open", realOpen, Open);
    Replace("close", realClose, Close);
    Replace("fcntl", realControl, Control);
    Replace("stat", realStat, Stat);
    Replace("fstat", realFileStat, FileStat);
    Replace("unlink", realUnlink, Unlink);
    Replace("pwrite64", realWrite, Write);
}
#else
void MindSharedFolders() {}
#endif
