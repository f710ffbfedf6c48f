#include "game/data/SensitiveWords.h"

#include <algorithm>

SensitiveWords::SensitiveWords(std::vector<std::string> all) : words(std::move(all)) {
    std::erase(words, "");
    std::ranges::sort(words);
}

// Byte by byte, the text leaves fewer of the words that begin like it.
std::size_t SensitiveWords::SensitiveWordsLength(std::string_view text,
                                                 std::size_t beginIndex) const {
    std::ranges::subrange left(words);
    std::size_t longest = 0;
    for (std::size_t length = 0; beginIndex + length < text.size() && !left.empty(); ++length) {
        const auto byteOf = [length](const std::string& word) {
            return length < word.size() ? int(std::uint8_t(word[length])) : -1;
        };
        left = std::ranges::equal_range(left, int(std::uint8_t(text[beginIndex + length])), {},
                                        byteOf);
        if (!left.empty() && left.front().size() == length + 1) longest = length + 1;
    }
    return longest;
}

bool SensitiveWords::StringCheck(std::string_view text) const {
    for (std::size_t i = 0; i < text.size(); ++i)
        if (SensitiveWordsLength(text, i) > 0) return true;
    return false;
}

std::string FaultOfName(std::string_view kind, std::string_view name, const SensitiveWords& words) {
    const std::string its(kind);
    if (name.find(' ') != name.npos) return its + "里有空格……";
    if (name.find_first_of("<>/@\\") != name.npos) return its + "不能包含特殊字符……";
    if (name.empty()) return its + "不能是空的……";
    return words.StringCheck(name) ? "内容提交失败，请重试。" : "";
}
