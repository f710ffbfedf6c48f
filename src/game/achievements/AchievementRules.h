#pragma once
#include "game/data/StructUserRaw.h"
#include "game/data/Tables.h"

// Whether a player has earned an achievement by level or by equipment. Those of festivals and a
// player's very own are given, not earned.
bool HasEarnedAchievement(const Tables& tables, int achievementId, int medal,
                          const std::vector<StructItem>& items);
