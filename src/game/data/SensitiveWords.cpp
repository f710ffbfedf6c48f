#include "game/data/SensitiveWords.h"

#include <algorithm>
#include <iterator>

#include "engine/core/Unicode.h"
#include "game/data/Texts.h"

SensitiveWords::SensitiveWords(std::vector<std::string> forbiddenWords)
    : words(std::move(forbiddenWords)) {
    std::erase(words, "");
    if (!std::ranges::is_sorted(words)) std::ranges::sort(words);
}

// The list is sorted, so all words that start with the same bytes are next to each other. Each byte
// of the text reduces this range.
std::size_t SensitiveWords::SensitiveWordsLength(std::string_view text,
                                                 std::size_t beginIndex) const {
    std::ranges::subrange candidates(words);
    std::size_t longest = 0;
    for (std::size_t length = 0; beginIndex + length < text.size() && !candidates.empty();
         ++length) {
        const auto byteAt = [length](const std::string& word) {
            return length < word.size() ? int(std::uint8_t(word[length])) : -1;
        };
        candidates = std::ranges::equal_range(
            candidates, int(std::uint8_t(text[beginIndex + length])), {}, byteAt);
        if (!candidates.empty() && candidates.front().size() == length + 1) longest = length + 1;
    }
    return longest;
}

bool SensitiveWords::StringCheck(std::string_view text) const {
    for (std::size_t i = 0; i < text.size(); ++i)
        if (SensitiveWordsLength(text, i) > 0) return true;
    return false;
}

// Returns whether a character looks like another one. This applies to parts of Chinese characters,
// to the combining dots of kana, and to characters that exist twice for old encodings.
static bool IsLookalikeCharacter(char32_t c) {
    return (0x2e80 <= c && c <= 0x2fdf) || c == 0x3099 || c == 0x309a ||
           (0xf900 <= c && c <= 0xfaff) || (0x2f800 <= c && c <= 0x2fa1f);
}
static bool IsChinese(char32_t c) { return 0x3400 <= c && c <= 0x9fff; }

bool IsMisleadingName(std::string_view name) {
    const std::u32string characters = DecodeUtf8(name);
    if (IsBlank(name) || std::ranges::any_of(characters, IsLookalikeCharacter)) return true;
    std::u32string chinese;
    std::ranges::copy_if(characters, std::back_inserter(chinese), IsChinese);
    constexpr std::u32string_view staffTitles[] = {U"官方",   U"客服",     U"管理员",
                                                   U"管理員", U"工作人员", U"工作人員"};
    // These words are only forbidden as the first Chinese characters of a name, because 生态系统
    // (ecosystem) is allowed.
    constexpr std::u32string_view staffPrefixes[] = {U"系统", U"系統"};
    return std::ranges::any_of(staffTitles,
                               [&](auto word) { return chinese.find(word) != chinese.npos; }) ||
           std::ranges::any_of(staffPrefixes, [&](auto word) { return chinese.starts_with(word); });
}

std::string FindNameError(std::string_view fieldName, std::string_view name,
                          const SensitiveWords& words) {
    const std::string prefix(fieldName);
    if (name.find(' ') != name.npos) return prefix + "里有空格……";
    if (name.find_first_of("<>/@\\") != name.npos) return prefix + "不能包含特殊字符……";
    if (name.empty()) return prefix + "不能是空的……";
    return ContainsSensitiveWord(words, name) || IsMisleadingName(name) ? "内容提交失败，请重试。"
                                                                        : "";
}
