#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "game/data/ItemType.h"

class RandomSource;
class Tables;

// The equipment that chests can contain, grouped by quality.
class LootTable {
public:
    struct Item {
        std::int32_t id = 0;
        ItemType type{};
        std::int32_t quality = 0;      // from 1 (plain) to 4 (legendary)
        std::int32_t unlockLevel = 1;  // player level from which star chests can contain this item
    };
    explicit LootTable(const Tables& tables);

    const Item& PickRandomItem(int quality, RandomSource& random) const;
    const Item& PickItemForStarChest(int quality, int playerLevel, RandomSource& random) const;

private:
    std::array<std::vector<Item>, 5> itemsByQuality;
};
