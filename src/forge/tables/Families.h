#pragma once
#include "game/data/Rows.h"

// A family of treasures: its first id, and the level that opens it, 0 for those of the start.
struct TreasureFamily {
    TreasureTag tag;
    std::int32_t first, openedAt;
    TreasureCategory category;  // of its first tier; the others show nothing more
};

inline constexpr TreasureFamily treasureFamilies[] = {
    {TreasureTag::BLACKHOLE, 58, 11, TreasureCategory::NONE},
    {TreasureTag::TYRFING, 62, 8, TreasureCategory::NONE},
    {TreasureTag::FIRE, 66, 0, TreasureCategory::ENCHANT},
    {TreasureTag::THUNDER, 70, 0, TreasureCategory::WEAPONLEFT},
    {TreasureTag::DEVIL, 74, 4, TreasureCategory::NONE},
    {TreasureTag::CLOUD, 78, 0, TreasureCategory::PET},
    {TreasureTag::DRAGON, 82, 2, TreasureCategory::PET},
    {TreasureTag::DEATH, 86, 5, TreasureCategory::PET},
    {TreasureTag::BANANA, 90, 0, TreasureCategory::PET},
    {TreasureTag::FISHMAN, 94, 0, TreasureCategory::TRANSFORMFRIEND},
    {TreasureTag::ACHILLES, 98, 6, TreasureCategory::TRANSFORM},
    {TreasureTag::HATI, 102, 7, TreasureCategory::MOUNT},
    {TreasureTag::FJALAR, 106, 0, TreasureCategory::MOUNT},
    {TreasureTag::NOTHUNG, 110, 3, TreasureCategory::WEAPONRIGHT},
    {TreasureTag::SICKLE, 122, 9, TreasureCategory::PET},
    {TreasureTag::HANNYA, 126, 10, TreasureCategory::SURROUNDING},
    {TreasureTag::UNICORN, 130, 12, TreasureCategory::PET},
    {TreasureTag::FIREBIRD, 134, 13, TreasureCategory::TRANSFORM},
};
