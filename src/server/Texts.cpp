#include "server/Texts.h"

#include "engine/core/Letters.h"

bool IsAllowed(const GameServer& server, std::string_view text, TextRule rule) {
    const std::u32string characters = ToCharacters(text);
    if (characters.size() > rule.most) return false;
    for (const char32_t c : characters) {
        const bool isLineEnd = c == U'\n' && !rule.isName;
        if (!isLineEnd && (IsHiddenMark(c) || !IsShown(c))) return false;
    }
    if (rule.isName && (text.find_first_of(" <>/@\\") != text.npos || IsMisleadingName(text)))
        return false;
    return !server.sensitiveWords.StringCheck(text);
}
