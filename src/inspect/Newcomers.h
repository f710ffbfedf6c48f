#pragma once
#include <cstdint>

#include "game/data/StructUserRaw.h"

class Tables;

// Somebody who has just come to that level, dressed in the best of what chests have given on the
// way. `seed` draws the chests.
StructUserRaw PlayerOfLevel(const Tables& tables, std::int32_t userId, int level,
                            std::uint32_t seed);
