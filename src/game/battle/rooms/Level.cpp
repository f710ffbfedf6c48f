#include "game/battle/rooms/Level.h"

#include "game/battle/rooms/Door.h"
#include "game/battle/run/BattleData.h"

static RoomSite CurrentSite(const App& app) {
    const auto& data = app.Get<BattleData>();
    return {data.info.map,
            data.GetCurrentPassID(),
            data.GetCurrentPassType(),
            app.Get<MatchData>().info.seed,
            data.GetCurrentPassTerrain(),
            data.Kind().hasAuroras};
}

Level::Level(Object& object)
    : Component(object),
      site(CurrentSite(app)),
      plan(PlanRoom(site)),
      ground(BoxOf(site)),
      starts(FindStarts(site.grid, app.Get<BattleData>().Kind().starts)) {
    const auto& pieces = app.Get<RoomPieces>();
    AddGround(ground, site, plan, pieces);
    if (const auto exit = FindDoor(plan, pieces)) {
        Object& made = object.AddChild("door");
        made.Add<Transform>(*exit).SetYaw(180);
        door = &made.Add<Door>();
    }
    if (!app.Get<Data>().IsLocalOrRemoteServer()) AddCharacterNPC();
}

// They stand in the way.
void Level::AddCharacterNPC() {
    for (const RoomActor& actor : FindNPCs(site.grid, site.map)) {
        Object& person = object.AddChild(std::to_string(actor.id));
        person.tag = "NPC";
        person.Add<Transform>(actor.place).SetYaw(actor.yaw);
        listNPC.push_back(&person);
        AddObstacle(ground, actor.place);
    }
}
