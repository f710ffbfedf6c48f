#pragma once
#include <cstdint>

#include "game/data/StructUserRaw.h"

class Tables;

// Returns a player who has just reached a level, equipped with the best items that chests have
// given until then. `seed` determines the contents of the chests.
StructUserRaw MakePlayerOfLevel(const Tables& tables, std::int32_t userId, int level,
                                std::uint32_t seed);
