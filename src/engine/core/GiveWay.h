#pragma once
#include <sys/resource.h>

// What this thread does can wait a moment: those that play frames come first. Linux gives each
// thread a priority of its own.
inline void GiveWay() { setpriority(PRIO_PROCESS, 0, 10); }
