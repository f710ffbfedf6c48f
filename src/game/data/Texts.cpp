#include "game/data/Texts.h"

#include <algorithm>

#include "engine/core/Unicode.h"
#include "game/data/SensitiveWords.h"

bool ContainsSensitiveWord(const SensitiveWords& words, std::string_view text) {
    return words.StringCheck(NormalizeName(text));
}

bool IsAllowedText(const SensitiveWords& words, std::string_view text, TextRule rule) {
    const std::u32string characters = DecodeUtf8(text);
    if (characters.size() > rule.maxLength) return false;
    if (std::size_t(std::ranges::count(characters, U'\n')) >= rule.maxLines) return false;
    for (const char32_t c : characters)
        if (c != U'\n' && (IsInvisibleCharacter(c) || !IsDisplayableCharacter(c))) return false;
    if (rule.isPlayerOrGuildName &&
        (text.find_first_of(" <>/@\\") != text.npos || IsMisleadingName(text)))
        return false;
    return !ContainsSensitiveWord(words, text);
}
