#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lasts, no file of this program grows beyond that size.
class FullDisk {
public:
    explicit FullDisk(rlim_t size) : former(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &own);
        const rlimit full{size, own.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &own);
        std::signal(SIGXFSZ, former);
    }

private:
    void (*const former)(int);
    rlimit own;
};
