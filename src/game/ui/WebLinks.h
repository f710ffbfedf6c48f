#pragma once
#include <string_view>

// Returns whether the game may open a link. Links are part of texts from the game server and from
// players, so only https pages and pages of the game server are allowed. The game server may be
// without https, because it can run on this machine.
bool IsWebLink(std::string_view address, std::string_view gameServerUrl);
