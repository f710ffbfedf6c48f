#include <cctype>
#include <map>

#include "engine/core/Unicode.h"
#include "forge/tables/TableWriter.h"

// Returns all words for which a pattern stands: 卖号 and 买号 for [卖买]号.
static std::vector<std::u32string> ExpandPattern(const TableSourceLine& line,
                                                 std::u32string_view pattern) {
    std::vector<std::u32string> spellings{U""};
    while (!pattern.empty()) {
        std::u32string_view letters = pattern.substr(0, 1);
        std::size_t length = 1;
        if (letters == U"[") {
            const std::size_t end = pattern.find(U']');
            if (end == pattern.npos || end == 1)
                line.ThrowCellError(0, "\"[\" must be followed by characters and \"]\"");
            letters = pattern.substr(1, end - 1);
            length = end + 1;
        }
        pattern.remove_prefix(length);
        std::vector<std::u32string> longer;
        for (const std::u32string& prefix : spellings)
            for (const char32_t letter : letters) longer.push_back(prefix + letter);
        spellings = std::move(longer);
    }
    return spellings;
}

static std::u32string ToUpperCase(std::u32string word) {
    for (char32_t& letter : word)
        if (letter < 128) letter = char32_t(std::toupper(int(letter)));
    return word;
}

static std::u32string ToTraditionalChinese(std::u32string word) {
    constexpr std::u32string_view simplified =
        U"挂练账帐号卖买维电报码银钱赚贷赌场网药贩鸦枪弹军约阴乱恋强骚货贱妈吗马爷杂种废残"
        U"脑杀习泽东邓锦涛温宝独台纳兰国组织轮圣门会传发实验证内领费肤个黄视频图儿处养龟专"
        U"帮乐动级肾体诱换袭扑抠钻诉说鸡头荡秽进别听过烧农楼员戏统开带价装备币转扫红书机给"
        U"单职结鸟笔";
    constexpr std::u32string_view traditional =
        U"掛練賬帳號賣買維電報碼銀錢賺貸賭場網藥販鴉槍彈軍約陰亂戀強騷貨賤媽嗎馬爺雜種廢殘"
        U"腦殺習澤東鄧錦濤溫寶獨臺納蘭國組織輪聖門會傳發實驗證內領費膚個黃視頻圖兒處養龜專"
        U"幫樂動級腎體誘換襲撲摳鑽訴說雞頭蕩穢進別聽過燒農樓員戲統開帶價裝備幣轉掃紅書機給"
        U"單職結鳥筆";
    static_assert(simplified.size() == traditional.size());
    for (char32_t& letter : word)
        if (const std::size_t at = simplified.find(letter); at != simplified.npos)
            letter = traditional[at];
    return word;
}

static std::u32string InsertBetween(const std::u32string& word, char32_t separator) {
    std::u32string spread;
    for (const char32_t letter : word) {
        if (!spread.empty()) spread += separator;
        spread += letter;
    }
    return spread;
}

void AddBarredWordTable(const std::filesystem::path& folder, TableWriters& tables) {
    TableWriter& table = tables.emplace_back("Sensi", "Words");
    const std::vector<TableSourceLine> lines = ReadTableSource(folder / "Sensi.txt");
    // Sorted, because the game would otherwise have to sort thousands of words when it starts.
    std::map<std::u32string, const TableSourceLine*> linesByWord;
    for (std::size_t i = 1; i < lines.size(); ++i)
        for (const std::string& pattern : lines[i].SplitCell(0))
            for (const std::u32string& word : ExpandPattern(lines[i], DecodeUtf8(pattern)))
                for (const std::u32string& cased :
                     {word, ToUpperCase(word), ToTraditionalChinese(word)}) {
                    linesByWord.emplace(cased, &lines[i]);
                    for (const char32_t separator : std::u32string_view(U" \u3000.·*-_"))
                        linesByWord.emplace(InsertBetween(cased, separator), &lines[i]);
                }
    for (const auto& [word, line] : linesByWord) table.AddRow(*line, {EncodeUtf8(word)});
}
