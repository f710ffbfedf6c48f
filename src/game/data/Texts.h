#pragma once
#include <string_view>

class SensitiveWords;

// What players write for others to see, as long as the phone's own fields let it be.
struct TextRule {
    std::size_t maxLength;     // characters
    std::size_t maxLines = 1;  // with those that only break
    bool isName = false;       // not empty, without blanks and what could pass for markup
};
constexpr TextRule nickname{.maxLength = 16, .isName = true},
    guildName{.maxLength = 32, .isName = true};
constexpr TextRule chatLine{.maxLength = 100}, longText{.maxLength = 100, .maxLines = 8};

// Whether others would read one of the words, whatever nobody sees stands between its letters.
bool ContainsSensitiveWord(const SensitiveWords& words, std::string_view text);

// Only in letters that phones can show, nothing hidden, and none of the words that nobody may
// write.
bool IsAllowed(const SensitiveWords& words, std::string_view text, TextRule rule);
