#include "game/data/Texts.h"

#include <algorithm>

#include "engine/core/Letters.h"
#include "game/data/SensitiveWords.h"

bool ShowsBarredWord(const SensitiveWords& words, std::string_view text) {
    return words.StringCheck(VisibleName(text));
}

bool IsAllowed(const SensitiveWords& words, std::string_view text, TextRule rule) {
    const std::u32string characters = ToCharacters(text);
    if (characters.size() > rule.most) return false;
    if (std::size_t(std::ranges::count(characters, U'\n')) >= rule.lines) return false;
    for (const char32_t c : characters)
        if (c != U'\n' && (IsHiddenMark(c) || !IsShown(c))) return false;
    if (rule.isName && (text.find_first_of(" <>/@\\") != text.npos || IsMisleadingName(text)))
        return false;
    return !ShowsBarredWord(words, text);
}
