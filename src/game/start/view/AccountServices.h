#pragma once
#include <filesystem>
#include <string>

#include "engine/core/App.h"

// Provides services that use the game server, such as the player's account, guild and photos.
// If `serverAddress` is empty, the address is taken from the settings. Downloaded photos are cached
// below `folder`.
void AddAccountServices(App& app, std::string serverAddress, const std::filesystem::path& folder);
