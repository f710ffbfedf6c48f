#include "game/battle/run/WayToDoor.h"

#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Door.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleScene.h"

static constexpr float cornerReached = 0.2f;
static constexpr glm::vec3 behindDoor(0, 0, 0.5f);

glm::vec3 WayToDoor(const BattleScene& scene) {
    const Player* me = scene.Me();
    const Door* door = scene.level->door;
    if (!me || !door || !door->willTransfer.Get()) return {};
    const glm::vec3 place = me->transform.WorldPosition();
    const glm::vec3 goal = door->transform.WorldPosition() - behindDoor;
    for (const glm::vec3& corner : scene.level->ground.Path(place, goal)) {
        const glm::vec3 way = (corner - place) * glm::vec3(1, 0, 1);
        if (glm::length(way) > cornerReached) return way;
    }
    return {};
}
