#pragma once
#include "game/data/LookItem.h"

struct GemItem;
struct StructItem;
class Tables;

// A player has four loadouts, numbered from 1 to 4 and shown as A to D. In each loadout, an item
// has a position and gems of its own, and each loadout has its own unused gems. All functions treat
// other numbers as loadout 1.

inline constexpr int ItemSchemeMin = 1, ItemSchemeMax = 4;

int NormalizeItemScheme(int scheme);
const char* GetItemSchemeName(int scheme);  // "A" to "D"

std::int32_t& GetPositionByScheme(StructItem& item, int scheme);
std::int32_t GetPositionByScheme(const StructItem& item, int scheme);
std::vector<std::int32_t>& GetGemsByScheme(StructItem& item, int scheme);
const std::vector<std::int32_t>& GetGemsByScheme(const StructItem& item, int scheme);
// Returns the number of unused gems in hundredths: 100 means one gem.
std::int32_t& GetCountByScheme(GemItem& gem, int scheme);
std::int32_t GetCountByScheme(const GemItem& gem, int scheme);
std::int32_t GetCountByScheme(const LookItem& gem, int scheme);

const StructItem* GetItemFromRawData(const std::vector<StructItem>& items, int id, ItemType type);
StructItem* GetItemFromRawData(std::vector<StructItem>& items, int id, ItemType type);

// Equips an item in place of the equipped item of the same type. Returns false if `items` does not
// contain the item.
bool Equip(std::vector<StructItem>& items, int scheme, int id, ItemType type);
// Unequips an item. Returns false if no item of this type is equipped.
bool Unload(std::vector<StructItem>& items, int scheme, ItemType type);

struct EquippedAndOtherItems {
    std::vector<LookItem> itemLook;
    std::array<std::optional<LookItem>, itemSlotCount> equipLook;
};
// Splits items into those that a loadout has equipped and all others.
EquippedAndOtherItems ItemNormalize(const Tables& tables, const std::vector<StructItem>& items,
                                    int scheme);
