// Works around a bug in llvmpipe, the software driver of Mesa (seen in version 22.3.6). The driver
// destroys the mutex of a batch of draw calls as soon as the batch is finished. On a busy machine,
// a worker thread of the driver may still hold this mutex, and corrupts the heap when it unlocks
// it. So while this driver is in use, destroying a mutex waits for the thread that holds it.
//
// This file can be deleted when a new version of the driver no longer destroys locked mutexes. With
// LogLevel::Debug, a window logs on closing if the workaround was needed. To check it, run more
// work than the machine has cores.
#include "engine/screen/DriverMutexFix.h"

#include <GLES3/gl3.h>

#include <atomic>
#include <string_view>

static std::atomic<bool> isFixActive = false;
static std::atomic<int> delayedMutexCount = 0;

void InstallDriverMutexFix() {
    const std::string_view driver(reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
    if (driver.find("llvmpipe") != driver.npos) isFixActive = true;
}
int CountDelayedMutexes() { return delayedMutexCount; }

#ifdef __GLIBC__
#include <dlfcn.h>
#include <pthread.h>
#include <unistd.h>

#include <ctime>

// Replaces the function of the C library, so that the driver calls this one.
extern "C" int pthread_mutex_destroy(pthread_mutex_t* mutex) noexcept {
    static const auto destroy =
        reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_NEXT, "pthread_mutex_destroy"));
    if (!isFixActive || mutex->__data.__owner == gettid()) return destroy(mutex);
    if (pthread_mutex_trylock(mutex) == 0) {
        pthread_mutex_unlock(mutex);
    } else {
        ++delayedMutexCount;
        const timespec deadline{.tv_sec = std::time(nullptr) + 10};
        if (pthread_mutex_timedlock(mutex, &deadline) == 0) pthread_mutex_unlock(mutex);
    }
    return destroy(mutex);
}
#endif
