#pragma once
#include <filesystem>

// Returns the root folder of the project's sources, for tests that read source files.
std::filesystem::path SourceFolder();
