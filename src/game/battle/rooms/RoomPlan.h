#pragma once
#include <glm/glm.hpp>
#include <string>
#include <vector>

#include "game/battle/rooms/PassGrid.h"
#include "game/data/Tables.h"

// Decides which models are placed where in a room. All peers get the same result, because random
// choices depend only on the seed and the cell.

struct RoomDefinition {
    // `seed`: the seed of the match. Throws ContentError if the room does not exist.
    RoomDefinition(const Tables& tables, int map, int id, PassGrid grid, std::int32_t seed = 1);

    bool IsSquareMap() const;  // whether the floor consists of tiles, not of one large piece
    // On map 4, all rooms without a fight are in a cave.
    bool ShouldUnderGround() const;       // whether the room is in a cave
    bool IsFloatingCell(int code) const;  // whether this cell has an enemy that floats above a gap
    bool IsCellWithoutFloor(int code) const;

    Tables tables;
    int map;                 // 1 to 6
    int id;                  // id of the room
    TerrainType type;        // kind of room, such as a fight, a chest or a merchant
    std::int32_t seed;       // seed of the match
    PassGrid grid;           // the cells of the room
    bool hasAuroras = true;  // northern lights, which only map 2 has
};

struct PlacedRoomPiece {    // a model with its place in the room
    std::string name;       // name of the piece's model
    glm::vec3 position{0};  // position of the piece
    float yaw = 0;          // degrees
    glm::vec3 scale{1};     // walls are mirrored by negative scales
    int x = 0, y = 0;       // the grid cell of the piece

    glm::mat4 GetWorldMatrix() const;
};

std::vector<PlacedRoomPiece> PlanRoom(const RoomDefinition& definition);
