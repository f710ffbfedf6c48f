#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "engine/core/Crashes.h"
#include "engine/core/Files.h"
#include "tests/TestFolder.h"

[[gnu::noinline]] static void BreakHere(volatile int* nowhere) { *nowhere = 1; }

TEST_CASE("a crash leaves a file that names the functions it happened in") {
    const TestFolder folder;
    const std::filesystem::path file = folder.path / "Crashes.txt";
    const pid_t child = fork();
    if (child == 0) {
        ReportCrashes(file);
        BreakHere(nullptr);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    CHECK(WIFSIGNALED(status));
    const std::string report = GetFileContent(file);
    CHECK(report.find("signal 11") != report.npos);
    CHECK(report.find("BreakHere") != report.npos);
}
