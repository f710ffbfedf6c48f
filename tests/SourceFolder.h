#pragma once
#include <filesystem>

// Returns the root folder of the project's sources.
std::filesystem::path SourceFolder();
