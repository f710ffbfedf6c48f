#include "game/battle/rooms/Level.h"

#include "game/battle/rooms/Door.h"
#include "game/battle/run/BattleData.h"

RoomSpace::RoomSpace(RoomSite built, const RoomPieces& pieces, bool hasPeople)
    : site(std::move(built)), plan(PlanRoom(site)), ground(BoxOf(site)) {
    AddGround(ground, site, plan, pieces);
    if (hasPeople)
        for (const RoomActor& actor : FindNPCs(site.grid, site.map))
            AddObstacle(ground, actor.place);
    ground.Nearest({});  // bakes it
}

Level::Level(Object& object, std::unique_ptr<RoomSpace> built)
    : Component(object),
      space(std::move(built)),
      site(space->site),
      ground(space->ground),
      starts(FindStarts(site.grid, app.Get<BattleData>().Kind().starts)) {
    if (const auto exit = FindDoor(space->plan, app.Get<RoomPieces>())) {
        Object& made = object.AddChild("door");
        made.Add<Transform>(*exit).SetYaw(180);
        door = &made.Add<Door>();
    }
    if (!app.Get<Data>().IsLocalOrRemoteServer()) AddCharacterNPC();
}

void Level::AddCharacterNPC() {
    for (const RoomActor& actor : FindNPCs(site.grid, site.map)) {
        Object& person = object.AddChild(std::to_string(actor.id));
        person.tag = "NPC";
        person.Add<Transform>(actor.place).SetYaw(actor.yaw);
        listNPC.push_back(&person);
    }
}
