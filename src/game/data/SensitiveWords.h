#pragma once
#include <string>
#include <string_view>
#include <vector>

// Finds words that players may not write, in texts that others will read.
class SensitiveWords {
public:
    explicit SensitiveWords(std::vector<std::string> all);

    bool StringCheck(std::string_view text) const;  // true when it holds one of them
    // Of the longest that starts at a place, in bytes; 0 without one.
    std::size_t SensitiveWordsLength(std::string_view text, std::size_t beginIndex) const;

private:
    std::vector<std::string> words;  // in order
};

// It shows nothing, or could pass for the makers of this game.
bool IsMisleadingName(std::string_view name);

// What is wrong with a name that a player has chosen, or nothing. `kind` begins the sentence.
std::string FindNameError(std::string_view kind, std::string_view name,
                          const SensitiveWords& words);
