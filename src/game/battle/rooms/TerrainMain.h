#pragma once
#include <optional>
#include <span>

#include "game/battle/rooms/PassGrids.h"
#include "game/data/Tables.h"

// Return the table rows of a map's rooms. Both throw ContentError if the map or room does not
// exist.
const std::vector<TerrainData>& GetTerrain(const Tables& tables, int map);
const TerrainData& GetTerrainData(const Tables& tables, int map, int id);

// The rooms of a run in their order, with the enemies already chosen. Each peer computes the same
// list from the seed of the match and the tables.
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
    // the rooms with these ids, in this order
    PassList GetPassesByIds(std::vector<std::int32_t> ids);

private:
    std::vector<std::int32_t> ChoosePasses(TerrainType bossType) const;
    PassGrid SetAreaWithEnemy(int number);

    const PassGrids& grids;
    const Tables& tables;
    const int map;
    const std::vector<TerrainData>& rows;
    // ids of the map's enemies, for cells that accept any enemy of a kind
    std::vector<std::int32_t> enemyMelee, enemyRanged;
    std::int32_t seed;  // state of the random numbers; advances with every cell of all rooms
};
