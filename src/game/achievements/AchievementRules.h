#pragma once
#include <vector>

struct StructItem;
class Tables;

// Returns whether a player has earned this achievement through their level or equipment. It returns
// false for achievements that are given to players: those of festivals and seasons, and the
// exclusive one.
bool HasEarnedAchievement(const Tables& tables, int achievementId, int medal,
                          const std::vector<StructItem>& items);
