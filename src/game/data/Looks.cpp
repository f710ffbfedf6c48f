#include "game/data/Looks.h"

#include <algorithm>

#include "game/data/EnemyRows.h"
#include "game/data/EquipmentRows.h"
#include "game/data/Gems.h"
#include "game/data/LookItem.h"
#include "game/data/Quality.h"
#include "game/data/Tables.h"

static constexpr int copiesForPlain[] = {
    1,    3,    7,    13,   23,   43,   93,   193,  293,  393,  493,  593,  793,  993,  1193,
    1393, 1593, 1793, 1993, 2193, 2393, 2593, 2793, 2993, 3193, 3393, 3593, 3793, 3993, 4193};
static constexpr int copiesForRare[] = {1,   3,   7,   13,  23,  43,  63,  83,  103, 123,
                                        173, 223, 273, 323, 373, 423, 473, 523, 573, 623,
                                        673, 723, 773, 823, 873, 923, 973, 1023};
static constexpr int copiesForEpic[] = {1,   3,   7,   13,  19,  25,  31,  37,  43,
                                        63,  83,  103, 123, 143, 168, 193, 218, 243,
                                        268, 293, 318, 343, 368, 393, 418, 443};
static constexpr int copiesForLegendary[] = {1,  3,  5,  7,  9,  11, 13, 15, 17, 19, 21, 23,
                                             25, 27, 29, 31, 33, 35, 37, 39, 41, 43, 45, 47};

std::span<const int> GetCopiesForLevels(int quality) {
    switch (quality) {
        case 1:
            return copiesForPlain;
        case 2:
            return copiesForRare;
        case 3:
            return copiesForEpic;
        case 4:
            return copiesForLegendary;
        default:
            return {};
    }
}

static int CountReachedLevels(std::span<const int> copiesForLevels, int count) {
    return static_cast<int>(std::ranges::upper_bound(copiesForLevels, count) -
                            copiesForLevels.begin());
}

// Items of higher quality start at a higher level.
static int CalculateItemLevel(int reachedLevelCount, int quality) {
    return std::min(LookMaxLevel, 2 * quality - 1 + std::max(reachedLevelCount - 1, 0));
}

int GetLookLevel(const LookItem& item) {
    const std::span<const int> copiesForLevels = GetCopiesForLevels(item.quality);
    if (copiesForLevels.empty()) return 0;
    return CalculateItemLevel(CountReachedLevels(copiesForLevels, item.count), item.quality);
}

LookLevel CountToLevel(int count, int quality) {
    const std::span<const int> copiesForLevels = GetCopiesForLevels(quality);
    if (copiesForLevels.empty()) return {};
    const int reachedLevelCount = CountReachedLevels(copiesForLevels, count);
    const int level = CalculateItemLevel(reachedLevelCount, quality);
    // The progress bar counts the copies that were collected since the item reached its current
    // level. An item without copies has the same empty bar as an item with one copy.
    const int step = std::clamp(reachedLevelCount, 1, static_cast<int>(copiesForLevels.size()) - 1);
    const int copiesInStep = copiesForLevels[step] - copiesForLevels[step - 1];
    if (level == LookMaxLevel) return {level, copiesInStep, copiesInStep};
    return {level,
            std::max(count - (reachedLevelCount ? copiesForLevels[reachedLevelCount - 1] : 0), 0),
            copiesInStep};
}

std::string GetImageUri(const LookItem& item) {
    static constexpr const char* names[] = {"head",    "top",  "bottom", "weapon",
                                            "jewelry", "ring", "pet",    "mount"};
    const auto type = static_cast<std::size_t>(item.typeItem);
    return type < itemSlotCount ? names[type] + std::to_string(item.id) : "";
}

LookItem FillInQuality(const Tables& tables, LookItem item) {
    const LookMeta* row = tables.GetLook(item.id, item.typeItem);
    item.quality = row ? row->quality : 0;
    return item;
}

const LookScoreMeta* GetLookScore(const Tables& tables, const LookItem& item) {
    return tables.GetLookScore(item.quality, GetLookLevel(item), item.typeItem);
}

static float GetAttributeGrowthFactor(const Tables& tables, int quality, int playerLevel) {
    if (quality < Quality::Epic) return 1;
    const GrowthData& growth = tables.GetGrowth(playerLevel);
    return quality == Quality::Epic ? growth.growthPurple : growth.growthOrange;
}

AttrsWrapper GetAttrsWrapper(const Tables& tables, const LookItem& item, int playerLevel) {
    const LookMeta* row = tables.GetLook(item.id, GetLookLevel(item), item.typeItem);
    if (!row) return {};
    AttrsWrapper total(*row, GetAttributeGrowthFactor(tables, row->quality, playerLevel));
    for (std::int32_t gem : item.attachGems)
        if (const GemMeta* row = tables.FindGem(gem)) total.Add(AttrsWrapper(*row));
    return total;
}

std::optional<LookFacade> ToLookFacade(const Tables& tables, const LookItem& item, bool myself,
                                       int playerLevel) {
    const LookMeta* row = tables.GetLook(item.id, LookStoryLevel, item.typeItem);
    if (!row) return {};
    LookItem itemWithQuality = item;
    itemWithQuality.quality = row->quality;

    LookFacade facade{
        .title = row->title,
        .story = row->story,
        .imageUri = GetImageUri(itemWithQuality),
        .level = GetLookLevel(itemWithQuality),
        .quality = itemWithQuality.quality,
        .attributes =
            GetAttrsWrapper(tables, itemWithQuality, playerLevel).GetAttrSpanDesc(tables)};
    facade.attributesAndGems = facade.attributes;
    const AttrsWrapper::TextColumns gems = GetGemSpanDesc(itemWithQuality, myself);
    if (!gems.attributeNames.empty()) {
        facade.attributesAndGems.attributeNames += "\n" + gems.attributeNames;
        facade.attributesAndGems.attributeValues += "\n" + gems.attributeValues;
    }
    return facade;
}
