#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <thread>

#include "engine/core/Crashes.h"
#include "engine/core/Files.h"
#include "tests/TestFolder.h"

[[gnu::noinline]] static void BreakHere() {
    volatile int* volatile nowhere = nullptr;
    *nowhere = 1;
}

// Frees memory twice while another thread allocates. The allocator then aborts while it holds its
// lock: a crash handler that allocates memory would deadlock.
[[gnu::noinline]] static void BreakMemory() {
    std::thread([] {
        while (true) {
            void* volatile some = std::malloc(1);
            std::free(some);
        }
    }).detach();
    constexpr std::size_t large = 5000;
    void* volatile first = std::malloc(large);
    void* volatile second = std::malloc(large);
    std::free(first);
    std::free(first);
    std::free(second);
}

TEST_CASE("after a crash, a file contains the signal and the names of the running functions") {
    const struct {
        void (*crash)();
        const char *signalName, *crashFunctionName;
    } crashes[] = {{BreakHere, "signal 11", "BreakHere"}, {BreakMemory, "signal 6", "BreakMemory"}};
    for (const auto& [crash, signalName, crashFunctionName] : crashes) {
        CAPTURE(crashFunctionName);
        const TestFolder folder;
        const std::filesystem::path file = folder.path / "Crashes.txt";
        const pid_t child = fork();
        if (child == 0) {
            InstallCrashHandler(file);
            crash();
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        CHECK(WIFSIGNALED(status));
        const std::string report = GetFileContent(file);
        CHECK(report.find(signalName) != report.npos);
        CHECK(report.find(crashFunctionName) != report.npos);
    }
}
