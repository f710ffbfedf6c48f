#pragma once
#include <string_view>

// Returns whether the game may open a link. Only https pages are allowed, and pages of the game
// server even without https.
bool IsWebLink(std::string_view address, std::string_view gameServerUrl);
