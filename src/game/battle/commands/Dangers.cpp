#include "game/battle/commands/Dangers.h"

#include <algorithm>

#include "game/battle/enemies/Enemy.h"
#include "game/battle/enemies/Reach.h"
#include "game/battle/enemies/RunningHazard.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleScene.h"

static constexpr float margin = 0.3f;
static constexpr float reaction = 0.3f, foresight = 0.8f;  // seconds

Dangers::Dangers(const Player& me) : me(me) {
    for (const Ref<Character>& enemy : me.scene.listEnemy)
        if (enemy && !enemy->IsDead()) Add(static_cast<const Enemy&>(*enemy));
    for (const auto& child : me.scene.level->object.Children())
        if (const auto* running = child->Find<RunningHazard>()) Add(*running);
}

void Dangers::Add(const Enemy& enemy) {
    const Brain& brain = enemy.brain;
    const SkillStates state = brain.State();
    if (state != SkillStates::WILLATTACK && state != SkillStates::ATTACKING) return;
    const Skill& skill = *brain.Current();
    const float due = brain.Seconds(std::max(0.0f, skill.preAttackTime - brain.Elapsed()));
    Spot from = enemy.transform;
    if (const auto& course = brain.Way()) {
        const glm::vec3 goal(course->x, from.place.y, course->z), way = goal - from.place;
        if (skill.touch)
            dangers.push_back({{.kind = Area::Box,
                                .size = glm::length(way) + skill.touch->size,
                                .across = skill.touch->across},
                               {from.place, glm::degrees(std::atan2(way.x, way.z))},
                               due});
        from.place = goal;
    }
    for (const Area& area : skill.areas) dangers.push_back({area, from, due});
}

void Dangers::Add(const RunningHazard& running) {
    if (running.IsOver()) return;
    const float due = std::max(0.0f, running.hazard.first - running.Age());
    for (Area area : running.hazard.areas) {
        if (running.hazard.isCut) area.size = running.reach;
        if (running.seconds > 0 && area.kind == Area::Circle)  // and what lies in its way
            area = {.kind = Area::Box,
                    .size = area.size + running.distance / running.seconds * foresight,
                    .across = 2 * area.size};
        dangers.push_back({area, *running.object.Find<Transform>(), due});
    }
}

bool Dangers::IsAt(glm::vec3 step, float soon) const {
    return std::ranges::any_of(dangers, [&](Danger danger) {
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
