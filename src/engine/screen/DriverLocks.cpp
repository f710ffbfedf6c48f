// Mesa's driver llvmpipe, of version 22.3.6 for one, frees the lock of a batch as soon as the batch
// counts as drawn. On a busy machine its last worker may still hold it, and then damages the heap
// as it lets go. So where that driver draws, a lock that another thread holds ends only when that
// thread has let go.
//
// This file can go once a new version frees no lock too early: each window logs at its end how many
// were kept. Try it with more work than the machine has cores, such as `bench client` beside a
// build.
#include "engine/screen/DriverLocks.h"

#include <GLES3/gl3.h>

#include <atomic>
#include <string_view>

static std::atomic<bool> keepsLocks = false;
static std::atomic<int> kept = 0;

void InstallDriverMutexFix() {
    const std::string_view driver(reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
    if (driver.find("llvmpipe") != driver.npos) keepsLocks = true;
}
int CountDelayedMutexes() { return kept; }

#ifdef __GLIBC__
#include <dlfcn.h>
#include <pthread.h>
#include <unistd.h>

#include <ctime>

extern "C" int pthread_mutex_destroy(pthread_mutex_t* lock) noexcept {
    static const auto destroy =
        reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_NEXT, "pthread_mutex_destroy"));
    if (!keepsLocks || lock->__data.__owner == gettid()) return destroy(lock);
    if (pthread_mutex_trylock(lock) == 0) {
        pthread_mutex_unlock(lock);
    } else {
        ++kept;
        const timespec latest{.tv_sec = std::time(nullptr) + 10};
        if (pthread_mutex_timedlock(lock, &latest) == 0) pthread_mutex_unlock(lock);
    }
    return destroy(lock);
}
#endif
