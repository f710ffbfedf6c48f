#pragma once
#include <filesystem>
#include <string>

#include "engine/core/App.h"

// Gives a phone its way to the game server, with the player's account and pictures. Without an
// address, it is that of the settings. Pictures from the web are kept below `folder`.
void ProvideAccount(App& app, std::string server, const std::filesystem::path& folder);
