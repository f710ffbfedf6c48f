#pragma once
#include "game/data/Tables.h"

// A player's level. It is never stored, but calculated from the number of medals.
struct PlayerLevel {
    int level = 0;   // 1 to 30
    int span = 0;    // medals required from this level to the next
    int gained = 0;  // medals that the player has got since reaching this level
    bool operator==(const PlayerLevel&) const = default;
};

PlayerLevel GetLevel(const std::vector<MedalData>& medals, int medal);
PlayerLevel GetLevel(const Tables& tables, int medal);
