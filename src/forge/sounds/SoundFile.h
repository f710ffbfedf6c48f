#pragma once
#include <filesystem>
#include <string>

#include "forge/sounds/Wave.h"

Wave ReadSound(const std::filesystem::path& file);  // WAV, FLAC or OGG of any rate

// As OGG Vorbis of a quality from 0 to 1, with a note to whoever plays it.
void WriteSound(const std::filesystem::path& file, const Wave& wave, double quality,
                const std::string& comment = {});
