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

// A row of the tables Head, Top, Bottom, Weapon, Jewelry, Ring, Pet and Mount. Columns that
// describe the item itself are the same at all levels.
struct LookMeta {  // an item of equipment at one of its levels
    std::int32_t id = 0, level = 0;
    std::string title;  // name of the item
    std::int32_t quality = 0;
    std::int32_t set = 0;     // number of the item's suit, for sorting the inventory
    std::string story;        // text about the item
    bool skinExpose = false;  // not used
    WeaponType type{};        // only for weapons
    std::string slashColor;   // colour of a weapon's slash, RRGGBB
    HeadType headType{};      // what is visible of the face under this head item
    TopType topType{};        // whether the bottom item is visible with this top
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;  // keys of attributes; 0: unused
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;         // amounts of the attributes
    RECORD(LookMeta, id, level, title, quality, set, story, skinExpose, type, slashColor, headType,
           topType, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};

struct EquipData {  // name and description of an attribute, an ability or a suit's skill
    std::int32_t id = 0;
    std::string en;           // English name
    std::string cn;           // Chinese name
    std::string description;  // {1} and {2} are replaced by value1 and value2 of EquipSuitMeta
    std::string activeDesc;   // not used
    RECORD(EquipData, id, en, cn, description, activeDesc)
};

struct EquipSuitMeta {  // strength of a suit's skill at one level
    std::int32_t id = 0;
    std::int32_t equipId = 0;  // id of the suit's skill in the table Equip
    std::int32_t level = 0;
    float value1 = 0, value2 = 0;  // numbers in the description of the skill
    RECORD(EquipSuitMeta, id, equipId, level, value1, value2)
};

struct LookScoreMeta {  // how much an item adds to a player's equipment score
    std::int32_t id = 0, quality = 0, level = 0;  // id, quality and level of the item
    ItemType type{};
    std::int32_t score = 0;  // points that the item adds to the equipment score
    RECORD(LookScoreMeta, id, quality, level, type, score)
};

struct GemMeta {  // a kind of gem
    std::int32_t id = 0;
    std::string name;
    GemType type{};
    std::int32_t quality = 0;
    std::string story;                                            // text about the gem
    std::int32_t k1 = 0, k2 = 0, k3 = 0, k4 = 0, k5 = 0, k6 = 0;  // keys of attributes; 0: unused
    float v1 = 0, v2 = 0, v3 = 0, v4 = 0, v5 = 0, v6 = 0;         // amounts of the attributes
    RECORD(GemMeta, id, name, type, quality, story, k1, k2, k3, k4, k5, k6, v1, v2, v3, v4, v5, v6)
};

// How the rooms of a run use an enemy. RANGED and MELEE enemies are chosen at random; the others
// only appear in certain rooms. A FLOATINGBOSS floats above the void, a BROOD is called by another
// enemy, and a PLAYERBOSS has a player's equipment.
ENUM(MonsterRole, RANGED, MELEE, BOSS, FLOATINGBOSS, BROOD, PLAYERBOSS)

struct MonsterData {  // a kind of enemy
    std::int32_t id = 0;
    std::string chinese;              // Chinese name
    std::int32_t hp = 0, attack = 0;  // full health and attack of the enemy
    float speed = 0;                  // walking speed of the enemy
    MonsterRole melee{};              // role of the enemy, such as MELEE, RANGED or BOSS
    std::int32_t map = 0;             // number of the map on which the enemy appears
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

struct TreasureMeta {  // a power that players can choose during a run
    std::int32_t id = 0;
    std::string title;            // displayed name of the treasure
    std::string content;          // what the treasure does
    std::string description;      // further explanation
    std::int32_t tag1 = 0;        // number of the treasure's family
    std::int32_t tag2 = 0;        // tier in the family, from 1 to 4; also used as the quality
    std::string icon;             // name of the image
    TreasureCategory category{};  // how it changes the player's appearance
    std::int32_t pvpMode = 0;     // 1 if bosses that copy a player can have this treasure
    TreasureOffer offer{};        // when players are offered it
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

struct StoryData {  // a run whose rooms are always the same
    std::int32_t id = 0;
    std::int32_t level = 0;  // number of the map
    std::string pass;        // ids of the story's rooms in order, joined by "+"
    RECORD(StoryData, id, level, pass)
};

// For enemies, `level` is the level of the map, for items that of the player.
struct GrowthData {  // factors for the strength of enemies and items at one level
    std::int32_t level = 0;
    float growthMonsterAttack = 0;  // factor for the attack of ordinary enemies at this level
    float growthMonsterHP = 0;      // factor for the health of ordinary enemies at this level
    float growthBossAttack = 0;     // factor for the attack of bosses at this level
    float growthBossHP = 0;         // factor for the health of bosses at this level
    float growthPurple = 0;         // factor for the attributes of epic items at this level
    float growthOrange = 0;         // factor for the attributes of legendary items at this level
    RECORD(GrowthData, level, growthMonsterAttack, growthMonsterHP, growthBossAttack, growthBossHP,
           growthPurple, growthOrange)
};

ENUM(MedalType, TREASURE, MAP, STORY, MECHANISM, EQUIP, MODE, NONE)

// The feature can be a map, a treasure or a game mode, for example. Players reach levels by
// collecting medals.
struct MedalData {           // a feature that a player level unlocks
    std::int32_t id = 0;     // id of the table row
    std::int32_t level = 0;  // player level that unlocks the feature
    std::int32_t medal = 0;  // medals that are required for the level
    MedalType type{};
    // What the level unlocks. The format depends on `type`: for example a treasure's id, or a map's
    // number and name, joined by "+".
    std::string content;
    RECORD(MedalData, id, level, medal, type, content)
};

ENUM(AchievementType, Exclusive, Level, Equipment, Special)
ENUM(NotifyType, Notification, Popup, RedDot)

struct AchievementMeta {  // an achievement that players can get
    std::int32_t id = 0;
    std::string name;           // name of the achievement
    std::string image;          // name of the image that shows the badge
    std::int32_t priority = 0;  // achievements with a smaller number are listed first
    std::string description;
    AchievementType type{};
    NotifyType notifyType{};  // how players are notified of a new achievement
    RECORD(AchievementMeta, id, name, image, priority, description, type, notifyType)
};

ENUM(LevelRewardType, Star, Moon, Equipment)

struct LevelRewardMeta {             // rewards for reaching a player level
    std::int32_t id = 0;             // id of the table row
    std::int32_t level = 0;          // player level that brings the rewards
    std::int32_t specialAmount = 0;  // amount of the reward that only paying players get
    LevelRewardType specialType{};   // kind of the reward that only paying players get
    std::int32_t generalAmount = 0;  // amount of the reward for all players
    LevelRewardType generalType{};   // kind of the reward for all players
    std::string description;         // not used
    RECORD(LevelRewardMeta, id, level, specialAmount, specialType, generalAmount, generalType,
           description)
};

struct SeasonalRankRewardMeta {  // rewards for a number of ranked duels in a season
    std::int32_t id = 0;
    std::int32_t battle = 0;         // number of duels in the season that earns the reward
    std::int32_t specialAmount = 0;  // amount of the reward that only paying players get
    LevelRewardType specialType{};   // kind of the reward that only paying players get
    std::int32_t generalAmount = 0;  // amount of the reward for all players
    LevelRewardType generalType{};   // kind of the reward for all players
    std::string description;         // not used
    RECORD(SeasonalRankRewardMeta, id, battle, specialAmount, specialType, generalAmount,
           generalType, description)
};

ENUM(TerrainType, NORMAL, CHEST, STORY, BOSS, WAIT, MERCHANT, NONE, EVENT, PLAYERBOSS)

// The rooms of each map are in a table of their own: Terrain1 to Terrain6.
struct TerrainData {  // a room of a map
    std::int32_t id = 0;
    std::int32_t enemy = 0;  // difficulty of the enemies, which increases during a run
    TerrainType type{};
    RECORD(TerrainData, id, enemy, type)
};

struct SensiData {      // a word that players must not use
    std::string words;  // one word or phrase
    RECORD(SensiData, words)
};

// With these numbers the game detects incomplete tables. They are in a table of their own, called
// Rows.
struct TableSize {          // how many rows a table with game data must have at least
    std::string table;      // name of the table with game data
    std::int32_t rows = 0;  // with fewer rows, the table is incomplete
    RECORD(TableSize, table, rows)
};
