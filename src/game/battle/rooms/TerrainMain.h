#pragma once
#include <optional>
#include <span>

#include "game/battle/rooms/PassGrids.h"
#include "game/data/Tables.h"

// What is known of the rooms of a map. Both throw ContentError for one that does not exist.
const std::vector<TerrainData>& GetTerrain(const Tables& tables, int map);
const TerrainData& GetTerrainData(const Tables& tables, int map, int id);

// The rooms of a run in their order, with their enemies drawn. Every peer works them out alone,
// from the seed of the match and the tables.
struct PassList {
    std::vector<std::int32_t> ids;
    std::vector<PassGrid> grids;
};

class TerrainMain {
public:
    // Throws ContentError for a map that does not exist.
    TerrainMain(const PassGrids& grids, const Tables& tables, int map, std::int32_t seed);

    PassList GetTerrain(bool hasPlayerBoss);
    PassList GetTerrainStory(const StoryData& story);
    PassList GetTerrainOf(std::vector<std::int32_t> ids);  // these rooms

private:
    std::vector<std::int32_t> ChoosePasses(TerrainType boss) const;
    PassGrid SetAreaWithEnemy(int number);

    const PassGrids& grids;
    const Tables& tables;
    const int map;
    const std::vector<TerrainData>& rows;
    std::vector<std::int32_t> enemyMelee, enemyRanged;  // of the map, for the open places
    std::int32_t seed;  // goes on from cell to cell, through all rooms
};
