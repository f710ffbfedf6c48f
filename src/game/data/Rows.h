#pragma once
// The rows of the tables in share/CSV. A field has the name of its column. Qualities go from 1,
// plain, over rare and epic to 4, legendary.
#include "engine/records/Record.h"
#include "game/data/ItemType.h"

ENUM(WeaponType, NONE = -1, SWORD, STAFF, DUALSWORD)

// The face that a head piece leaves visible: none, the player's own, or a fixed one.
ENUM(HeadType, HIDE, SHOW, SHOWBUTSMALL, SHOWWITHOUTHAIR = 10, SHOWBUTVAHAYA = 14,
     SHOWBUTLINNEA = 15)

// Whether the bottom piece shows below the top one: always, never, or in portraits only.
ENUM(TopType, Normal, NoBottom, NoBottomWhenTopDown)

// A piece of equipment at one level: Head, Top, Bottom, Weapon, Jewelry, Ring, Pet and Mount. What
// describes the piece itself is the same in all its rows.
struct LookMeta {
    std::int32_t id = 0, level = 0;
    std::string title;
    std::int32_t quality = 0;
    std::int32_t set = 0;  // the theme by which inventories are sorted
    std::string story;
    bool skinExpose = false;
    WeaponType type{};       // of weapons
    std::string slashColor;  // of weapons, RRGGBB
    HeadType headType{};
    TopType topType{};
    // Up to six attributes and what each adds; a key 0 is none. Attributes.h names the keys.
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;
    RECORD(LookMeta, id, level, title, quality, set, story, skinExpose, type, slashColor, headType,
           topType, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};

// What an attribute, a feature of a piece or the skill of a suit is called and does.
struct EquipData {
    std::int32_t id = 0;
    std::string en, cn;
    std::string description;  // {1} and {2} stand for the two values of a suit
    std::string activeDesc;
    RECORD(EquipData, id, en, cn, description, activeDesc)
};

// How strong the skill of a suit is at a level.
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
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;  // as in LookMeta
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;
    RECORD(GemMeta, id, name, type, quality, story, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};

// What a kind of enemy is in the rooms. The first two are drawn for their random places.
ENUM(MonsterRole, RANGED, MELEE, BOSS, FLOATINGBOSS, BROOD, PLAYERBOSS)

struct MonsterData {
    std::int32_t id = 0;
    std::string chinese;
    std::int32_t hp = 0, attack = 0;
    float speed = 0;
    MonsterRole melee{};
    std::int32_t map = 0;  // where it is drawn
    RECORD(MonsterData, id, chinese, hp, attack, speed, melee, map)

    bool IsBoss() const {
        using enum MonsterRole;
        return melee == BOSS || melee == FLOATINGBOSS || melee == PLAYERBOSS;
    }
};

// What a treasure shows on who carries it.
ENUM(TreasureCategory, NONE, ENCHANT, WEAPONLEFT, PET, TRANSFORM, TRANSFORMFRIEND, MOUNT,
     WEAPONRIGHT, SURROUNDING)

// When players are offered a family. Who fights alone has no use for some, and people give others.
ENUM(TreasureOffer, ALWAYS, WITHFRIEND, NEVER)

struct TreasureMeta {
    std::int32_t id = 0;
    std::string title, content, description;
    std::int32_t tag1 = 0;  // its family
    std::int32_t tag2 = 0;  // its tier in the family, 1 to 4, which is its quality too
    std::string icon;
    TreasureCategory category{};
    std::int32_t pvpMode = 0;  // 1: bosses can carry it
    TreasureOffer offer{};
    RECORD(TreasureMeta, id, title, content, description, tag1, tag2, icon, category, pvpMode,
           offer)

    bool operator==(const TreasureMeta& other) const {
        return id == other.id && tag1 == other.tag1 && tag2 == other.tag2;
    }
};

// Whether applying a buff again adds to the one that is there.
ENUM(BuffType, NORMAL, ADDITIVE)

struct BuffData {
    std::int32_t id = 0;
    BuffType type{};
    std::int32_t count = 0;
    RECORD(BuffData, id, type, count)
};

struct StoryData {
    std::int32_t id = 0;
    std::int32_t level = 0;  // its map
    std::string pass;        // its rooms in order, joined by "+"
    RECORD(StoryData, id, level, pass)
};

// What a level multiplies: enemies by the level of the map, epic (purple) and legendary (orange)
// pieces by that of the player.
struct GrowthData {
    std::int32_t level = 0;
    float growthMonsterAttack = 0, growthMonsterHP = 0, growthBossAttack = 0, growthBossHP = 0;
    float growthPurple = 0, growthOrange = 0;
    RECORD(GrowthData, level, growthMonsterAttack, growthMonsterHP, growthBossAttack, growthBossHP,
           growthPurple, growthOrange)
};

ENUM(MedalType, TREASURE, MAP, STORY, MECHANISM, EQUIP, MODE, NONE)

// Something that a level of the player opens, and the medals that it takes.
struct MedalData {
    std::int32_t id = 0, level = 0, medal = 0;
    MedalType type{};
    std::string content;  // by type: an id, or a number and a text joined by "+"
    RECORD(MedalData, id, level, medal, type, content)
};

ENUM(AchievementType, Exclusive, Level, Equipment, Special)
ENUM(NotifyType, Notification, Popup, RedDot)

struct AchievementMeta {
    std::int32_t id = 0;
    std::string name, image;
    std::int32_t priority = 0;  // the smallest is listed first
    std::string description;
    AchievementType type{};
    NotifyType notifyType{};
    RECORD(AchievementMeta, id, name, image, priority, description, type, notifyType)
};

ENUM(LevelRewardType, Star, Moon, Equipment)

// What a level brings in the paid (special) and in the free (general) track.
struct LevelRewardMeta {
    std::int32_t id = 0, level = 0, specialAmount = 0;
    LevelRewardType specialType{};
    std::int32_t generalAmount = 0;
    LevelRewardType generalType{};
    std::string description;
    RECORD(LevelRewardMeta, id, level, specialAmount, specialType, generalAmount, generalType,
           description)
};

// The same for a number of ranked battles.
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

// A room of a map: Terrain1 to Terrain6.
struct TerrainData {
    std::int32_t id = 0;
    std::int32_t enemy = 0;  // how hard it is; a run goes from the easy to the hard
    TerrainType type{};
    RECORD(TerrainData, id, enemy, type)
};

struct SensiData {
    std::string words;
    RECORD(SensiData, words)
};

// How many rows a table must have. Those that an operator may change are not listed.
struct TableSize {
    std::string table;
    std::int32_t rows = 0;
    RECORD(TableSize, table, rows)
};
