#pragma once
#include "engine/records/Record.h"
#include "game/data/ItemType.h"

struct ItemRaw {  // an item that the player has received
    std::int32_t itemId = 0;
    std::int32_t count = 0;
    ItemType type{};
    std::int32_t star = 0;  // star dust for surplus copies of a fully upgraded item
    std::int32_t moon = 0;
    RECORD(ItemRaw, itemId, count, type, star, moon)
};

struct StoreDex {  // the items from opened chests, and counters that the chests have changed
    std::vector<ItemRaw> item;
    std::int32_t legendCount = 0;  // moon chests since the last legendary item
    std::int32_t wishCount = 0;    // see StructDream::wishCount
    RECORD(StoreDex, item, legendCount, wishCount)
};
