#include "game/battle/rooms/Level.h"

#include <algorithm>

#include "engine/core/Transform.h"
#include "game/data/NPCs.h"

RoomGeometry::RoomGeometry(RoomDefinition roomDefinition, const RoomPieces& roomPieces,
                           bool hasNPCs)
    : definition(std::move(roomDefinition)),
      placedPieces(PlanRoom(definition)),
      navMesh(GetRoomBounds(definition)) {
    AddGround(navMesh, definition, placedPieces, roomPieces);
    if (hasNPCs)
        for (const RoomActor& actor : FindNPCs(definition)) AddObstacle(navMesh, actor.position);
    // The mesh for finding paths is computed at the first search. This search has no other purpose
    // than to compute it now, on the thread that prepares the room.
    navMesh.FindNearestNavPoint({});
}

Level::Level(Object& object, std::unique_ptr<RoomGeometry> newGeometry, SpawnLayout spawnLayout)
    : Component(object),
      roomGeometry(std::move(newGeometry)),
      definition(roomGeometry->definition),
      placedPieces(roomGeometry->placedPieces),
      navMesh(roomGeometry->navMesh),
      spawnPoints(FindPlayerStarts(definition.grid, spawnLayout)) {}

void Level::AddCharacterNPC() {
    for (const RoomActor& actor : FindNPCs(definition)) {
        Object& npc = object.AddChild(std::to_string(actor.id));
        npc.Add<Transform>(actor.position).SetYaw(actor.yaw);
        listNPC.push_back(&npc);
    }
}

const NPCData* GetNPCData(const Object& npc) { return FindNPCData(std::atoi(npc.name.c_str())); }

Object* Level::FindNPC(std::int32_t npcId) const {
    const auto found =
        std::ranges::find(listNPC, std::to_string(npcId), [](auto* npc) { return npc->name; });
    return found == listNPC.end() ? nullptr : *found;
}
