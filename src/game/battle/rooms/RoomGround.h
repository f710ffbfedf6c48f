#pragma once
#include <cstdint>
#include <glm/glm.hpp>
#include <optional>
#include <vector>

class NavMesh;
class RoomPieces;
struct NavBox;
struct PassGrid;
struct PlacedRoomPiece;
struct RoomDefinition;

// The functions below compute the parts of a room that the rules need: walkable ground, door and
// start positions. They are the same on servers and clients, except that only clients treat NPCs as
// obstacles.

NavBox GetRoomBounds(const RoomDefinition& definition);

// Adds the ground of the pieces to the mesh, and their obstacles.
void AddGround(NavMesh& mesh, const RoomDefinition& definition,
               const std::vector<PlacedRoomPiece>& placedPieces, const RoomPieces& roomPieces);

// Makes the place of an NPC impassable.
void AddObstacle(NavMesh& mesh, glm::vec3 position);

// Returns the centre of the door's opening, which faces -z. Players leave when they stand directly
// in front of it. Some rooms have no door.
std::optional<glm::vec3> FindDoor(const std::vector<PlacedRoomPiece>& placedPieces,
                                  const RoomPieces& roomPieces);

struct SpawnPoints {
    glm::vec3 positionP1{};
    glm::vec3 positionP2{};
};
enum class SpawnLayout { TwoPlayers, OnePlayer, SnowballFight };
SpawnPoints FindPlayerStarts(const PassGrid& grid, SpawnLayout layout);

struct RoomActor {        // an enemy or NPC with its place in the room
    std::int32_t id = 0;  // id of the enemy or NPC; its object has this id as its name
    glm::vec3 position{};
    float yaw = 0;
};
std::vector<RoomActor> FindEnemies(const PassGrid& grid);
std::vector<RoomActor> FindNPCs(const RoomDefinition& definition);
