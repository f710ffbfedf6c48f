#pragma once
#include <sys/resource.h>

#include <csignal>

// Simulates a full disk while it exists: files cannot grow beyond `maxFileBytes`.
class FullDisk {
public:
    explicit FullDisk(rlim_t maxFileBytes = 0) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &previousLimit);
        const rlimit limit{maxFileBytes, previousLimit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &previousLimit); }

private:
    rlimit previousLimit{};
};
