#include "forge/tables/Festival.h"

#include "forge/tables/Source.h"

template <class Enum>
static Enum ParseEnum(const TableSourceLine& line, const std::string& word) {
    for (const records::Enumerator& known : records::enumeratorsOf<Enum>)
        if (known.name == word) return static_cast<Enum>(known.value);
    line.ThrowCellError(0, "\"" + word + "\" is unknown");
}

static void ReadFestivalGift(const TableSourceLine& line, const Tables& tables,
                             PromotionItem& item) {
    const std::vector<std::string> words = line.SplitCell(0);
    item.type = ParseEnum<PromotionType>(line, words[0]);
    if (item.type == PromotionType::PromotionTypeAchievement) {
        item.achievement = line.ToInteger(0, line.SplitCell(0, 2)[1]);
        if (!tables.GetAchievementById(item.achievement))
            line.ThrowCellError(0, "the game has no achievement with this number");
    } else if (item.type == PromotionType::PromotionSpecifiedLookItem) {
        item.itemType = ParseEnum<ItemType>(line, line.SplitCell(0, 3)[1]);
        item.itemId = line.ToInteger(0, words[2]);
        if (!tables.GetLook(item.itemId, item.itemType))
            line.ThrowCellError(0, "the game has no item with this number");
    }
}

PromotionActivity ReadFestival(const std::filesystem::path& file, const Tables& tables) {
    const std::vector<TableSourceLine> lines = ReadTableSource(file);
    PromotionActivity festival{.id = lines.at(0).ToInteger(0, lines[0][0]), .title = lines[0][1]};
    for (std::size_t i = 1; i < lines.size(); ++i) {
        const TableSourceLine& line = lines[i];
        PromotionItem& item =
            festival.promotions.emplace_back(PromotionItem{.id = static_cast<std::int32_t>(i),
                                                           .activityId = festival.id,
                                                           .title = line[1],
                                                           .desc = line[2],
                                                           .icon = line[3],
                                                           .button = line[4]});
        ReadFestivalGift(line, tables, item);
        if (line.cells.size() == 5) continue;
        for (const std::string& word : line.SplitCell(5))
            item.tagText += (item.tagText.empty() ? "" : "\n") + word;
    }
    return festival;
}
