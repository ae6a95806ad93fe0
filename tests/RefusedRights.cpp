#include "RefusedRights.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// The functions below take the place of the system's own, for the libraries too.

static int Change(long call, long file, const void* path, mode_t rights) {
    if (!RefusedRights::Now)
        return int(path ? syscall(call, file, path, rights) : syscall(call, file, rights));
    errno = EPERM;
    return -1;
}

extern "C" {
int fchmod(int file, mode_t rights) noexcept {
    return Change(SYS_fchmod, file, nullptr, rights);
}
int fchmodat(int folder, const char* path, mode_t rights, int) noexcept {
    return Change(SYS_fchmodat, folder, path, rights);
}
int chmod(const char* path, mode_t rights) noexcept {
    return fchmodat(AT_FDCWD, path, rights, 0);
}
}
