#include "game/battle/commands/Dangers.h"

#include <algorithm>

#include "game/battle/enemies/Enemy.h"
#include "game/battle/enemies/Reach.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/rooms/Trap.h"
#include "game/battle/run/BattleScene.h"

static constexpr float margin = 0.3f;
static constexpr float reaction = 0.3f, foresight = 0.8f;  // seconds

Dangers::Dangers(const Player& me) : me(me) {
    const BattleScene& scene = me.scene;
    const auto add = [this](const std::vector<Threat>& threats) {
        dangers.insert(dangers.end(), threats.begin(), threats.end());
    };
    for (const Ref<Character>& enemy : scene.listEnemy)
        if (enemy) add(ThreatsOf(static_cast<const Enemy&>(*enemy)));
    for (const auto& child : scene.level->object.Children()) {
        if (const auto* running = child->Find<RunningHazard>()) add(ThreatsOf(*running));
        if (const auto* shot = child->Find<TrapShot>())
            add({{{Area::Box, TrapShot::speed * foresight, TrapShot::width}, shot->transform}});
    }
    if (!scene.HasLiveEnemy()) return;
    for (const Trap* trap : scene.level->listTrap)
        if (trap->kind == TrapKind::Bonfire || trap->Warning() >= 0)
            add({{trap->ground, trap->transform}});
}

bool Dangers::IsAt(glm::vec3 step, float soon) const {
    return std::ranges::any_of(dangers, [&](Threat danger) {
        danger.from.place -= step;
        danger.area.size += margin;
        if (danger.area.kind == Area::Box) danger.area.across += 2 * margin;
        return danger.due < soon && Reaches(danger.area, danger.from, me);
    });
}

bool Dangers::IsGround(glm::vec3 step) const {
    const glm::vec3 place = me.transform.WorldPosition();
    return glm::length(me.scene.level->ground.Walk(place, place + step) - place - step) < 0.2f;
}

// Blows go on until the last moment.
glm::vec3 Dangers::WayOut() const {
    static constexpr float farthest = 6, stride = 0.4f, whenever = 100;
    static constexpr int ways = 12;
    if (!IsAt(glm::vec3(0), whenever)) return {};
    for (float distance = stride; distance < farthest; distance += stride)
        for (int i = 0; i < ways; ++i) {
            const float yaw = glm::radians(360.0f / ways * static_cast<float>(i));
            const glm::vec3 way(std::sin(yaw), 0, std::cos(yaw));
            if (IsAt(distance * way, whenever) || !IsGround(distance * way)) continue;
            const float takes = distance / me.attribute.final.speed;
            return IsAt(glm::vec3(0), takes + reaction) ? way : glm::vec3(0);
        }
    return {};
}
