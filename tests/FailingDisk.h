#pragma once

#include <sqlite3.h>
#include <string>

// A disk that cannot read one file a number of times, as a loose cable or a network does. SQLite takes such a
// failure for damage.
class FailingDisk {
public:
    FailingDisk(const std::string& file, int failures) {
        named = file;
        left = failures;
        real = sqlite3_vfs_find(nullptr);
        failing = *real;
        failing.zName = "failing";
        failing.xOpen = Open;
        sqlite3_vfs_register(&failing, 1);
    }
    ~FailingDisk() { sqlite3_vfs_unregister(&failing); } // close its files before
    int Left() const { return left; }

private:
    static int Open(sqlite3_vfs*, const char* name, sqlite3_file* file, int flags, int* given) {
        const int code = real->xOpen(real, name, file, flags, given);
        if (code != SQLITE_OK || !name || named != name) return code;
        methods = *file->pMethods;
        read = methods.xRead;
        methods.xRead = Read;
        file->pMethods = &methods;
        return code;
    }
    static int Read(sqlite3_file* file, void* to, int size, sqlite3_int64 from) {
        if (from == 0 || left == 0) return read(file, to, size, from); // the beginning can be read
        --left;
        return SQLITE_IOERR_CORRUPTFS;
    }

    static inline std::string named;
    static inline int left = 0;
    static inline sqlite3_vfs* real = nullptr;
    static inline sqlite3_vfs failing;
    static inline sqlite3_io_methods methods;
    static inline int (*read)(sqlite3_file*, void*, int, sqlite3_int64) = nullptr;
};
