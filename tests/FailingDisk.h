#pragma once

#include <sqlite3.h>
#include <string>

// A disk that cannot read one file a number of times, or write it, as a loose cable or a network does. SQLite takes a
// failure to read for damage.
class FailingDisk {
public:
    enum Failure { Reading, Writing };
    FailingDisk(const std::string& file, int failures, Failure when = Reading) {
        named = file;
        fails = when;
        left = failures;
        real = sqlite3_vfs_find(nullptr);
        failing = *real;
        failing.zName = "failing";
        failing.xOpen = Open;
        sqlite3_vfs_register(&failing, 1);
    }
    ~FailingDisk() { sqlite3_vfs_unregister(&failing); } // close its files before
    int Left() const { return left; }
    static void Fail(int times) { left = times; }

private:
    static int Open(sqlite3_vfs*, const char* name, sqlite3_file* file, int flags, int* given) {
        const int code = real->xOpen(real, name, file, flags, given);
        if (code != SQLITE_OK || !name || named != name) return code;
        methods = *file->pMethods;
        read = methods.xRead;
        write = methods.xWrite;
        if (fails == Reading)
            methods.xRead = Read;
        else
            methods.xWrite = Write;
        file->pMethods = &methods;
        return code;
    }
    static int Read(sqlite3_file* file, void* to, int size, sqlite3_int64 from) {
        if (from == 0 || left == 0) return read(file, to, size, from); // the beginning can be read
        --left;
        return SQLITE_IOERR_CORRUPTFS;
    }

    static int Write(sqlite3_file* file, const void* from, int size, sqlite3_int64 to) {
        if (left == 0) return write(file, from, size, to);
        --left;
        return SQLITE_IOERR_WRITE;
    }

    static inline std::string named;
    static inline Failure fails = Reading;
    static inline int left = 0;
    static inline sqlite3_vfs* real = nullptr;
    static inline sqlite3_vfs failing;
    static inline sqlite3_io_methods methods;
    static inline int (*read)(sqlite3_file*, void*, int, sqlite3_int64) = nullptr;
    static inline int (*write)(sqlite3_file*, const void*, int, sqlite3_int64) = nullptr;
};
