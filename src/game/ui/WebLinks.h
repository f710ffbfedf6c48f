#pragma once
#include <string_view>

// Links come from texts of the game server and of players. Only pages of the web may be opened:
// encrypted ones, and those of the game server itself, which may be this machine's.
bool IsWebLink(std::string_view address, std::string_view gameServer);
