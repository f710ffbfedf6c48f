#include "game/store/Chests.h"

#include <algorithm>

#include "game/data/Loadouts.h"
#include "game/data/Looks.h"
#include "game/store/Prices.h"

int EpicPercent(int playerLevel) {
    if (playerLevel >= 30) return 5;
    return std::min(playerLevel / 5, 4);
}

bool IsOpenedToday(const StructDream& dream, const StarChest& chest) {
    return dream.*chest.openedAt > dream.timeStamp;
}

// New players without medals are not notified of the free star chest.
int CountFreeChests(const StructDream& dream, int medal) {
    const bool hasStarChest = medal >= 1 && !IsOpenedToday(dream, starChests[0]);
    return hasStarChest + dream.moonChest0;
}

// A chest counts as opened today if this time is after the start of the day, so it must be later by
// at least one second.
void MarkOpened(StructDream& dream, const StarChest& chest, std::int64_t now) {
    dream.*chest.openedAt = std::max(now, dream.timeStamp + 1);
}

int LegendPerMille(int chestsSinceLast) {
    constexpr int patience = 15;
    if (chestsSinceLast >= legendGuarantee - 1) return 1000;
    return chestsSinceLast < patience ? 50 : 87;
}

double LegendPercent() {
    double chestsToLegend = 0, isStillWaiting = 1;
    for (int since = 0; since < legendGuarantee; ++since) {
        chestsToLegend += isStillWaiting;
        isStillWaiting *= 1 - LegendPerMille(since) / 1000.0;
    }
    return 100 / chestsToLegend;
}

bool IsMaxLevel(int count, int quality) {
    const std::span<const int> counts = CopiesPerLevel(quality);
    return !counts.empty() && count >= counts.back();
}

bool HasMaxLevelItem(const Tables& tables, const std::vector<StructItem>& items, int id,
                     ItemType type) {
    const StructItem* held = GetItemFromRawData(items, id, type);
    const LookMeta* row = tables.GetLook(id, type);
    return held && row && IsMaxLevel(held->count, row->quality);
}

int ChestsToWish(const StructDream& dream) { return wishGuarantee - dream.wishCount; }

int ChestsToLegend(const StructDream& dream) {
    const int chests = legendGuarantee - dream.legendCount;
    return dream.wishSuitId == 0 ? chests : std::min(chests, ChestsToWish(dream));
}

MoonChestPrice GetMoonChestPrice(bool isOneTime, int ticketsHeld) {
    constexpr int ten = 10, perTicket = 50;
    if (isOneTime)
        return ticketsHeld > 0 ? MoonChestPrice{0, 1}
                               : MoonChestPrice{StoreCost(0, TypeStore::MOONDREAM), 0};
    const int tickets = std::clamp(ticketsHeld, 0, ten);
    return {StoreCost(3, TypeStore::MOONDREAM) - perTicket * tickets, tickets};
}

std::int32_t* GetLegendClaimFlag(StructLevelReward& claimed, int level) {
    return level == 5    ? &claimed.legend5
           : level == 15 ? &claimed.legend15
           : level == 25 ? &claimed.legend25
                         : nullptr;
}
