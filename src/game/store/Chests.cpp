#include "game/store/Chests.h"

#include <algorithm>

#include "game/data/EquipmentRows.h"
#include "game/data/Loadouts.h"
#include "game/data/Looks.h"
#include "game/data/Tables.h"
#include "game/store/Prices.h"

int GetEpicItemPercent(int playerLevel) {
    if (playerLevel >= 30) return 5;
    return std::min(playerLevel / 5, 4);
}

bool IsOpenedToday(const StructDream& dream, const StarChest& chest) {
    return dream.*chest.openedAt > dream.timeStamp;
}

int CountFreeChests(const StructDream& dream, int medal) {
    const bool hasStarChest = medal >= 1 && !IsOpenedToday(dream, starChests[0]);
    return hasStarChest + dream.moonChest0;
}

// If the chest is opened exactly at the start of the day, the stored time is one second later:
// otherwise IsOpenedToday would return false.
void MarkChestOpened(StructDream& dream, const StarChest& chest, std::int64_t now) {
    dream.*chest.openedAt = std::max(now, dream.timeStamp + 1);
}

int GetLegendItemChancePerMille(int chestsSinceLast) {
    constexpr int chestsAtBaseChance = 15;
    if (chestsSinceLast >= maxChestsUntilLegend - 1) return 1000;
    return chestsSinceLast < chestsAtBaseChance ? 50 : 87;
}

double GetAverageLegendItemPercent() {
    double chestsToLegend = 0, probabilityOfNone = 1;
    for (int chestsSinceLast = 0; chestsSinceLast < maxChestsUntilLegend; ++chestsSinceLast) {
        chestsToLegend += probabilityOfNone;
        probabilityOfNone *= 1 - GetLegendItemChancePerMille(chestsSinceLast) / 1000.0;
    }
    return 100 / chestsToLegend;
}

bool IsItemAtMaxLevel(int count, int quality) {
    const std::span<const int> counts = GetCopiesForLevels(quality);
    return !counts.empty() && count >= counts.back();
}

bool HasMaxLevelItem(const Tables& tables, const std::vector<StructItem>& items, int id,
                     ItemType type) {
    const StructItem* ownedItem = GetItemFromRawData(items, id, type);
    const LookMeta* row = tables.GetLook(id, type);
    return ownedItem && row && IsItemAtMaxLevel(ownedItem->count, row->quality);
}

int GetMoonChestsUntilWishedItem(const StructDream& dream) {
    return maxChestsUntilWish - dream.wishCount;
}

int GetMoonChestsUntilLegendItem(const StructDream& dream) {
    const int chests = maxChestsUntilLegend - dream.legendCount;
    return dream.wishSuitId == 0 ? chests : std::min(chests, GetMoonChestsUntilWishedItem(dream));
}

MoonChestPrice GetMoonChestPrice(bool isOneTime, int ticketsHeld) {
    constexpr int ten = 10;
    if (isOneTime)
        return ticketsHeld > 0 ? MoonChestPrice{0, 1}
                               : MoonChestPrice{StoreCost(0, TypeStore::MOONDREAM), 0};
    const int tickets = std::clamp(ticketsHeld, 0, ten);
    const int priceOfTen = StoreCost(3, TypeStore::MOONDREAM);
    return {priceOfTen - priceOfTen / ten * tickets, tickets};
}

std::int32_t* GetLegendItemClaimFlag(StructLevelReward& claimed, int level) {
    return level == 5    ? &claimed.legend5
           : level == 15 ? &claimed.legend15
           : level == 25 ? &claimed.legend25
                         : nullptr;
}
