#include "game/achievements/AchievementRules.h"

#include <algorithm>

#include "game/data/LevelRows.h"
#include "game/data/StructItem.h"
#include "game/data/Suits.h"
#include "game/data/Tables.h"

static bool HasMedalsForLevel(const Tables& tables, int level, int medal) {
    const MedalData* row = tables.GetMedalByLevel(level).second;
    return row && medal >= row->medal;
}

static bool OwnsSuit(const Suit& suit, const std::vector<StructItem>& items) {
    return std::ranges::all_of(suit.Items(), [&](const LookItem& suitItem) {
        return std::ranges::any_of(items, [&](const StructItem& item) {
            return item.itemId == suitItem.id && item.type == suitItem.typeItem;
        });
    });
}

bool HasEarnedAchievement(const Tables& tables, int achievementId, int medal,
                          const std::vector<StructItem>& items) {
    constexpr int firstLevel = 100, lastLevel = 105, allItemsId = 200, allItemsCount = 84;
    if (achievementId >= firstLevel && achievementId <= lastLevel)
        return HasMedalsForLevel(tables, (achievementId - firstLevel + 1) * 5, medal);
    if (achievementId == allItemsId) return items.size() >= allItemsCount;
    for (const auto suits : {LegendSuits(), NormalSuits()})
        for (const Suit& suit : suits)
            if (suit.achievementId == achievementId) return OwnsSuit(suit, items);
    return false;
}
