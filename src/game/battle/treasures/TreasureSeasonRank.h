#pragma once
#include <cstdint>
#include <vector>

#include "game/data/Rows.h"

// The families that the chests of ranked fights offer, three each, in the order of the match.
std::vector<TreasureTag> TreasureSeasonRank(std::int32_t seed);
