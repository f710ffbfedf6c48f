#pragma once
#include <optional>
#include <span>

#include "game/battle/rooms/PassGrids.h"
#include "game/data/Tables.h"

// Return the table rows of a map's rooms. Both throw ContentError if the map or room does not
// exist.
const std::vector<TerrainData>& GetTerrain(const Tables& tables, int map);
const TerrainData& GetTerrainData(const Tables& tables, int map, int id);

// The rooms of a run in their order, with the enemies in them. Each peer computes the same list
// from the seed of the match and the tables.
struct RoomsOfRun {
    std::vector<std::int32_t> ids;  // ids of the rooms
    std::vector<PassGrid> grids;    // cells of the rooms
};

class TerrainMain {  // chooses the rooms of a run on one map, and the enemies in these rooms
public:
    // Throws ContentError for a map that does not exist.
    TerrainMain(const PassGrids& grids, const Tables& tables, int map, std::int32_t seed);

    RoomsOfRun GetTerrain(bool hasPlayerBoss);           // chooses the rooms of a run
    RoomsOfRun GetTerrainStory(const StoryData& story);  // the rooms of this story
    // the rooms with these ids, in this order
    RoomsOfRun GetRoomsByIds(std::vector<std::int32_t> ids);

private:
    std::vector<std::int32_t> ChooseRandomRooms(TerrainType bossType) const;
    // Chooses an enemy for each cell that asks for a random enemy.
    PassGrid SetAreaWithEnemy(int number);  // returns the cells of a room, with its enemies

    const PassGrids& grids;
    const Tables& tables;
    const int map;                          // number of the map
    const std::vector<TerrainData>& rows;   // table rows of the map's rooms
    std::vector<std::int32_t> enemyMelee;   // ids of the map's melee enemies
    std::vector<std::int32_t> enemyRanged;  // ids of the map's ranged enemies
    std::int32_t seed;  // for random enemies; SetAreaWithEnemy changes it for every cell
};
