#pragma once
// The rows of the tables in share/CSV. Each field has the name of its column. `quality` is 1 for
// plain, 2 for rare, 3 for epic and 4 for legendary.
#include "engine/records/Record.h"
#include "game/data/ItemType.h"

ENUM(WeaponType, NONE = -1, SWORD, STAFF, DUALSWORD)

// The face that is visible with a head item: none, the player's own face with hair, or a special
// face that fits under the item.
ENUM(HeadType, HIDE, SHOW, SHOWBUTSMALL, SHOWWITHOUTHAIR = 10, SHOWBUTVAHAYA = 14,
     SHOWBUTLINNEA = 15)

// Whether the bottom item is visible together with this top item: always, never, or only in
// portraits.
ENUM(TopType, Normal, NoBottom, NoBottomWhenTopDown)

// An item at one of its levels, from the tables Head, Top, Bottom, Weapon, Jewelry, Ring, Pet and
// Mount. Columns that describe the item itself are the same at all levels.
struct LookMeta {
    std::int32_t id = 0, level = 0;
    std::string title;
    std::int32_t quality = 0;
    std::int32_t set = 0;  // number of the item's suit, for sorting the inventory
    std::string story;
    bool skinExpose = false;
    WeaponType type{};       // only for weapons
    std::string slashColor;  // colour of a weapon's slash, RRGGBB
    HeadType headType{};
    TopType topType{};
    // Up to six attributes: k1 to k6 are the keys from Attributes.h (0 if unused), v1 to v6 the
    // amounts.
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;
    RECORD(LookMeta, id, level, title, quality, set, story, skinExpose, type, slashColor, headType,
           topType, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};

// The name and description of an attribute, of an item's ability, or of a suit's skill.
struct EquipData {
    std::int32_t id = 0;
    std::string en, cn;
    std::string description;  // {1} and {2} are replaced by value1 and value2 of EquipSuitMeta
    std::string activeDesc;
    RECORD(EquipData, id, en, cn, description, activeDesc)
};

// The strength of a suit's skill at one level.
struct EquipSuitMeta {
    std::int32_t id = 0, equipId = 0, level = 0;
    float value1 = 0, value2 = 0;
    RECORD(EquipSuitMeta, id, equipId, level, value1, value2)
};

struct LookScoreMeta {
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
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;  // attributes, as in LookMeta
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;
    RECORD(GemMeta, id, name, type, quality, story, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};

// How the rooms of a run use an enemy. RANGED and MELEE enemies are chosen at random; the others
// only appear in certain rooms. A FLOATINGBOSS floats above the void, a BROOD is called by another
// enemy, and a PLAYERBOSS has a player's equipment.
ENUM(MonsterRole, RANGED, MELEE, BOSS, FLOATINGBOSS, BROOD, PLAYERBOSS)

struct MonsterData {
    std::int32_t id = 0;
    std::string chinese;
    std::int32_t hp = 0, attack = 0;
    float speed = 0;
    MonsterRole melee{};
    std::int32_t map = 0;  // number of the map on which the enemy appears
    RECORD(MonsterData, id, chinese, hp, attack, speed, melee, map)

    bool IsBoss() const {
        using enum MonsterRole;
        return melee == BOSS || melee == FLOATINGBOSS || melee == PLAYERBOSS;
    }
};

// How a treasure changes the appearance of the player who has it.
ENUM(TreasureCategory, NONE, ENCHANT, WEAPONLEFT, PET, TRANSFORM, TRANSFORMFRIEND, MOUNT,
     WEAPONRIGHT, SURROUNDING)

// When players are offered the treasures of a family: always, only in runs with a companion, or
// never, because an NPC gives them away.
ENUM(TreasureOffer, ALWAYS, WITHFRIEND, NEVER)

struct TreasureMeta {
    std::int32_t id = 0;
    std::string title, content, description;
    std::int32_t tag1 = 0;  // number of the treasure's family
    std::int32_t tag2 = 0;  // tier of the treasure in its family, from 1 to 4; also its quality
    std::string icon;
    TreasureCategory category{};
    // 1 if the bosses that copy a player's equipment can have this treasure
    std::int32_t pvpMode = 0;
    TreasureOffer offer{};
    RECORD(TreasureMeta, id, title, content, description, tag1, tag2, icon, category, pvpMode,
           offer)

