#pragma once
#include <filesystem>

// Installs signal handlers that append a report to the file if this process crashes: the signal and
// a backtrace. Some function names in the backtrace are mangled; c++filt makes them readable.
void InstallCrashHandler(const std::filesystem::path& file);
