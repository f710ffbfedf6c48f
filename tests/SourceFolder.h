#pragma once
#include <filesystem>

// Returns the root folder of the repository.
std::filesystem::path SourceFolder();
