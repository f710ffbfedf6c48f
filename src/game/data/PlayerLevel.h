#pragma once
#include "game/data/Tables.h"

// A player's level is never stored; it follows from the medals.
struct PlayerLevel {
    int level = 0;   // 1 to 30
    int span = 0;    // medals from this level to the next
    int gained = 0;  // of these
    bool operator==(const PlayerLevel&) const = default;
};

PlayerLevel GetLevel(const std::vector<MedalData>& medals, int medal);
PlayerLevel GetLevel(const Tables& tables, int medal);
