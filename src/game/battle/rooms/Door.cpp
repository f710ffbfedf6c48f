#include "game/battle/rooms/Door.h"

#include "engine/core/App.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"

static constexpr float widths[] = {3, 2.8f, 4.4f, 5, 4.6f, 3.6f, 3};  // by map
static constexpr int firstStory = 1, passOfCat = 43;

Door::Door(Object& object)
    : Component(object),
      transform(*object.Find<Transform>()),
      scene(app.Get<BattleScene>()),
      width(widths[scene.data.info.map]) {}

void Door::Start() {
    const bool wasOpen = scene.data.GetCurrentPassData().willDoorActive;
    if (wasOpen || WillActiveDirectlyClient()) ActiveDoorInnerClient();
}

void Door::ActiveDoorInnerClient() {
    if (app.Get<Data>().IsLocalOrRemoteServer()) return;
    willTransfer.Set(true);
    scene.data.GetCurrentPassData().willDoorActive = true;
}

// In rooms that have nothing to clear.
bool Door::WillActiveDirectlyClient() const {
    const BattleData& battle = scene.data;
    const int pass = battle.indexPass.Get();
    if (battle.InStory(firstStory)) return pass == 1 || pass == 5;
    if (battle.IsStorySeasonRank() || battle.IsGuildWar()) return pass == 0;
    if (app.Get<Data>().IsHostStory()) return false;
    const TerrainType type = battle.GetCurrentPassType();
    return type == TerrainType::EVENT || type == TerrainType::CHEST ||
           type == TerrainType::MERCHANT;
}

void Door::Check(bool forceActive) {
    const BattleData& battle = scene.data;
    const bool waits = battle.IsStorySeasonRank() ||
                       (battle.InStory(firstStory) && battle.GetCurrentPassID() == passOfCat);
    if (forceActive || (!waits && !scene.HasLiveEnemy())) ActiveDoorInnerClient();
}

bool Door::Reaches(const Character& player) const {
    return player.transform.WorldPosition().z <= transform.WorldPosition().z &&
           IsInRectangle(width, 1, transform, player);
}
