#pragma once
#include <optional>
#include <span>

#include "game/battle/rooms/PassGrid.h"

class PassGrids;
class Tables;
enum class TerrainType : std::int32_t;
struct StoryData;
struct TerrainData;

// Return the table rows of a map's rooms. Both throw ContentError if the map or room does not
// exist.
const std::vector<TerrainData>& GetTerrain(const Tables& tables, int map);
const TerrainData& GetTerrainData(const Tables& tables, int map, int id);

// The rooms of a run in their order, with the enemies in them. Each peer computes the same list
// from the seed of the match and the tables.
struct RoomsOfRun {
    std::vector<std::int32_t> ids;
    std::vector<PassGrid> grids;
};

class TerrainMain {  // chooses the rooms of a run on one map, and the enemies in these rooms
public:
    // Throws ContentError for a map that does not exist.
    TerrainMain(const PassGrids& grids, const Tables& tables, int map, std::int32_t seed);

    RoomsOfRun GetTerrain(bool hasPlayerBoss);  // chooses the rooms of a run
    RoomsOfRun GetTerrainStory(const StoryData& story);
    RoomsOfRun GetRoomsByIds(std::vector<std::int32_t> ids);

private:
    std::vector<std::int32_t> ChooseRandomRooms(TerrainType bossType) const;
    // Returns the cells of a room, with an enemy for each cell that asks for a random one.
    PassGrid SetAreaWithEnemy(int number);

    const PassGrids& grids;
    const Tables& tables;
    const int map;
    const std::vector<TerrainData>& rows;
    std::vector<std::int32_t> enemyMelee;
    std::vector<std::int32_t> enemyRanged;
    std::int32_t seed;  // for random rooms and enemies; SetAreaWithEnemy changes it for every cell
};
