#include "game/battle/commands/Hand.h"

#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Door.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleScene.h"

static constexpr float cornerReached = 0.2f;
static constexpr glm::vec3 behindDoor(0, 0, 0.5f);

Hand& Hand::Of(const App& client) {
    Object& scene = client.Get<BattleScene>().object;
    Hand* hand = scene.Find<Hand>();
    return hand ? *hand : scene.Add<Hand>();
}

Hand::Hand(Object& scene) : Component(scene), scene(app.Get<BattleScene>()) {}

void Hand::Update() {
    const bool isAtRest = stick == glm::vec3(0);
    scene.isLed = isAlone || plays || !isAtRest;
    Player* me = scene.Me();
    if (me && scene.isLed) me->SkillMoveOrAttack(plays && isAtRest ? Way(*me) : stick);
}

glm::vec3 Hand::Way(Player& me) {
    const glm::vec3 place = me.transform.WorldPosition();
    if (app.loop.clock.EveryFifthFrame()) {
        path = scene.level->ground.Path(place, Goal(me));
        me.revival.ReviveClient();
    }
    for (const glm::vec3& corner : path) {
        const glm::vec3 way = (corner - place) * glm::vec3(1, 0, 1);
        if (glm::length(way) > cornerReached) return way;
    }
    return {};
}

// To where its blows reach somebody; then to a companion who has fallen, and into the open door.
glm::vec3 Hand::Goal(const Player& me) const {
    const Player* companion = scene.Friend();
    if (companion && companion->IsDead() && !scene.HasLiveEnemy())
        return companion->transform.WorldPosition();
    const Door* door = scene.level->door;
    if (door && door->willTransfer.Get()) return door->transform.WorldPosition() - behindDoor;
    const auto* enemy = me.session.Find<Character>(me.enemyNearest);
    const bool hasWay = enemy && !enemy->IsDead() && me.targetNetId == 0;
    return (hasWay ? *enemy : me).transform.WorldPosition();
}
