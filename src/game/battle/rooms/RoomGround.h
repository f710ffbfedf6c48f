#pragma once
#include "engine/nav/NavMesh.h"
#include "game/battle/rooms/RoomPlan.h"

class RoomPieces;

// The geometry of a room that the rules need: walkable ground, door and start positions. It is the
// same on servers and clients.

NavBox GetRoomBounds(const RoomDefinition& definition);  // the box that contains the room's ground

// Adds the ground of all pieces to the mesh, and their obstacles.
void AddGround(NavMesh& mesh, const RoomDefinition& definition,
               const std::vector<PlacedRoomPiece>& placedPieces, const RoomPieces& roomPieces);

// Makes the place of an NPC impassable.
void AddObstacle(NavMesh& mesh, glm::vec3 position);

// Returns the centre of the door's plane, which players walk through to leave; the plane faces -z.
// Some rooms have no door.
std::optional<glm::vec3> FindDoor(const std::vector<PlacedRoomPiece>& placedPieces,
                                  const RoomPieces& roomPieces);

struct SpawnPoints {         // where the players start
    glm::vec3 positionP1{};  // player 1
    glm::vec3 positionP2{};  // player 2
};
enum class SpawnLayout { TwoPlayers, OnePlayer, SnowballFight };  // where players start
SpawnPoints FindPlayerStarts(const PassGrid& grid, SpawnLayout layout);

struct RoomActor {         // an enemy or NPC with its place in the room
    std::int32_t id = 0;   // id of the enemy or NPC; its object has this id as its name
    glm::vec3 position{};  // position of the enemy or NPC
    float yaw = 0;         // direction of the enemy or NPC
};
std::vector<RoomActor> FindEnemies(const PassGrid& grid);
std::vector<RoomActor> FindNPCs(const RoomDefinition& definition);  // only clients create NPCs
