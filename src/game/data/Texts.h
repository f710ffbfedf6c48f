#pragma once
#include <string_view>

class SensitiveWords;

// Limits for a text that players write for others.
struct TextRule {
    std::size_t maxLength;     // characters
    std::size_t maxLines = 1;  // includes empty lines
    // Whether the stricter rules for names apply: the text must also not look empty or like a name
    // of the game's staff, and must not contain spaces, the characters <>/@\ or characters that
    // imitate others.
    bool isPlayerOrGuildName = false;
};
constexpr TextRule nicknameRule{.maxLength = 16, .isPlayerOrGuildName = true},
    guildNameRule{.maxLength = 32, .isPlayerOrGuildName = true};
constexpr TextRule chatMessageRule{.maxLength = 100}, longTextRule{.maxLength = 100, .maxLines = 8};

// Returns whether a text contains a forbidden word. Ignores characters between its letters that
// NormalizeName removes, such as tone marks, but not all invisible characters.
bool ContainsSensitiveWord(const SensitiveWords& words, std::string_view text);

// Returns whether a text keeps the limits, consists of visible characters that phones can display,
// and contains no forbidden word.
bool IsAllowedText(const SensitiveWords& words, std::string_view text, TextRule rule);
