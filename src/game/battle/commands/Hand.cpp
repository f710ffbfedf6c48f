#include "game/battle/commands/Hand.h"

#include "game/battle/enemies/Brain.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Door.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleScene.h"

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

static glm::vec3 Flat(glm::vec3 way) { return way * glm::vec3(1, 0, 1); }

// Out of the reach of an enemy that winds up or strikes; zero when it is out already.
static glm::vec3 WayOut(const Player& me, const Character& enemy) {
    static constexpr float margin = 0.6f;
    const auto* brain = enemy.object.Find<Brain>();
    const bool isStriking =
        brain && brain->Current() && !enemy.IsDead() &&
        (brain->State() == SkillStates::WILLATTACK || brain->State() == SkillStates::ATTACKING);
    if (!isStriking) return {};
    const Skill& skill = *brain->Current();
    const glm::vec3 way = Flat(me.transform.WorldPosition() - enemy.transform.WorldPosition());
    const glm::vec3 ahead = enemy.transform.Ahead(), aside(ahead.z, 0, -ahead.x);
    const float forward = glm::dot(way, ahead), side = glm::dot(way, aside);
    const float safe = me.BodyRadius() + margin;
    const auto isInLane = [&](const Area& area, float length) {
        return forward > -safe && forward < length + safe &&
               std::abs(side) < area.across / 2 + safe;
    };
    const glm::vec3 toSide = side < 0 ? -aside : aside;
    if (skill.touch && isInLane(*skill.touch, skill.distance + skill.touch->size)) return toSide;
    for (const Area& area : skill.areas) {
        if (area.kind == Area::Box && isInLane(area, area.size)) return toSide;
        if (area.kind != Area::Box && glm::length(way) < area.size + safe)
            return glm::length(way) > 0.01f ? glm::normalize(way) : ahead;
    }
    return {};
}

glm::vec3 Hand::Way(Player& me) {
    glm::vec3 out{0};
    for (const Ref<Character>& enemy : scene.listEnemy)
        if (enemy) out += WayOut(me, *enemy);
    const glm::vec3 place = me.transform.WorldPosition();
    if (glm::length(out) > 0.1f) {  // unless a wall is in the way: then it fights on
        const glm::vec3 step = scene.level->ground.Walk(place, place + 0.5f * glm::normalize(out));
        if (glm::length(Flat(step - place)) > 0.3f) return out;
    }

    if (app.loop.clock.EveryFifthFrame()) {
        path = scene.level->ground.Path(place, Goal(me));
        me.revival.ReviveClient();
    }
    // Corners that one step reaches are behind it: going back for one, it would never get round.
    const float step = me.attribute.final.speed * static_cast<float>(app.loop.clock.Delta());
    while (!path.empty() && glm::length(Flat(path.front() - place)) <= step)
        path.erase(path.begin());
    return path.empty() ? glm::vec3(0) : Flat(path.front() - place);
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
