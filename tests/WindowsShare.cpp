/*
 * Takes over the two calls by which files are renamed, so that a test can make a renaming fail,
 * lose its target or end the process while Now is set.
 */
#include "WindowsShare.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <string_view>
#include <sys/syscall.h>
#include <unistd.h>
#include <utility>

// The functions below take the place of the system's own, for the libraries too.
extern "C" {
int renameat2(int from, const char* file, int to, const char* name, unsigned flags) noexcept {
    if (WindowsShare::Now) {
        // Taken out before it is called, so that a renaming it makes itself doesn't start it
        // again.
        if (const auto meanwhile = std::exchange(WindowsShare::Meanwhile, {})) meanwhile();
        if (flags & ~unsigned(RENAME_NOREPLACE)) {
            errno = EINVAL;
            return -1;
        }
        if (WindowsShare::Kept && std::string_view(file).ends_with(WindowsShare::Kept)) {
            errno = EBUSY;
            return -1;
        }
        // With 2, the third renaming ends the program; the default of -1 just counts further down.
        if (WindowsShare::Left-- == 0) _exit(0);
        if (!(flags & RENAME_NOREPLACE) && unlinkat(to, name, 0) == 0) {
            errno = EACCES;
            return -1;
        }
    }
    return int(syscall(SYS_renameat2, from, file, to, name, flags));
}
int rename(const char* file, const char* name) noexcept {
    return renameat2(AT_FDCWD, file, AT_FDCWD, name, 0);
}
}
