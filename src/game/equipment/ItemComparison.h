#pragma once
#include "game/data/LookItem.h"

struct StructUser;
class Tables;

// Compares an item with the equipped item of the same type. The three texts have the same number of
// lines: first the score, then the attributes, and at the end the effect of an active suit to which
// the equipped item belongs. `attributeChanges` says how much better or worse the item is.
struct ItemComparison {
    std::string attributeNames, attributeValues, attributeChanges;
};
ItemComparison CompareWithEquipped(const Tables& tables, const LookItem& item,
                                   const EquipLook& equippedItems, int playerLevel);

// Returns the ID of the best unused item for each item type, if it has a higher score than the
// equipped one. Otherwise 0. Also 0 if the equipped item belongs to an active suit.
std::array<std::int32_t, itemSlotCount> FindBetterItems(const Tables& tables,
                                                        const StructUser& user);
