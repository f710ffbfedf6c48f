#include "game/data/Suits.h"

#include <algorithm>

#include "game/data/EquipmentRows.h"
#include "game/data/Looks.h"
#include "game/data/NumberTexts.h"
#include "game/data/Quality.h"
#include "game/data/RichText.h"
#include "game/data/Tables.h"
#include "game/data/Terms.h"

static constexpr Suit legendSuits[] = {
    // Title, suitId, equipId and achievementId, then the ids of the suit's items for these types:
    //                                  head top bottom weapon jewelry ring pet mount
    {"残月女神套装", 1, 200, 201, {17, 17, 17, 17, 0, 0, 17, 0}},
    {"女武神套装", 2, 201, 202, {14, 14, 14, 14, 0, 0, 0, 14}},
    {"黑骑士套装", 3, 202, 203, {16, 16, 16, 16, 0, 0, 0, 16}},
    {"歌者套装", 4, 203, 204, {19, 19, 19, 19, 19, 0, 0, 0}},
    {"旧王套装", 5, 204, 218, {22, 22, 22, 22, 0, 22, 0, 0}},
    {"初火套装", 6, 205, 219, {25, 25, 25, 25, 0, 0, 25, 0}},
};

static constexpr Suit normalSuits[] = {
    {"龙骑士套装", 0, 0, 205, {6, 6, 6, 6, 0, 0, 0, 0}},
    {"守望者套装", 0, 0, 206, {3, 3, 3, 3, 0, 0, 0, 0}},
    {"浪士套装", 0, 0, 207, {9, 9, 9, 9, 9, 0, 0, 0}},
    {"恶魔套装", 0, 0, 208, {10, 10, 10, 10, 0, 0, 0, 0}},
    {"星界旅者套装", 0, 0, 209, {13, 13, 13, 13, 0, 13, 0, 0}},
    {"先知套装", 0, 0, 210, {7, 7, 0, 7, 0, 7, 0, 0}},
    {"黯影套装", 0, 0, 211, {20, 20, 20, 20, 0, 20, 0, 0}},
    {"守卫套装", 0, 0, 220, {24, 24, 24, 24, 0, 0, 0, 0}},
    {"咸鱼套装", 0, 0, 212, {8, 8, 8, 5, 0, 0, 0, 0}},
    {"雷维套装", 0, 0, 213, {15, 15, 15, 15, 0, 0, 0, 0}},
    {"奈姬套装", 0, 0, 214, {0, 0, 0, 2, 0, 0, 0, 0}},
    {"巫师套装", 0, 0, 215, {5, 5, 0, 0, 5, 0, 0, 0}},
    {"龙牙套装", 0, 0, 216, {4, 4, 4, 4, 0, 0, 0, 0}},
    {"初始套装", 0, 0, 217, {0, 1, 1, 1, 0, 0, 0, 0}},
};

std::span<const Suit> LegendSuits() { return legendSuits; }
std::span<const Suit> NormalSuits() { return normalSuits; }

bool Suit::Contains(const LookItem& item) const {
    return item.id > 0 && itemIds.at(static_cast<std::size_t>(item.typeItem)) == item.id;
}

std::vector<LookItem> Suit::Items() const {
    std::vector<LookItem> items;
    for (int type = 0; type < itemSlotCount; ++type)
        if (itemIds[type]) items.push_back({.id = itemIds[type], .typeItem = ItemType(type)});
    return items;
}

static constexpr int minLegendaryLevel = 7;

const Suit* GetLegendSuit(const LookItem& item) {
    if (item.quality != Quality::Legendary) return nullptr;
    auto suit =
        std::ranges::find_if(legendSuits, [&](const Suit& suit) { return suit.Contains(item); });
    return suit == std::end(legendSuits) ? nullptr : suit;
}

// Returns the lowest level among the items of a suit, or 0 if the suit is not complete.
static int GetLevelOfCompleteSuit(const Suit& suit, auto&& items) {
    std::ptrdiff_t missingCount =
        std::ranges::count_if(suit.itemIds, [](int id) { return id > 0; });
    int lowest = LookMaxLevel;
    for (const LookItem& item : items) {
        if (!suit.Contains(item)) continue;
        --missingCount;
        lowest = std::min(lowest, GetLookLevel(item));
    }
    return missingCount > 0 ? 0 : lowest;
}

static std::vector<LookItem> ToItemList(const EquipLook& equipped) {
    std::vector<LookItem> items;
    for (const auto& item : equipped)
        if (item) items.push_back(*item);
    return items;
}

SuitState GetSuitActiveAndLevel(const LookItem& item, const EquipLook& equipped,
                                const std::vector<LookItem>* owned) {
    const Suit* suit = GetLegendSuit(item);
    if (!suit) return {};
    if (const int level = GetLevelOfCompleteSuit(*suit, ToItemList(equipped))) return {true, level};
    const int level = owned ? GetLevelOfCompleteSuit(*suit, *owned) : 0;
    return {false, level ? level : minLegendaryLevel};
}

AttrsWrapper::TextColumns GetSuitEffectAttrSpan(const Tables& tables, const LookItem& item,
                                                SuitState state, bool showsState) {
    const Suit* suit = GetLegendSuit(item);
    if (!suit) return {};
    const std::string level = std::to_string(state.level);
    std::string line = AttributeIcon(TextIcon::Ability) + tables.GetEquip(suit->equipId).cn;
    if (showsState) line += state.active ? "（" + level + " 级）" : "（待激活）";
    const std::string command =
        CommandSuitPrefix + ("_" + std::to_string(suit->equipId)) + "_" + level;
    return {line, AttributeLink(command, TextIcon::Explanation)};
}

static void ReplaceAll(std::string& text, const std::string& placeholder,
                       const std::string& value) {
    for (std::size_t position = 0; (position = text.find(placeholder, position)) != text.npos;
         position += value.size())
        text.replace(position, placeholder.size(), value);
}

std::optional<SuitText> GetSuitSkillText(const Tables& tables, int equipId, int level) {
    const EquipSuitMeta* values = tables.GetSuitEquip(equipId, level);
    if (!values) return {};
    const EquipData& skill = tables.GetEquip(equipId);
    const bool arePercentages = equipId == 201 || equipId == 203;
    const auto format = [=](float value) {
        return arePercentages ? PercentToDisplay(value * 100) : FloatToDisplay(value);
    };
    std::string content = skill.description;
    ReplaceAll(content, "{1}", format(values->value1));
    ReplaceAll(content, "{2}", format(values->value2));
    return SuitText{skill.cn + "（" + std::to_string(level) + " 级）",
                    ExpandTerms(content + "\n＊套装效果随对应装备的等级成长。")};
}

SuitInfo GetSuitInfoOfLooks(const Tables& tables, const EquipLook& equipped) {
    SuitInfo info;
    for (const Suit& suit : legendSuits) {
        const int level = GetLevelOfCompleteSuit(suit, ToItemList(equipped));
        const EquipSuitMeta* row = level ? tables.GetSuitEquip(suit.equipId, level) : nullptr;
        if (row) info = {true, suit.equipId, level, row->value1, row->value2};
    }
    return info;
}
