#pragma once
// Rows of the tables for player levels and rewards. Each field has the name of its column.
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

ENUM(MedalType, TREASURE, MAP, STORY, MECHANISM, EQUIP, MODE, NONE)

// A feature that a player level unlocks, such as a map, a treasure or a game mode. A level that
// unlocks nothing has a row of the type NONE.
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

ENUM(LevelRewardType, Star, Moon, Equipment)

// Rewards for reaching a player level. All players get the `general` one. Those who have paid for
// more rewards also get the `special` one.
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
