#pragma once
#include "game/data/StructUser.h"
#include "game/data/StructUserRaw.h"
#include "game/data/Tables.h"

// A player has four loadouts, 1 to 4, shown as A to D. Each has its own places and gems for every
// piece and its own free gems. Any other number means the first.

inline constexpr int ItemSchemeMin = 1, ItemSchemeMax = 4;

int NormalizeItemScheme(int scheme);
const char* GetItemSchemeName(int scheme);

std::int32_t& GetPositionByScheme(StructItem& item, int scheme);
std::int32_t GetPositionByScheme(const StructItem& item, int scheme);
std::vector<std::int32_t>& GetGemsByScheme(StructItem& item, int scheme);
const std::vector<std::int32_t>& GetGemsByScheme(const StructItem& item, int scheme);
std::int32_t& GetCountByScheme(GemItem& gem, int scheme);
std::int32_t GetCountByScheme(const GemItem& gem, int scheme);
std::int32_t GetCountByScheme(const LookItem& gem, int scheme);

const StructItem* GetItemFromRawData(const std::vector<StructItem>& items, int id, ItemType type);
StructItem* GetItemFromRawData(std::vector<StructItem>& items, int id, ItemType type);

// Puts a piece on, in the place of what was worn there; `Unload` takes off what is. Both are false
// when there is no such piece.
bool Equip(std::vector<StructItem>& items, int scheme, int id, ItemType type);
bool Unload(std::vector<StructItem>& items, int scheme, ItemType type);

struct NormalizedItems {
    std::vector<LookItem> itemLook;                        // what is not worn
    std::array<std::optional<LookItem>, slots> equipLook;  // what is, by slot
};
NormalizedItems ItemNormalize(const Tables& tables, const std::vector<StructItem>& items,
                              int scheme);
