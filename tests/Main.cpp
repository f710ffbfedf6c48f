#define DOCTEST_CONFIG_IMPLEMENT
#include <doctest/doctest.h>

#include "engine/core/Crashes.h"
#include "tests/SourceFolder.h"

std::filesystem::path SourceFolder() { return SOURCES; }

int main(int argumentCount, char** arguments) {
#if !__has_feature(address_sanitizer)  // the sanitizer prints a better report
    InstallCrashHandler();
#endif
    return doctest::Context(argumentCount, arguments).run();
}
