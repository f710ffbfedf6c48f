#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/records/Record.h"

struct SensiData {  // a row of the table Sensi: a word that players must not use
    std::string words;
    RECORD(SensiData, words)
};

// Finds forbidden words. To check a text by a player, call ContainsSensitiveWord.
class SensitiveWords {
public:
    explicit SensitiveWords(std::vector<std::string> forbiddenWords);

    bool StringCheck(std::string_view text) const;
    // Returns the length in bytes of the longest forbidden word that starts at this index; 0 if
    // there is none.
    std::size_t SensitiveWordsLength(std::string_view text, std::size_t beginIndex) const;

private:
    std::vector<std::string> words;  // sorted
};

// Returns whether a name is invisible, uses characters that look like others, or could be taken for
// the name of the game's staff.
bool IsMisleadingName(std::string_view name);

// Returns an error text for a name that a player has chosen, or an empty text if it is allowed.
// Most error texts start with `fieldName`, for example 昵称 (nickname).
std::string FindNameError(std::string_view fieldName, std::string_view name,
                          const SensitiveWords& words);
