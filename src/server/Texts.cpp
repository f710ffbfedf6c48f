#include "server/Texts.h"

static std::size_t CharactersOf(std::string_view text) {
    return std::ranges::count_if(text, [](char byte) { return (byte & 0xC0) != 0x80; });
}

bool IsAllowed(const GameServer& server, std::string_view text, TextRule rule) {
    if (CharactersOf(text) > rule.most) return false;
    if (rule.isName && (text.empty() || text.find_first_of(" <>/@\\") != text.npos)) return false;
    return !server.sensitiveWords.StringCheck(text);
}
