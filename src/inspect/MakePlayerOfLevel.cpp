#include "inspect/MakePlayerOfLevel.h"

#include <algorithm>
#include <array>
#include <random>

#include "game/data/LevelRows.h"
#include "game/data/Looks.h"
#include "game/data/Suits.h"
#include "game/data/Tables.h"

// Assumptions about a typical player. `itemsPerDay` only counts items from star chests. Each moon
// chest contains one item.
static constexpr double winsPerDay = 4, itemsPerDay = 23, moonChestsPerDay = 0.4;
// Fractions of rare items in star chests, and of legendary items in moon chests.
static constexpr double rareFraction = 0.16, legendaryFraction = 0.068;
static constexpr int startItemId = 1;

namespace {

class ChestItemSimulator {
public:
    ChestItemSimulator(const Tables& tables, std::uint32_t seed) : tables(tables), random(seed) {
        for (std::span<const Suit> suits : {LegendSuits(), NormalSuits()})
            for (const Suit& suit : suits)
                for (const LookItem& item : suit.Items()) {
                    const LookItem chestItem = FillInQuality(tables, item);
                    itemsByQuality[chestItem.quality].push_back(chestItem);
                }
        for (ItemType type : {ItemType::TOP, ItemType::BOTTOM, ItemType::WEAPON})
            AddItem(FillInQuality(tables, {.id = startItemId, .typeItem = type}));
    }

    // Adds the items from all chests that a player opens until they have won this many battles.
    void OpenChestsForWins(int wins) {
        const double days = wins / winsPerDay;
        for (int drawn = 0; drawn < days * itemsPerDay; ++drawn) {
            const double epicFraction =
                GetEpicItemChance(static_cast<int>(drawn / itemsPerDay * winsPerDay));
            const double roll = GetRandomFraction();
            AddRandomItem(roll < epicFraction ? 3 : roll < epicFraction + rareFraction ? 2 : 1);
        }
        for (int drawn = 0; drawn < days * moonChestsPerDay; ++drawn)
            AddRandomItem(GetRandomFraction() < legendaryFraction ? 4 : 3);
    }

    // Returns the equipment that helps most in a fight: the best owned item of each type.
    std::vector<StructItem> EquipBestItems(int level) const {
        std::array<const LookItem*, itemSlotCount> best{};
        std::array<float, itemSlotCount> bestValues{};
        for (const LookItem& item : ownedItems) {
            const AttrsWrapper attributes = GetAttrsWrapper(tables, item, level);
            const float attack = item.typeItem == ItemType::WEAPON ? 1.5f : 1;
            const float value =
                attributes.Get(AttrKey::MaxHp) / 10 + attributes.Get(AttrKey::Attack) * attack;
            const auto slot = static_cast<std::size_t>(item.typeItem);
            if (value <= bestValues[slot]) continue;
            bestValues[slot] = value;
            best[slot] = &item;
        }
        std::vector<StructItem> items;
        for (const LookItem* item : best)
            if (item)
                items.push_back({.itemId = item->id,
                                 .count = item->count,
                                 .type = item->typeItem,
                                 .position = static_cast<std::int32_t>(item->typeItem)});
        return items;
    }

private:
    double GetRandomFraction() { return random() / 4294967296.0; }

    double GetEpicItemChance(int wins) const {
        int percent = 0;
        for (const MedalData& row : tables.GetAllMedals())
            if (row.medal <= wins && row.type == MedalType::MECHANISM)
                percent = std::max(percent, std::atoi(row.content.c_str()));
        return percent / 100.0;
    }

    void AddRandomItem(int quality) {
        const std::vector<LookItem>& items = itemsByQuality[static_cast<std::size_t>(quality)];
        AddItem(items[static_cast<std::size_t>(GetRandomFraction() *
                                               static_cast<double>(items.size()))]);
    }

    void AddItem(const LookItem& drawn) {
        auto existing = std::ranges::find_if(
            ownedItems, [&](const LookItem& piece) { return piece.IsSameItem(drawn); });
        if (existing == ownedItems.end()) existing = ownedItems.insert(existing, drawn);
        ++existing->count;
    }

    const Tables& tables;
    std::mt19937 random;
    std::array<std::vector<LookItem>, 5> itemsByQuality;
    std::vector<LookItem> ownedItems;
};

}  // namespace

StructUserRaw MakePlayerOfLevel(const Tables& tables, std::int32_t userId, int level,
                                std::uint32_t seed) {
    const int wins = tables.GetMedalByLevel(level).second->medal;
    ChestItemSimulator wardrobe(tables, seed);
    wardrobe.OpenChestsForWins(wins);
    return {.profile = {.user = userId, .medal = wins}, .item = wardrobe.EquipBestItems(level)};
}
