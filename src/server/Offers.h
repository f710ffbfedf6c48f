#pragma once
#include "game/data/StructMe.h"

class ChestPieces;

// The three pieces that the store offers a player on a game day, named by its start.
std::vector<StructPromo> OffersOfDay(std::int32_t player, std::int64_t day,
                                     const ChestPieces& pieces);

PromotionActivity CurrentFestival();  // as content has it
