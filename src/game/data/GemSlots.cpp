#include "game/data/GemSlots.h"

#include <algorithm>

#include "game/data/Loadouts.h"
#include "game/data/StructItem.h"

void AddCountByScheme(std::vector<GemItem>& gems, std::int32_t gemId, int loadout, int unusedGems) {
    auto gem = std::ranges::find(gems, gemId, &GemItem::gemId);
    if (gem == gems.end()) gem = gems.insert(gem, {.gemId = gemId});
    GetCountByScheme(*gem, loadout) += unusedGems;
}

void AddGem(std::vector<std::int32_t>& gemSlots, std::int32_t gemId) {
    const auto emptySlot = std::ranges::find_if(gemSlots, [](std::int32_t gem) { return gem < 1; });
    if (emptySlot == gemSlots.end()) {
        gemSlots.push_back(gemId);
    } else {
        *emptySlot = gemId;
    }
}

void ReplaceGem(std::vector<std::int32_t>& gemSlots, int slot, std::int32_t gemId) {
    if (std::ssize(gemSlots) <= slot) gemSlots.resize(slot + 1);
    gemSlots[slot] = gemId;
}

// Does nothing if the item has no such slot, which can happen while the client's account is out of
// date.
void RemoveGem(std::vector<std::int32_t>& gemSlots, int slot) {
    if (std::ssize(gemSlots) <= slot) return;
    gemSlots.erase(gemSlots.begin() + slot);
    gemSlots.push_back(0);
}
