#pragma once

#include <csignal>

#include <sys/resource.h>

// While it lives, no file of this process and of its children can grow beyond the size, as if the disk were full.
class FullDisk {
public:
    explicit FullDisk(rlim_t size) : signalBefore_(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit full{size, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, signalBefore_);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    void (*signalBefore_)(int);
    rlimit before_{};
};
