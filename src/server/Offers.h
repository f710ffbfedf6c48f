#pragma once
#include "game/data/StructMe.h"

class LootTable;

// Returns the equipment items that the store offers the player on one game day. `day` is the start
// of that day.
std::vector<StructPromo> GetStoreOffersOfDay(std::int32_t player, std::int64_t day,
                                             const LootTable& lootTable);

PromotionActivity LoadFestival();
