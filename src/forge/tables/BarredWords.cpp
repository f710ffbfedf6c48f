#include <algorithm>
#include <cctype>

#include "engine/core/Letters.h"
#include "forge/tables/Sheet.h"

// All that a pattern such as [卖买]号 stands for.
static std::vector<std::u32string> Spellings(const SourceLine& line, std::u32string_view pattern) {
    std::vector<std::u32string> spellings{U""};
    while (!pattern.empty()) {
        std::u32string_view letters = pattern.substr(0, 1);
        std::size_t length = 1;
        if (letters == U"[") {
            const std::size_t end = pattern.find(U']');
            if (end == pattern.npos || end == 1) line.Fail(0, "[ needs letters and ]");
            letters = pattern.substr(1, end - 1);
            length = end + 1;
        }
        pattern.remove_prefix(length);
        std::vector<std::u32string> longer;
        for (const std::u32string& begun : spellings)
            for (const char32_t letter : letters) longer.push_back(begun + letter);
        spellings = std::move(longer);
    }
    return spellings;
}

static std::u32string InCapitals(std::u32string word) {
    for (char32_t& letter : word)
        if (letter < 128) letter = char32_t(std::toupper(int(letter)));
    return word;
}

static std::u32string Spread(const std::u32string& word, char32_t between) {
    std::u32string spread;
    for (const char32_t letter : word) {
        if (!spread.empty()) spread += between;
        spread += letter;
    }
    return spread;
}

void AddBarredWords(const std::filesystem::path& folder, Sheets& sheets) {
    Sheet& sheet = sheets.emplace_back("Sensi", "Words");
    const std::vector<SourceLine> lines = ReadSource(folder / "Sensi.txt");
    for (std::size_t i = 1; i < lines.size(); ++i) {
        std::vector<std::u32string> all;
        for (const std::string& pattern : lines[i].Words(0))
            for (const std::u32string& word : Spellings(lines[i], ToCharacters(pattern)))
                for (const std::u32string& cased : {word, InCapitals(word)}) {
                    all.push_back(cased);
                    for (const char32_t between : std::u32string_view(U" .*-_"))
                        all.push_back(Spread(cased, between));
                }
        std::ranges::sort(all);
        const auto twice = std::ranges::unique(all);
        all.erase(twice.begin(), twice.end());
        for (const std::u32string& word : all) sheet.Add(lines[i], {FromCharacters(word)});
    }
}
