#pragma once
#include "engine/core/App.h"
#include "game/battle/rooms/RoomGround.h"

class Door;
class Trap;
struct NPCData;

// What takes long to build of a room. It needs no app, so that another thread can do it.
struct RoomGeometry {
    // Who stands around is in the way, on clients.
    RoomGeometry(RoomDefinition site, const RoomPieces& pieces, bool hasPeople);

    const RoomDefinition site;
    const std::vector<PlacedPiece> placedPieces;
    NavMesh navMesh;
};

// The room where the battle is, as the rules see it. It stands on the object of all that goes with
// the room.
class Level final : public Component {
public:
    Level(Object& object, std::unique_ptr<RoomGeometry> space);
    void OnDestroy() override;

private:
    const std::unique_ptr<RoomGeometry> geometry;

public:
    const RoomDefinition& site;
    NavMesh& navMesh;
    const SpawnPoints spawnPoints;
    Door* door = nullptr;          // some rooms have none
    std::vector<Trap*> listTrap;   // in the same order on all peers
    std::vector<Object*> listNPC;  // on clients: who and what players meet, named by their ids
    Object* FindNPC(std::int32_t person) const;  // null when it is not in this room

private:
    void AddTraps();
    void AddCharacterNPC();
};

const NPCData* PersonOf(const Object& npc);