    bool operator==(const TreasureMeta& other) const {
        return id == other.id && tag1 == other.tag1 && tag2 == other.tag2;
    }
};

// What happens if a buff is applied again before it has ended: nothing, or it becomes stronger.
ENUM(BuffType, NORMAL, ADDITIVE)

struct BuffData {
    std::int32_t id = 0;
    BuffType type{};
    std::int32_t count = 0;
    RECORD(BuffData, id, type, count)
};

struct StoryData {
    std::int32_t id = 0;
    std::int32_t level = 0;  // number of the map
    std::string pass;        // ids of the story's rooms in order, joined by "+"
    RECORD(StoryData, id, level, pass)
};

// Factors that depend on a level. Enemies use the level of the map. Epic items (purple) and
// legendary items (orange) use the level of the player.
struct GrowthData {
    std::int32_t level = 0;
    float growthMonsterAttack = 0, growthMonsterHP = 0, growthBossAttack = 0, growthBossHP = 0;
    float growthPurple = 0, growthOrange = 0;
    RECORD(GrowthData, level, growthMonsterAttack, growthMonsterHP, growthBossAttack, growthBossHP,
           growthPurple, growthOrange)
};

ENUM(MedalType, TREASURE, MAP, STORY, MECHANISM, EQUIP, MODE, NONE)

// Something that is unlocked when a player reaches a level, and the number of medals for that
// level.
struct MedalData {
    std::int32_t id = 0, level = 0, medal = 0;
    MedalType type{};
    std::string content;  // an id, or a number and a text joined by "+", depending on `type`
    RECORD(MedalData, id, level, medal, type, content)
};

ENUM(AchievementType, Exclusive, Level, Equipment, Special)
ENUM(NotifyType, Notification, Popup, RedDot)

struct AchievementMeta {
    std::int32_t id = 0;
    std::string name, image;
    std::int32_t priority = 0;  // achievements with a smaller number are listed first
    std::string description;
    AchievementType type{};
    NotifyType notifyType{};
    RECORD(AchievementMeta, id, name, image, priority, description, type, notifyType)
};

ENUM(LevelRewardType, Star, Moon, Equipment)

// The rewards for reaching a level: `special` ones for players who have bought the paid track,
// `genericAddress` ones for everybody.
struct LevelRewardMeta {
    std::int32_t id = 0, level = 0, specialAmount = 0;
    LevelRewardType specialType{};
    std::int32_t generalAmount = 0;
    LevelRewardType generalType{};
    std::string description;
    RECORD(LevelRewardMeta, id, level, specialAmount, specialType, generalAmount, generalType,
           description)
};

// The rewards for a number of ranked battles, for buyers of the paid track and for everybody.
struct SeasonalRankRewardMeta {
    std::int32_t id = 0, battle = 0, specialAmount = 0;
    LevelRewardType specialType{};
    std::int32_t generalAmount = 0;
    LevelRewardType generalType{};
    std::string description;
    RECORD(SeasonalRankRewardMeta, id, battle, specialAmount, specialType, generalAmount,
           generalType, description)
};

ENUM(TerrainType, NORMAL, CHEST, STORY, BOSS, WAIT, MERCHANT, NONE, EVENT, PLAYERBOSS)

// A room of a map. Each map has its own table, Terrain1 to Terrain6.
struct TerrainData {
    std::int32_t id = 0;
    std::int32_t enemy = 0;  // difficulty; the rooms of a run become more and more difficult
    TerrainType type{};
    RECORD(TerrainData, id, enemy, type)
};

struct SensiData {
    std::string words;
    RECORD(SensiData, words)
};

// The minimum number of rows of a table. Tables that an operator may change are not listed.
struct TableSize {
    std::string table;
    std::int32_t rows = 0;
    RECORD(TableSize, table, rows)
};
