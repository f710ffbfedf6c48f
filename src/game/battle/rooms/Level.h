#pragma once
#include "engine/core/App.h"
#include "game/battle/rooms/RoomGround.h"

class Door;

// The room where the battle is, as the rules see it. It stands on the object of all that goes with
// the room.
class Level final : public Component {
public:
    explicit Level(Object& object);

    const RoomSite site;
    const std::vector<StandingPiece> plan;
    NavMesh ground;
    const RoomStarts starts;
    Door* door = nullptr;          // some rooms have none
    std::vector<Object*> listNPC;  // on clients: who and what players meet, named by their ids

private:
    void AddCharacterNPC();
};
