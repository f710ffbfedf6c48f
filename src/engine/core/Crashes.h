#pragma once
#include <filesystem>

// From then on, whatever breaks this process is added to that file: the signal, and where in the
// program it was, with the names of functions as the linker knows them (c++filt reads them).
void ReportCrashes(const std::filesystem::path& file);
