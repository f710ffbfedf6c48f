#pragma once
#include <sys/resource.h>

// Lowers the priority of the calling thread, so that it does not slow down the threads that run
// frames. On Linux, setpriority changes only the calling thread, not the whole process.
inline void LowerThreadPriority() { setpriority(PRIO_PROCESS, 0, 10); }
