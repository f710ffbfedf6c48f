#pragma once
#include "game/data/StructUser.h"
#include "game/data/StructUserRaw.h"
#include "game/data/Tables.h"

// What players own, in the order in which they see it.

enum class PieceOrder { BySuit, ByPosition };
std::vector<LookItem> SortPieces(const Tables& tables, std::vector<LookItem> pieces,
                                 PieceOrder order);

// The gems of which a loadout has at least so many hundredths free.
std::vector<LookItem> GetUnusedGems(const Tables& tables, const std::vector<GemItem>& gems,
                                    int scheme, int minCount);
