#pragma once
#include <filesystem>

// Installs signal handlers that report a crash of this process: the signal and a backtrace. They
// print the report to standard error, and append it to the file if there is one. Some function
// names in the backtrace are mangled; c++filt makes them readable.
void InstallCrashHandler(const std::filesystem::path& file = {});
