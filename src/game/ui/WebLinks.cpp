#include "game/ui/WebLinks.h"

#include <algorithm>

bool IsWebLink(std::string_view address, std::string_view gameServer) {
    // A web address consists of printable ASCII characters without spaces, quotes, backslashes and
    // angle brackets.
    const bool isClean = std::ranges::all_of(address, [](unsigned char letter) {
        return letter > ' ' && letter < 127 && letter != '"' && letter != '\\' && letter != '<' &&
               letter != '>';
    });
    if (!isClean) return false;
    constexpr std::string_view https = "https://";
    if (address.starts_with(https)) return address.size() > https.size();
    if (gameServer.empty() || !address.starts_with(gameServer)) return false;
    return address.size() == gameServer.size() || address[gameServer.size()] == '/';
}
