#pragma once
#include <filesystem>
#include <string>
#include <string_view>

// The whole file. Throws ContentError when it cannot be read.
std::string GetFileContent(const std::filesystem::path& file);

// Puts the text in place of what the file held, as one step that a crash cannot halve. It is on
// disk when this returns, and only its owner may read it. Throws std::system_error.
void WriteOwnFile(const std::filesystem::path& file, std::string_view text);
