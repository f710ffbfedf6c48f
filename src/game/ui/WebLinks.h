#pragma once
#include <string_view>

// Returns whether the game may open a link. Most links are sent by the game server, so only https
// pages and pages of the game server itself are allowed. The game server may be without https,
// because it can run on the same machine as the client.
bool IsWebLink(std::string_view address, std::string_view gameServerUrl);
