#pragma once
#include "engine/nav/NavMesh.h"
#include "game/battle/rooms/RoomPlan.h"

class RoomPieces;

// What a room is to those who walk and fight in it, the same on servers and clients.

NavBox GetRoomBounds(const RoomDefinition& site);  // in which its ground lies

// Adds the ground of its pieces, and their obstacles.
void AddGround(NavMesh& mesh, const RoomDefinition& site, const std::vector<PlacedPiece>& plan,
               const RoomPieces& pieces);

// Somebody who stands there.
void AddObstacle(NavMesh& mesh, glm::vec3 place);

// The middle of the plane that players walk into to leave; it faces -z. Not all rooms have one.
std::optional<glm::vec3> FindDoor(const std::vector<PlacedPiece>& plan, const RoomPieces& pieces);

struct SpawnPoints {
    glm::vec3 positionP1{}, positionP2{};
};
enum class SpawnLayout { Two, Alone, Snowballs };
SpawnPoints FindSpawnPoints(const PassGrid& grid, SpawnLayout players);

// Somebody who has a place in the room. NPCs stand on clients only.
struct RoomActor {
    std::int32_t id = 0;  // of an enemy or NPC, which is also the name of what is made
    glm::vec3 position{};
    float yaw = 0;
};
std::vector<RoomActor> FindEnemies(const PassGrid& grid);
std::vector<RoomActor> FindNPCs(const RoomDefinition& site);
