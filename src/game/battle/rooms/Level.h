#pragma once
#include "engine/core/App.h"
#include "engine/nav/NavMesh.h"
#include "game/battle/rooms/RoomGround.h"
#include "game/battle/rooms/RoomPlan.h"

class Door;
class Trap;
struct NPCData;

// The parts of a room that take long to build. They need no App, so another thread can build them.
struct RoomGeometry {
    // `hasNPCs`: whether NPCs are obstacles in the room. Only true on clients.
    RoomGeometry(RoomDefinition roomDefinition, const RoomPieces& roomPieces, bool hasNPCs);

    const RoomDefinition definition;
    const std::vector<PlacedRoomPiece> placedPieces;
    NavMesh navMesh;
};

// The current room of the battle, without its graphics. Its door, traps, NPCs and projectiles are
// children of its object, but fighters are not.
class Level final : public Component {
public:
    Level(Object& object, std::unique_ptr<RoomGeometry> newGeometry, SpawnLayout spawnLayout);

private:
    const std::unique_ptr<RoomGeometry> roomGeometry;

public:
    const RoomDefinition& definition;
    const std::vector<PlacedRoomPiece>& placedPieces;
    NavMesh& navMesh;
    const SpawnPoints spawnPoints;
    Door* door = nullptr;         // some rooms have none
    std::vector<Trap*> listTrap;  // in the same order on all peers
    // Clients only: the room's NPCs. The name of each object is the id of its NPC. The order is
    // that of FindNPCs, because clients send the server indexes in this list.
    std::vector<Object*> listNPC;
    // Returns null if this NPC is not in the room. On the lake map, the merchant and the chest have
    // other ids.
    Object* FindNPC(std::int32_t npcId) const;
    void AddCharacterNPC();  // clients only: creates the room's NPCs
};

const NPCData* GetNPCData(const Object& npc);
