#pragma once
#include "engine/records/Record.h"

// A treasure that a player gives to the boss that wears their equipment and fights other players.
struct TreasureItem {
    std::int32_t ID = 0;
    std::int32_t Tag2 = 0;  // tier of the treasure, from 1 to 4
    RECORD(TreasureItem, ID, Tag2)
    bool operator==(const TreasureItem&) const = default;
};
