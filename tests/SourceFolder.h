#pragma once
#include <filesystem>

// The project's own folder, for tests that read what developers write.
std::filesystem::path SourceFolder();
