#pragma once
#include "engine/core/NotifiableArray.h"
#include "game/data/ItemType.h"

struct LookItem {  // an item of equipment or a gem that a player has
    std::int32_t id = 0;
    // Copies of the item. For gems: unused fragments in loadouts A to D, of which 100 make a gem.
    std::int32_t count = 0;
    std::int32_t countB = 0;
    std::int32_t countC = 0;
    std::int32_t countD = 0;
    ItemType typeItem{};
    std::int32_t quality = 0;  // 0 until it was looked up in the tables
    std::int32_t set = 0;      // LookMeta::set; only in lists that SortItems has sorted
    std::int32_t star = 0;     // star dust for surplus copies of a fully upgraded item
    std::int32_t moon = 0;
    bool slotUnlock = false;               // whether gems can be put into the item
    std::vector<std::int32_t> attachGems;  // gem ids in the current loadout; 0 is an empty gem slot
    GemType typeGem{};                     // NONE for equipment
    bool operator==(const LookItem&) const = default;

    bool IsGem() const { return typeGem > GemType::NONE; }
    // Only for equipment: returns whether both are the same item, even if its level or its gems
    // have changed.
    bool IsSameItem(const LookItem& other) const {
        return id == other.id && typeItem == other.typeItem;
    }
};

// The equipped items. The index is the item type.
using EquipLook = NotifiableArray<std::optional<LookItem>>;
