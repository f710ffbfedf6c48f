#include "game/battle/rooms/LevelCharacter.h"

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"
#include "game/data/EnemyKinds.h"

void AddEnemy(BattleScene& scene) {
    auto& session = scene.app.Get<NetSession>();
    for (const Ref<Character>& before : scene.listEnemy)
        if (before) session.Despawn(before->object);
    scene.listEnemy.clear();

    for (const RoomActor& actor : FindEnemies(scene.level->site.grid)) {
        if (actor.id == playerBoss && !scene.data.GetPlayerBoss()) {
            scene.app.log.LogWarning("a room waits for a player's boss, and there is none");
            continue;
        }
        AddEnemy(scene, actor);
    }
}

void AddEnemy(BattleScene& scene, const RoomActor& actor) {
    auto& session = scene.app.Get<NetSession>();
    Object& enemy = session.Create(std::to_string(actor.id));
    auto& transform = *enemy.Find<Transform>();
    transform.position = actor.place;
    transform.SetYaw(actor.yaw);
    session.Spawn(enemy);
}
