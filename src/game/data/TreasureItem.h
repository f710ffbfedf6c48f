#pragma once
#include "engine/records/Record.h"

// Other players fight a boss that wears this player's equipment. This is a treasure that makes the
// boss stronger. It is also sent as JSON text, so the fields have the names of the keys there.
struct TreasureItem {
    std::int32_t ID = 0;
    std::int32_t Tag2 = 0;  // tier of the treasure, from 1 to 4
    RECORD(TreasureItem, ID, Tag2)
    bool operator==(const TreasureItem&) const = default;
};
