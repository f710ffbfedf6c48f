#pragma once
// Rows of the tables for rooms and stories. Each field has the name of its column.
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

ENUM(TerrainType, NORMAL, CHEST, STORY, BOSS, WAIT, MERCHANT, NONE, EVENT, PLAYERBOSS)

// A room of a map. The rooms of each map are in a table of their own: Terrain1 to Terrain6.
struct TerrainData {
    std::int32_t id = 0;
    std::int32_t enemy = 0;  // number of enemies; in a run, fights with fewer enemies come first
    TerrainType type{};
    RECORD(TerrainData, id, enemy, type)
};

struct StoryData {  // the rooms of a story, a battle that one player fights alone
    std::int32_t id = 0;
    std::int32_t level = 0;  // number of the map
    std::string pass;        // ids of the story's rooms in order, joined by "+"
    RECORD(StoryData, id, level, pass)
};
