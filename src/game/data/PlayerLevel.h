#pragma once
#include <vector>

struct MedalData;
class Tables;

// A player's level, which is calculated from the number of medals.
struct PlayerLevel {
    int level = 0;   // 1 to 30
    int span = 0;    // medals required from this level to the next; 1 at the highest level
    int gained = 0;  // medals since the player has reached this level; 1 at the highest level
    bool operator==(const PlayerLevel&) const = default;
};

PlayerLevel GetLevel(const std::vector<MedalData>& medals, int medal);
PlayerLevel GetLevel(const Tables& tables, int medal);
