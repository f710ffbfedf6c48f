#pragma once
#include <filesystem>

// Installs signal handlers that report a crash of this process: the signal and a backtrace. They
// print the report to standard error, and also append it to `file` unless this path is empty. Some
// function names in the backtrace are mangled; c++filt makes them readable.
void InstallCrashHandler(const std::filesystem::path& file = {});
