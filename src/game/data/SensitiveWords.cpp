#include "game/data/SensitiveWords.h"

SensitiveWords::SensitiveWords(const std::vector<std::string>& words) {
    for (const std::string& word : words) {
        std::size_t node = 0;
        for (char byte : word) {
            auto [next, isNew] = nodes[node].next.try_emplace(byte, nodes.size());
            node = next->second;
            if (isNew) nodes.emplace_back();
        }
        if (node != 0) nodes[node].isEnd = true;
    }
}

std::size_t SensitiveWords::SensitiveWordsLength(std::string_view text,
                                                 std::size_t beginIndex) const {
    std::size_t length = 0, node = 0;
    for (std::size_t i = beginIndex; i < text.size(); ++i) {
        auto next = nodes[node].next.find(text[i]);
        if (next == nodes[node].next.end()) break;
        node = next->second;
        if (nodes[node].isEnd) length = i + 1 - beginIndex;
    }
    return length;
}

bool SensitiveWords::StringCheck(std::string_view text) const {
    for (std::size_t i = 0; i < text.size(); ++i)
        if (SensitiveWordsLength(text, i) > 0) return true;
    return false;
}
