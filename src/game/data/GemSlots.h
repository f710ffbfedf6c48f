#pragma once
#include "game/data/StructUserRaw.h"

// Functions with which client and game server put gems into an item and remove them. Gems are
// counted in hundredths; a gem slot that contains 0 is empty.

inline constexpr int unitsPerGem = 100;

// Changes how many gems of a kind the loadout `scheme` does not use.
void AddCountByScheme(std::vector<GemItem>& gems, std::int32_t gemId, int scheme, int count);

void AddGem(std::vector<std::int32_t>& gemSlots, std::int32_t gemId);  // uses the first empty slot
void ReplaceGem(std::vector<std::int32_t>& gemSlots, int slot, std::int32_t gemId);
void RemoveGem(std::vector<std::int32_t>& gemSlots, int slot);  // the gems behind it move up
