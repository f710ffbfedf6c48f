#pragma once
#include <cstdint>
#include <vector>

struct GemItem;

// Functions with which client and game server put gems into an item and remove them. An item has
// gem slots, which contain the ids of its gems; 0 is an empty slot. Numbers of gems are stored in
// hundredths: 100 means one gem.

inline constexpr int unitsPerGem = 100;

// Loadouts have separate numbers of unused gems. A negative number removes gems.
void AddCountByScheme(std::vector<GemItem>& gems, std::int32_t gemId, int loadout, int unusedGems);

void AddGem(std::vector<std::int32_t>& gemSlots, std::int32_t gemId);  // uses the first empty slot
void ReplaceGem(std::vector<std::int32_t>& gemSlots, int slot, std::int32_t gemId);
void RemoveGem(std::vector<std::int32_t>& gemSlots, int slot);  // the gems behind it move up
