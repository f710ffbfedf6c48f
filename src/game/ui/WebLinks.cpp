#include "game/ui/WebLinks.h"

#include <algorithm>

bool IsWebLink(std::string_view address, std::string_view gameServerUrl) {
    const bool hasValidCharacters = std::ranges::all_of(address, [](unsigned char character) {
        return character > ' ' && character < 127 && character != '"' && character != '\\' &&
               character != '<' && character != '>';
    });
    if (!hasValidCharacters) return false;
    constexpr std::string_view https = "https://";
    if (address.starts_with(https)) return address.size() > https.size();
    if (gameServerUrl.empty() || !address.starts_with(gameServerUrl)) return false;
    return address.size() == gameServerUrl.size() || address[gameServerUrl.size()] == '/';
}
