#pragma once
// The rows of the tables in share/CSV. Each field has the name of its column. `quality` is 1 for
// plain, 2 for rare, 3 for epic and 4 for legendary.
#include "engine/records/Record.h"
#include "game/data/ItemType.h"

ENUM(WeaponType, NONE = -1, SWORD, STAFF, DUALSWORD)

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
    std::int32_t set = 0;  // position of the item's suit when the inventory is sorted by suit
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

// How the rooms of a run use an enemy. RANGED and MELEE enemies are chosen at random; the others
// only appear in certain rooms. A FLOATINGBOSS floats above the void, a BROOD is called by another
// enemy, and a PLAYERBOSS has a player's equipment.
ENUM(MonsterRole, RANGED, MELEE, BOSS, FLOATINGBOSS, BROOD, PLAYERBOSS)

struct MonsterData {  // a kind of enemy
    std::int32_t id = 0;
    std::string chinese;
    std::int32_t hp = 0, attack = 0;
    float speed = 0;
    MonsterRole melee{};  // not only MELEE, but any role
    std::int32_t map = 0;
    RECORD(MonsterData, id, chinese, hp, attack, speed, melee, map)

    bool IsBoss() const {
        using enum MonsterRole;
        return melee == BOSS || melee == FLOATINGBOSS || melee == PLAYERBOSS;
    }
};

// How a treasure changes the appearance of the player who has it, or of their companion
// (TRANSFORMFRIEND).
ENUM(TreasureCategory, NONE, ENCHANT, WEAPONLEFT, PET, TRANSFORM, TRANSFORMFRIEND, MOUNT,
     WEAPONRIGHT, SURROUNDING)

// When players are offered the treasures of a family: always, only in runs with a companion, or
// never, because NPCs give them away or sell them.
ENUM(TreasureOffer, ALWAYS, WITHFRIEND, NEVER)

struct TreasureMeta {  // a power that players can choose during a run
    std::int32_t id = 0;
    std::string title;
    std::string content;      // short text on its card
    std::string description;  // full text in its dialog
    std::int32_t tag1 = 0;    // number of the treasure's family
    std::int32_t tag2 = 0;    // tier in the family, from 1 to 4; also used as the quality
    std::string icon;
    TreasureCategory category{};
    std::int32_t pvpMode = 0;  // 1 if bosses that copy a player can have this treasure
    TreasureOffer offer{};
    RECORD(TreasureMeta, id, title, content, description, tag1, tag2, icon, category, pvpMode,
           offer)

    bool operator==(const TreasureMeta& other) const {
        return id == other.id && tag1 == other.tag1 && tag2 == other.tag2;
    }
};

// What happens if a buff is applied again before it has ended: nothing, or it becomes stronger.
ENUM(BuffType, NORMAL, ADDITIVE)

struct BuffData {  // a temporary effect on a fighter, such as fire
    std::int32_t id = 0;
    BuffType type{};
    std::int32_t count = 0;  // the game ignores this column of the table
    RECORD(BuffData, id, type, count)
};

struct StoryData {  // the rooms of a story, a battle that one player fights alone
    std::int32_t id = 0;
    std::int32_t level = 0;  // number of the map
    std::string pass;        // ids of the story's rooms in order, joined by "+"
    RECORD(StoryData, id, level, pass)
};

// Factors for the strength of enemies and items. For enemies, `level` is the average level of the
// players in the battle, for items that of the player who has them.
struct GrowthData {
    std::int32_t level = 0;
    float growthMonsterAttack = 0;
    float growthMonsterHP = 0;
    float growthBossAttack = 0;
    float growthBossHP = 0;
    float growthPurple = 0;  // for epic items
    float growthOrange = 0;  // for legendary items
    RECORD(GrowthData, level, growthMonsterAttack, growthMonsterHP, growthBossAttack, growthBossHP,
           growthPurple, growthOrange)
};

ENUM(MedalType, TREASURE, MAP, STORY, MECHANISM, EQUIP, MODE, NONE)

// A feature that a player level unlocks, such as a map, a treasure or a game mode. A level that
// unlocks nothing has a row of the type NONE. Players reach levels by collecting medals.
struct MedalData {
    std::int32_t id = 0;
    std::int32_t level = 0;
    std::int32_t medal = 0;  // medals that are required for the level
    MedalType type{};
    // What the level unlocks. The format depends on `type`: for example the id of the first
    // treasure in a family of treasures, or a map's number and name, joined by "+".
    std::string content;
    RECORD(MedalData, id, level, medal, type, content)
};

ENUM(AchievementType, Exclusive, Level, Equipment, Special)
ENUM(NotifyType, Notification, Popup, RedDot)

struct AchievementMeta {  // an achievement that players can get
    std::int32_t id = 0;
    std::string name;
    std::string image;          // name of the image that shows the badge
    std::int32_t priority = 0;  // smaller numbers are listed first
    std::string description;
    AchievementType type{};
    NotifyType notifyType{};
    RECORD(AchievementMeta, id, name, image, priority, description, type, notifyType)
};

ENUM(LevelRewardType, Star, Moon, Equipment)

// Rewards for reaching a player level. All players get the `general` one; the `special` one
// requires the paid rewards.
struct LevelRewardMeta {
    std::int32_t id = 0;
    std::int32_t level = 0;
    std::int32_t specialAmount = 0;
    LevelRewardType specialType{};
    std::int32_t generalAmount = 0;
    LevelRewardType generalType{};
    std::string description;  // not used
    RECORD(LevelRewardMeta, id, level, specialAmount, specialType, generalAmount, generalType,
           description)
};

// Rewards for a number of ranked duels in a season, like LevelRewardMeta.
struct SeasonalRankRewardMeta {
    std::int32_t id = 0;
    std::int32_t battle = 0;  // number of duels
    std::int32_t specialAmount = 0;
    LevelRewardType specialType{};
    std::int32_t generalAmount = 0;
    LevelRewardType generalType{};
    std::string description;  // not used
    RECORD(SeasonalRankRewardMeta, id, battle, specialAmount, specialType, generalAmount,
           generalType, description)
};

ENUM(TerrainType, NORMAL, CHEST, STORY, BOSS, WAIT, MERCHANT, NONE, EVENT, PLAYERBOSS)

// A room of a map. The rooms of each map are in a table of their own: Terrain1 to Terrain6.
struct TerrainData {
    std::int32_t id = 0;
    std::int32_t enemy = 0;  // number of enemies, which increases during a run
    TerrainType type{};
    RECORD(TerrainData, id, enemy, type)
};

struct SensiData {  // a word that players must not use
    std::string words;
    RECORD(SensiData, words)
};

// How many rows a table must have at least. With these numbers, which are in a table of their own
// called Rows, the game detects incomplete tables.
struct TableSize {
    std::string table;
    std::int32_t rows = 0;
    RECORD(TableSize, table, rows)
};
