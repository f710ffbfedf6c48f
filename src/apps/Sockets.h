#pragma once
#include <sys/resource.h>

#include <algorithm>

// Raises the soft limit of open files, because each player and each battle needs a socket.
inline void RaiseOpenSocketLimit() {
    constexpr rlim_t desiredLimit = 262'144;
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    limit.rlim_cur = std::max(limit.rlim_cur, std::min(limit.rlim_max, desiredLimit));
    setrlimit(RLIMIT_NOFILE, &limit);
}
