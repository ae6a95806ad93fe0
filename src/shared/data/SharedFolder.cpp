#include "shared/data/SharedFolder.h"

#include "shared/data/Files.h"
#include <QByteArray>
#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QtEndian>
#include <cerrno>
#include <cstdarg>
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace {

// SQLite comes to the routines below in these steps. Its locks lie at 1 GB, in a page that no database uses: Pending, Reserved
// and Readers.
//
//   reads    Lock      to read, Pending and Readers; gives Pending back
//            Stat      asks for a journal. If it holds something, and nobody has Reserved (Control), it is half a save.
//            FileStat  asks how long the file is
//   saves    Lock      to write, Reserved: others still read, but only one saves
//            Stat      asks whether the file was renamed
//            Open      the journal
//            Write     into the journal, what the file holds, and at last the 12 bytes with which it counts
//            Lock      to write, Pending, which keeps newcomers out, then Readers, as soon as all have gone
//            Write     into the file, the first page first
//            Unlink    the journal, which on a share only gets empty: from here on the save holds. One in several files has a
//                      mark, which their journals name. It goes first, and with it the save holds in all of them.
//            Truncate  the file, if it gets shorter
//   undoes   Lock      to write, Pending and Readers, but never Reserved. SQLite 3.41 and later leave out Pending.
//            Stat      asks for the journal again, then whether the file was renamed: its journal is that of others then
//            Open      the journal
//            Stat      asks for the mark, if the journal names one. Without it the save holds, and only the journal goes.
//            Truncate  the file, if it has got longer
//            Write     into the file, what the journal holds
//            Unlink    the journal
//   ends     Lock      from writing back to reading, then gives all back
//
// A save that fails is undone at once, under the locks that it has. If that fails too, the next one who reads undoes it.
//
// On a share three things can go wrong in between:
// - Others don't see the locks of this computer, nor it theirs, and have taken its user for gone (ShutOutAtOnce). He finds out
//   and saves nothing more: LookForOthers, IsShutOut.
// - A Windows server has forgotten the locks. The save fails, and the next one begins with new ones: HasLostLocks, OpenAnew.
//   An NFS server has given them to others: the save finds out before its journal counts and before its first page
//   (HaveOthersSaved), before its end (HaveOthersLocks) and before it is told (IsUndone). Whoever has lost his locks leaves
//   the journal alone, since it may be that of others by now. What is left of his own harms nobody: RemovePart.
// - What was on its way when a computer was cut off arrives after half of its save was undone. So whoever undoes it waits
//   before (MayStillGoOn) and counts many saves (ManySaves), by which the one who was cut off finds out (IsUndone).
//
// The program works with its files in one thread.
int (*realOpen)(const char*, int, int) = nullptr;
int (*realClose)(int) = nullptr;
int (*realControl)(int, int, ...) = nullptr;
int (*realStat)(const char*, struct stat*) = nullptr;
int (*realFileStat)(int, struct stat*) = nullptr;
int (*realUnlink)(const char*) = nullptr;
int (*realTruncate)(int, off_t) = nullptr;
ssize_t (*realWrite)(int, const void*, size_t, off_t) = nullptr;

enum Server { None, NFS, SMB }; // SMB: also a mount that keeps its locks to itself

// The first page counts the saves, in two places, and tells whose locks guard the database (Opening.cpp).
constexpr int CountAt = 24, SecondCountAt = 92, GuardAt = 68;
struct FirstPage {
    quint32 Count = 0, Guard = 0;
    bool IsLost = false; // others guard it since
    static FirstPage From(const uchar* page) {
        return {qFromBigEndian<quint32>(page + CountAt), qFromBigEndian<quint32>(page + GuardAt)};
    }
};

struct OpenFile {
    Server Where;
    dev_t Disk = 0;
    ino_t File = 0;
    QByteArray Name;
    int Flags = 0;
    int Connections = 0;                  // when it was opened
    bool Saves = false;                   // holds a lock to write
    bool Undoes = false;                  // took it for half a save of others
    bool Begins = false;                  // to save: nothing of it is in the database yet
    std::pair<qint64, quint32> Half = {}; // when the journal of half a save was last changed
    qint64 HalfSince = 0;                 // when it was first found so
    std::optional<FirstPage> First = {};  // what the first page of a database tells
    bool IsSame(const OpenFile& other) const { return Disk == other.Disk && File == other.File; }
};
// All databases, and the other files on a server. Some close last of all.
auto& files = *new std::map<int, OpenFile>;
struct Folder {
    Server Where = None;
    bool KeepsLocks = false; // to its mount
    bool IsDisk = false;     // of this computer: Linux always knows its present state
};
auto& folders = *new std::map<QByteArray, Folder>; // of all databases so far

// The bytes that SQLite locks
constexpr off_t Pending = 0x40000000, Reserved = Pending + 1, Readers = Pending + 2;

void ForgetWhatIsRead(int file, off_t size = 0) { // 0: all of it
    posix_fadvise(file, 0, size, POSIX_FADV_DONTNEED);
}

std::optional<FirstPage> ReadFirstPage(int file) {
    uchar page[SecondCountAt];
    if (pread(file, page, sizeof page, 0) != sizeof page) return {};
    return FirstPage::From(page);
}

QByteArray FolderOf(const char* name) {
    return {name, strrchr(name, '/') - name}; // SQLite gives whole paths
}

// A mount that keeps its locks to itself, or a share that this computer had open alone, doesn't notice what somebody saves
// who comes another way. He may even have taken this user for gone, and work in the books since. So the first page is read
// anew at the beginning of each save, before it is written, and when the last look was more than a second ago: whoever takes
// him for gone waits longer (ShutOutAtOnce). The clock goes on while the computer is asleep.
void LookForOthers(bool begins = false) {
    static time_t looked = 0;
    timespec now;
    clock_gettime(CLOCK_BOOTTIME, &now);
    if (!begins && now.tv_sec - looked <= 1) return;
    looked = now.tv_sec;
    for (auto& [file, open] : files) {
        if (!open.First) continue;
        const bool isOnDisk = folders[FolderOf(open.Name.constData())].IsDisk;
        if (!isOnDisk) ForgetWhatIsRead(file, 1 << 16); // Linux forgets only whole pages
        const FirstPage known = *open.First, present = ReadFirstPage(file).value_or(known);
        if (!isOnDisk && present.Count != known.Count) ForgetWhatIsRead(file);
        open.First = {open.Saves ? known.Count : present.Count, known.Guard,
                      known.IsLost || present.Guard != known.Guard};
    }
}

bool IsShutOut(bool begins = false) {
    LookForOthers(begins);
    return std::any_of(files.begin(), files.end(),
                       [](const auto& open) { return open.second.First && open.second.First->IsLost; });
}

// Where locks stay with the mount, what is written must leave this computer at once, as on a Windows share.
Folder FolderWith(int file, const char* name) {
    struct statfs system;
    if (fstatfs(file, &system) != 0) return {};
    const auto kind = quint32(system.f_type);
    const bool isSMB = kind == 0xff534d42 || kind == 0xfe534d42 || kind == 0x517b, isNFS = kind == 0x6969,
               isProgram = kind == 0x65735546;
    const bool keepsLocks =
        (isSMB || isNFS || isProgram) && !MountWithOwnLocks(QFile::decodeName(name)).isEmpty();
    return {isSMB || keepsLocks ? SMB : isNFS ? NFS : None, keepsLocks, IsOnOwnDisk(QFile::decodeName(name))};
}

// What others open too ends with ".mdb"; what is just being made, or copied, doesn't.
bool EndsWith(const char* name, const char* ending) {
    return QLatin1String(name).endsWith(QLatin1String(ending), Qt::CaseInsensitive);
}

bool IsOnServer(const char* name, const char* ending) {
    if (!EndsWith(name, ending)) return false;
    const auto folder = folders.find(FolderOf(name));
    return folder != folders.end() && folder->second.Where != None;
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

int Connections() {
    static int file = -1; // stays open, since each lock and each page asks
    char text[1000] = "";
    if (file < 0) file = open("/proc/fs/cifs/Stats", O_RDONLY | O_CLOEXEC);
    if (file < 0 || pread(file, text, sizeof text - 1, 0) < 0) return 0;
    const char* counted = strstr(text, " session "); // "2 session 4 share reconnects"
    while (counted && counted > text && isdigit(counted[-1])) --counted;
    return counted ? atoi(counted) : 0;
}

int Open(const char* name, int flags, int mode) {
    const int connections = Connections();
    int file = realOpen(name, flags, mode);
    // Only what may not be written is opened to read it. SQLite would do that after every error but EISDIR, and no save
    // would succeed then until the program ends, though the server has only restarted.
    if (file < 0 && errno != EACCES && errno != EPERM && errno != EROFS && errno != EINTR) errno = EISDIR;
    if (file < 0 && errno == EACCES && flags & O_CREAT && EndsWith(name, ".mdb-journal")) {
        if (realUnlink(name) == 0) // somebody has left it who can't share it
            file = realOpen(name, flags, mode);
        else
            errno = EACCES;
    }
    if (IsJournal(name)) {
        if (file >= 0 && folders[FolderOf(name)].Where == SMB) files[file] = {.Where = SMB, .Name = name};
        return file;
    }
    struct stat found;
    if (file < 0 || fstat(file, &found) != 0 || !S_ISREG(found.st_mode)) return file;
    const Folder folder = folders[FolderOf(name)] = FolderWith(file, name);
    const bool isDatabase = EndsWith(name, ".mdb");
    if (isDatabase || folder.Where != None)
        files[file] = {folder.Where, found.st_dev, found.st_ino, name, flags & ~O_CREAT, connections};
    if (isDatabase) files[file].First = ReadFirstPage(file).value_or(FirstPage());
    // A disk that turns reads the whole of it in a second, but single pages, as they are asked for, in minutes.
    if (isDatabase && folder.IsDisk)
        for (off_t at = 0; at < found.st_size; at += 1 << 17) // Linux takes no more at once
            posix_fadvise(file, at, 1 << 17, POSIX_FADV_WILLNEED);
    return file;
}

int Close(int file) {
    files.erase(file);
    return realClose(file);
}

qint64 LengthNow(int file, const char* name = "") { // -1: it can't be told
    struct statx found;
    return statx(file, name, AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_SIZE, &found) == 0
               ? qint64(found.stx_size)
               : -1;
}

// A colleague may have undone what was written so far, and work on. The rest must not go into his books: the save fails, in
// all its files.
bool HasLostLocks() {
    return std::any_of(files.begin(), files.end(), [](const auto& open) {
        const OpenFile& own = open.second;
        return own.Saves && own.Where == SMB && own.Connections != Connections();
    });
}

// By others, who have undone the save. While this program has the journal open, Linux keeps its former length.
bool IsEmptied(const QByteArray& journal) {
    const int file = realOpen(journal.constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW, 0);
    if (file < 0) return false;
    ForgetWhatIsRead(file);
    char first = 0;
    const ssize_t length = pread(file, &first, 1, 0);
    realClose(file);
    return length >= 0 && first == 0;
}

int Fail() {
    for (const auto& [file, open] : files) {
        if (open.Saves) fsync(file); // before it is undone, not when Linux finds the time
        ForgetWhatIsRead(file);      // a colleague has changed it
        const bool isCutOff = open.Saves && open.First && !open.Begins && HasLostLocks();
        MayHaveOverwritten = MayHaveOverwritten || (isCutOff && IsEmptied(open.Name + "-journal"));
    }
    errno = EIO;
    return -1;
}

bool Remove(const char* name) { // a journal only gets empty
    if (!IsJournal(name)) return realUnlink(name) == 0 || errno == ENOENT;
    const int file = realOpen(name, O_WRONLY | O_CLOEXEC | O_NOFOLLOW, 0);
    if (file < 0) return errno == ENOENT; // somebody has tidied up: the save holds without it
    const bool isEmpty = ftruncate(file, 0) == 0 || LengthNow(file) == 0;
    const int reason = errno;
    if (isEmpty) fsync(file);
    realClose(file);
    errno = reason;
    return isEmpty;
}

// Whoever undoes half a save counts many: so its owner finds out, whatever was saved since, and nobody takes what he has read
// of it for the present books.
constexpr quint32 ManySaves = 1 << 16;

// An NFS server gives the locks of somebody who was cut off to others, who may have saved since. Linux then reads nothing for
// him.
bool HaveOthersSaved() {
    return std::any_of(files.begin(), files.end(), [](const auto& open) {
        const auto& [file, own] = open;
        return own.Saves && own.Begins && own.First &&
               ReadFirstPage(file).value_or(FirstPage()).Count != own.First->Count;
    });
}

ssize_t Write(int file, const void* from, size_t size, off_t to) {
    const auto found = files.find(file);
    const bool isFirst = to == 0 && found != files.end() && found->second.First;
    const bool isWhole =
        to == 0 && found == files.end() && size == 12; // a journal, which counts from here on
    if (IsShutOut(isFirst || isWhole) || (isWhole && HaveOthersSaved())) return Fail();
    if (found == files.end()) return realWrite(file, from, size, to);
    OpenFile& own = found->second;
    if (HasLostLocks() || (own.Begins && HaveOthersSaved())) return Fail();
    own.Begins = false;
    std::vector<uchar> first;
    if (isFirst && own.Undoes) {
        const auto* page = static_cast<const uchar*>(from);
        first.assign(page, page + size);
        for (const int at : {CountAt, SecondCountAt})
            qToBigEndian(qFromBigEndian<quint32>(&first[at]) + ManySaves, &first[at]);
        from = first.data();
    }
    if (isFirst) own.First = FirstPage::From(static_cast<const uchar*>(from));
    const ssize_t result = realWrite(file, from, size, to);
    if (own.Where == SMB) // else it may leave this computer much later
        sync_file_range(file, to, off_t(size), SYNC_FILE_RANGE_WRITE);
    return result;
}

// What may not be cut off stays: a save holds by now, or has written nothing, and an undo fails with its next step.
int Truncate(int file, off_t size) {
    const bool stays = files.contains(file) && (files[file].Begins || HasLostLocks());
    return IsShutOut() || stays ? 0 : realTruncate(file, size);
}

// Whoever was cut off from an NFS server may have lost his locks to somebody who is undoing his save, or saves. The journal is
// his then.
bool HaveOthersLocks() {
    return std::any_of(files.begin(), files.end(), [](const auto& open) {
        const auto& [file, own] = open;
        struct flock lock = {F_RDLCK, SEEK_SET, Pending, 512, 0};
        return own.Saves && own.Where == NFS && realControl(file, F_GETLK, &lock) == 0 &&
               lock.l_type != F_UNLCK;
    });
}

bool IsUndone() {
    return std::any_of(files.begin(), files.end(), [](const auto& open) {
        const auto& [file, own] = open;
        if (!own.Saves || !own.First) return false;
        ForgetWhatIsRead(file, 1 << 16);
        std::optional<FirstPage> present = ReadFirstPage(file);
        if (!present) present = ReadFirstPage(file); // the first one may still fail
        if (!present) {                              // after lost locks (NFS), until they are given back
            struct flock all = {F_UNLCK, SEEK_SET, 0, 0, 0};
            realControl(file, F_SETLK, &all);
            present = ReadFirstPage(file);
        }
        return !present || present->Count - own.First->Count >= ManySaves / 2;
    });
}

// With this a save holds. When the answer of the server gets lost, it is asked again, so that nobody hears of a failure
// that was none.
int Unlink(const char* name) {
    if (IsShutOut()) return Fail();
    // A save in several files has its mark beside the first one, also when another one lies on a server.
    const bool isOnServer =
        IsOnServer(name, "") || std::any_of(files.begin(), files.end(), [](const auto& open) {
            return open.second.Saves && open.second.Where != None;
        });
    if (!isOnServer) return realUnlink(name);
    if (HasLostLocks() || HaveOthersLocks()) return Fail();
    const bool isSMB = folders[FolderOf(name)].Where == SMB; // an NFS server forgets locks without a word
    for (int tries = 0; tries < 3; ++tries) {
        if (!Remove(name)) continue;
        if ((isSMB && !HasLostLocks()) || !IsUndone()) return 0;
        // The mark of a save in several files comes back: while it is there, the others are undone too.
        if (!IsJournal(name)) realClose(realOpen(name, O_WRONLY | O_CREAT | O_CLOEXEC, 0660));
        return Fail();
    }
    return -1;
}

// Whether somebody has renamed books that are open here. SQLite asks for their name before each save, and before it plays
// back a journal, which is that of the others then. This computer may remember a former answer: by NFS until it looks at
// the folder, on a Windows share as long as it has them open alone. There it can't open them once more.
// Where locks stay with the mount, they belong to the program: it would lose them in the midst of a save if it opened the
// books once more and closed them.
bool AreRenamed(const char* books) {
    const QByteArray name = FolderOf(books);
    if (const Folder& folder = folders[name]; folder.Where == NFS || folder.KeepsLocks) {
        LookAnew(QFile::decodeName(name));
    } else if (const int file = realOpen(books, O_RDONLY | O_CLOEXEC, 0); file >= 0) {
        realClose(file);
    } else if (errno == EINVAL) {
        return true;
    }
    struct stat found;
    return realStat(books, &found) == 0 && std::any_of(files.begin(), files.end(), [&](const auto& open) {
               return open.second.Name == books && open.second.File != found.st_ino;
           });
}

int Stat(const char* name, struct stat* found) {
    LookForOthers(); // SQLite comes here before it asks whether others have saved
    // No file here has a "-wal", and each read would ask the server.
    if (IsOnServer(name, ".mdb-wal") || (IsOnServer(name, ".mdb") && AreRenamed(name))) {
        errno = ENOENT;
        return -1;
    }
    if (!IsJournal(name)) return realStat(name, found);
    qint64 length = LengthNow(AT_FDCWD, name);
    if (length < 0 && errno == ENOENT) {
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

// A server that has restarted has forgotten the locks of an open file. Linux hasn't: it takes others beside them without
// asking, demands all of them again at any time, and fails to give them back. So the file is closed and opened anew under
// the same number. Until that works "/" has that number, where nothing can be read or written.
void OpenAnew(int file) {
    OpenFile& known = files[file];
    const int connections = Connections();
    for (const auto& [name, flags] : {std::pair("/", O_PATH), {known.Name.constData(), known.Flags}}) {
        const int fresh = realOpen(name, flags | O_CLOEXEC, 0);
        known.Connections = fresh < 0 ? -1 : connections; // the next lock tries again
        if (fresh < 0) continue;
        dup3(fresh, file, O_CLOEXEC);
        realClose(fresh);
    }
    ForgetWhatIsRead(file);
}

// Half a save stays until what its owner had on its way has arrived. SQLite asks again until then.
bool MayStillGoOn(OpenFile& books) {
    struct statx journal;
    if (statx(AT_FDCWD, (books.Name + "-journal").constData(), AT_STATX_FORCE_SYNC, STATX_MTIME, &journal) !=
        0)
        return errno != ENOENT; // else that save has just ended
    const std::pair half(qint64(journal.stx_mtime.tv_sec), journal.stx_mtime.tv_nsec);
    if (folders[FolderOf(books.Name.constData())].IsDisk &&
        half.first * 1000 + half.second / 1'000'000 <= AllThereUntil)
        return false;
    const qint64 now = QDeadlineTimer::current().deadline();
    if (std::exchange(books.Half, half) != half) books.HalfSince = now;
    return now - books.HalfSince < 1000 * SecondsForTheRest;
}

// A journal is whole before its save writes the first page. What was still on its way of one when its owner was cut off can
// arrive after others have saved. There is nothing to undo then, but SQLite would cut the books to their former length.
void RemovePart(const QByteArray& journal) {
    const int file = realOpen(journal.constData(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW, 0);
    if (file < 0) return;
    ForgetWhatIsRead(file);
    uchar header[28]; // tells at 8 how many pages follow, at 20 where they begin, and at 24 how long each is
    const bool isRead = pread(file, header, sizeof header, 0) == sizeof header;
    const qint64 length = LengthNow(file);
    realClose(file);
    const auto number = [&](int at) { return qint64(qFromBigEndian<qint32>(header + at)); };
    if (isRead && length >= 0 && length < number(20) + number(8) * (number(24) + 8))
        Remove(journal.constData());
}

int LockOnSMB(int file, const struct flock& wanted) {
    OpenFile& own = files[file];
    const bool gives = wanted.l_type == F_UNLCK, reads = wanted.l_type == F_RDLCK,
               isForReaders = wanted.l_start == Readers;
    bool areLost = std::any_of(files.begin(), files.end(), [&, now = Connections()](const auto& other) {
        return other.second.IsSame(own) &&
               other.second.Connections != now; // SQLite locks once for all of them
    });
    if (areLost && wanted.l_type == F_WRLCK) return Fail();
    struct flock lock = wanted;
    lock.l_type = F_UNLCK;
    // Nobody comes between: whoever writes, or has written, still holds the bytes that let others in.
    if (areLost || gives || isForReaders)
        for (const auto& [other, place] : files)
            if (place.IsSame(own) && (areLost || realControl(other, F_SETLK, &lock) != 0)) {
                OpenAnew(other);
                areLost = true;
            }
    if (gives) {
        // SQLite gives back this byte alone when it has just begun to read, and with the next one after a save.
        if (!areLost || wanted.l_start != Pending || wanted.l_len > 1) return 0;
        lock = {F_RDLCK, SEEK_SET, Readers, 510, 0};
        return realControl(file, F_SETLK, &lock);
    }
    lock = wanted;
    const int result = realControl(file, F_SETLK, &lock), reason = errno;
    if (reads && own.Saves) return result; // after a save
    if (isForReaders && reads) {
        LengthNow(file); // as a colleague has left it
        if (result == 0 && own.Connections != Connections()) return LockOnSMB(file, wanted);
    } else if (isForReaders && result != 0) { // others still read
        lock = wanted;
        lock.l_type = F_RDLCK;
        realControl(file, F_SETLK, &lock);
    }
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

int Lock(int file, struct flock& wanted) {
    const auto found = files.find(file);
    if (found == files.end()) return realControl(file, F_SETLK, &wanted);
    OpenFile& own = found->second;
    const bool writes = wanted.l_type == F_WRLCK, undoes = writes && wanted.l_start != Reserved && !own.Saves;
    if (undoes && wanted.l_start == Readers) { // SQLite 3.41 and later don't keep newcomers out before
        struct flock newcomers = {F_WRLCK, SEEK_SET, Pending, 1, 0};
        if (Lock(file, newcomers) != 0) return -1;
        if (Lock(file, wanted) == 0) return 0;
        const int reason = errno;
        newcomers.l_type = F_UNLCK;
        Lock(file, newcomers);
        errno = reason;
        return -1;
    }
    if (writes && wanted.l_start == Reserved && IsShutOut(true)) return Fail();
    if (undoes && MayStillGoOn(own)) {
        usleep(100'000); // else SQLite may give up before
        errno = EAGAIN;
        return -1;
    }
    const int result = own.Where == SMB   ? LockOnSMB(file, wanted)
                       : own.Where == NFS ? LockOnNFS(file, wanted)
                                          : realControl(file, F_SETLK, &wanted);
    // To go back from writing to reading never fails: SQLite would take a save that holds for one that doesn't, and write
    // the next ones without any lock. Here nobody reads on after a save.
    if (wanted.l_type == F_RDLCK && own.Saves) return 0;
    if (wanted.l_type == F_UNLCK) own.Saves = false;
    if (writes && result == 0 && !std::exchange(own.Saves, true)) {
        own.Undoes = undoes;
        own.Begins = !undoes;
    }
    if (writes && result == 0 && own.Undoes && wanted.l_start == Readers) RemovePart(own.Name + "-journal");
    return result;
}

int Control(int file, int command, ...) {
    va_list rest;
    va_start(rest, command);
    auto* lock = va_arg(rest, struct flock*); // SQLite asks for nothing else here
    va_end(rest);
    if (command == F_SETLK) return Lock(file, *lock);
    // Linux finds out whether somebody saves by taking his lock for a moment. Two who ask at the same time must not take
    // each other for one who does: both would read what a crash has left half written. Shared locks don't meet.
    if (const auto found = files.find(file);
        command == F_GETLK && found != files.end() && found->second.Where == SMB)
        lock->l_type = F_RDLCK;
    return realControl(file, command, lock);
}

template <class Call> bool Replace(const char* name, Call*& real, Call* ours) {
    sqlite3_vfs* system = sqlite3_vfs_find("unix");
    const sqlite3_syscall_ptr former = system->xGetSystemCall(system, name);
    if (!former) return false;
    real = reinterpret_cast<Call*>(former);
    return system->xSetSystemCall(system, name, reinterpret_cast<sqlite3_syscall_ptr>(ours)) == SQLITE_OK;
}

// All or none: they need each other.
bool ReplaceAll() {
    const bool writes = Replace("pwrite64", realWrite, Write); // SQLite is built to use one of the two
    const bool isWhole = (Replace("pwrite", realWrite, Write) || writes) && Replace("open", realOpen, Open) &&
                         Replace("close", realClose, Close) && Replace("fcntl", realControl, Control) &&
                         Replace("stat", realStat, Stat) && Replace("fstat", realFileStat, FileStat) &&
                         Replace("unlink", realUnlink, Unlink) &&
                         Replace("ftruncate", realTruncate, Truncate);
    sqlite3_vfs* system = sqlite3_vfs_find("unix");
    if (!isWhole) system->xSetSystemCall(system, nullptr, nullptr); // all as they were
    return isWhole;
}

// As Linux has it, whatever was asked for: NFS 4 ignores "nolock".
struct Mount {
    explicit Mount(const QString& folder) {
        struct stat found;
        if (stat(QFile::encodeName(folder).constData(), &found) != 0) return;
        const QString number = QStringLiteral("%1:%2").arg(major(found.st_dev)).arg(minor(found.st_dev));
        for (const QString& mount : ReadLines(QStringLiteral("/proc/self/mountinfo"))) {
            const QStringList fields =
                mount.split(u' '); // "36 35 0:57 / /srv/books rw - cifs //server/books rw,nobrl"
            if (fields.value(2) != number) continue;
            Number = number;
            Kind = fields.value(fields.indexOf(u"-", 6) + 1);
            Options = fields.last().split(u',');
            return;
        }
    }
    bool Is(const char* kind) const { return Kind.startsWith(QLatin1String(kind)); }
    bool Has(const char* option) const { return Options.contains(QLatin1String(option)); }

    QString Number, Kind;
    QStringList Options;
};

} // namespace

int ConnectionsToServers() {
    return Connections();
}

bool IsUndoing() {
    return std::any_of(files.begin(), files.end(),
                       [](const auto& open) { return open.second.Saves && open.second.Undoes; });
}

bool IsOnOwnDisk(const QString& file) {
    const QByteArray name = QFile::encodeName(file);
    struct stat found;
    struct statfs system;
    if (stat(name.constData(), &found) != 0 || statfs(name.constData(), &system) != 0) return false;
    // What is no device may get its files from elsewhere, as mergerfs does. These don't: btrfs, bcachefs, ZFS, a container's
    // disk (overlay) and what lies in memory (tmpfs).
    constexpr quint32 own[] = {0x9123683e, 0xca451a4e, 0x2fc12fc1, 0x794c7630, 0x1021994};
    return major(found.st_dev) != 0 || std::ranges::find(own, quint32(system.f_type)) != std::end(own);
}

void ShutOutAtOnce(const QString& books, int guard) {
    const int file = open(QFile::encodeName(books).constData(), O_RDWR | O_CLOEXEC | O_NOFOLLOW);
    if (file < 0) return;
    ForgetWhatIsRead(file, 1 << 16); // the rest of the page is his
    constexpr int NumberAt = 60;     // of the books (BeginAnew): it tells him why he can't save
    uchar numbers[GuardAt + 4 - NumberAt];
    if (pread(file, numbers, sizeof numbers, NumberAt) == sizeof numbers) {
        for (const int at : {NumberAt, GuardAt}) qToBigEndian(guard, &numbers[at - NumberAt]);
        if (pwrite(file, numbers, sizeof numbers, NumberAt) == sizeof numbers && fsync(file) == 0)
            sleep(SecondsForTheRest);
    }
    close(file);
}

QString MountWithOwnLocks(const QString& folder) {
    const Mount mount(folder);
    const bool isProgram =
        mount.Is("fuse") && !mount.Is("fuseblk") && !mount.Is("fuse.mergerfs") && !mount.Is("fuse.ceph");
    return isProgram || mount.Has("nobrl") || mount.Has("local_lock=all") || mount.Has("local_lock=posix")
               ? mount.Number
               : QString();
}

QString WayTo(const QString& folder) {
    const Mount mount(folder);
    if (!mount.Is("cifs") && !mount.Is("smb3")) return QStringLiteral("other");
    return mount.Has("nolease") ? QString() : LeasedSMB;
}

void MindSharedFolders(const QString& file) {
    static const bool areMinded = ReplaceAll();
    const QString folder = QFileInfo(file).absolutePath();
    if (areMinded || !QFileInfo::exists(folder) || IsOnOwnDisk(folder)) return;
    throw DatabaseError(
        SQLITE_CANTOPEN,
        QStringLiteral("%1 is in a shared folder, where this computer can't save safely since SQLite was "
                       "updated to %2.\n\nPlease have the administrator put back the former version "
                       "(package libsqlite3-0).")
            .arg(QDir::toNativeSeparators(file), QLatin1String(sqlite3_libversion())));
}
