#pragma once
#include <filesystem>
#include <string>

#include "forge/sounds/Wave.h"

// Reads a WAV, FLAC or OGG file with any sample rate.
Wave ReadSound(const std::filesystem::path& file);

// Writes an OGG Vorbis file. `quality` is 0 to 1. `comment` is a text that is stored in the file.
void WriteSound(const std::filesystem::path& file, const Wave& wave, double quality,
                const std::string& comment = {});
