#pragma once
// Rows of the tables for equipment and gems. Each field has the name of its column. `quality` is
// 1 for plain, 2 for rare, 3 for epic and 4 for legendary.
#include "engine/records/Record.h"
#include "game/data/ItemType.h"

// What is visible of the face under a head item: nothing (HIDE), the player's own face with hair
// (SHOW), or a special face that fits under the item. Values from 10 on are numbers of face models.
ENUM(HeadType, HIDE, SHOW, SHOWBUTSMALL, SHOWWITHOUTHAIR = 10, SHOWBUTVAHAYA = 14,
     SHOWBUTLINNEA = 15)

// Players wear clothes for the upper body ("top") and for the legs ("bottom"). This is whether the
// bottom is visible together with a certain top: always, never, or only in portraits.
ENUM(TopType, Normal, NoBottom, NoBottomWhenTopDown)

// An item of equipment at one of its levels: a row of the tables Head, Top, Bottom, Weapon,
// Jewelry, Ring, Pet and Mount. Columns that describe the item itself are the same at all levels.
struct LookMeta {
    std::int32_t id = 0, level = 0;
    std::string title;
    std::int32_t quality = 0;
    // Orders the inventory by suit: the highest number comes first. 0 for costumes, which players
    // cannot own.
    std::int32_t set = 0;
    std::string story;
    bool skinExpose = false;  // not used
    WeaponType type{};        // only for weapons
    std::string slashColor;   // colour of a weapon's slash, RRGGBB
    HeadType headType{};
    TopType topType{};
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;  // AttrKey or ability; 0: unused
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;
    RECORD(LookMeta, id, level, title, quality, set, story, skinExpose, type, slashColor, headType,
           topType, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};

struct EquipData {  // name and description of an attribute, an ability or a suit's skill
    std::int32_t id = 0;
    std::string en;
    std::string cn;
    std::string description;  // {1} and {2} are replaced by value1 and value2 of EquipSuitMeta
    std::string activeDesc;   // not used
    RECORD(EquipData, id, en, cn, description, activeDesc)
};

struct EquipSuitMeta {  // strength of a suit's skill at one level
    std::int32_t id = 0;
    std::int32_t equipId = 0;  // id of the suit's skill in the table Equip
    std::int32_t level = 0;
    float value1 = 0, value2 = 0;
    RECORD(EquipSuitMeta, id, equipId, level, value1, value2)
};

struct LookScoreMeta {  // how much an item adds to a player's equipment score
    std::int32_t id = 0, quality = 0, level = 0;
    ItemType type{};
    std::int32_t score = 0;
    RECORD(LookScoreMeta, id, quality, level, type, score)
};

struct GemMeta {
    std::int32_t id = 0;
    std::string name;
    GemType type{};
    std::int32_t quality = 0;
    std::string story;
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;
    RECORD(GemMeta, id, name, type, quality, story, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};
