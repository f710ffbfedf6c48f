#pragma once
#include <string_view>

class SensitiveWords;

// What players write for others to see, as long as the phone's own fields let it be.
struct TextRule {
    std::size_t most;       // characters
    std::size_t lines = 1;  // with those that only break
    bool isName = false;    // not empty, without blanks and what could pass for markup
};
constexpr TextRule nickname{.most = 16, .isName = true}, guildName{.most = 32, .isName = true};
constexpr TextRule chatLine{.most = 100}, longText{.most = 100, .lines = 8};

// Whether others would read one of the words, whatever nobody sees stands between its letters.
bool ShowsBarredWord(const SensitiveWords& words, std::string_view text);

// Only in letters that phones can show, nothing hidden, and none of the words that nobody may
// write.
bool IsAllowed(const SensitiveWords& words, std::string_view text, TextRule rule);
