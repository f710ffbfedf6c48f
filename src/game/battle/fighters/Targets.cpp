#include "game/battle/fighters/Targets.h"

#include "engine/core/App.h"
#include "engine/nav/NavAgent.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

static std::vector<Character*> GetLivingFighters(const Fighters& fighters, bool wantsPlayers) {
    std::vector<Character*> living;
    for (Player* player : fighters.listPlayer)
        if (wantsPlayers && !player->IsDead()) living.push_back(player);
    for (const WeakRef<Character>& enemy : fighters.listEnemy)
        if (!wantsPlayers && enemy && !enemy->IsDead()) living.push_back(enemy.Get());
    return living;
}

std::vector<Character*> GetFoes(const Character& fighter) {
    return GetLivingFighters(fighter.fighters, !fighter.IsPlayer());
}

std::vector<Character*> GetAllies(const Character& fighter) {
    return GetLivingFighters(fighter.fighters, fighter.IsPlayer());
}

static glm::vec2 OffsetBetween(const Transform& from, const Transform& to) {
    const glm::vec3 offset = to.WorldPosition() - from.WorldPosition();
    return {offset.x, offset.z};
}

namespace {

// Finds the nearest of several fighters. Those with a large body count as nearer.
class NearestTargetSearch {
public:
    NearestTargetSearch(const Character& searcher, float minDistance)
        : searcher(searcher), maxTargetDistance(minDistance) {}

    void ConsiderAsTarget(const Character& candidate) {
        const float distance = glm::length(OffsetBetween(searcher.transform, candidate.transform));
        if (searcher.IsDead() || distance >= maxTargetDistance + candidate.agent.radius) return;
        nearestTargetId = candidate.net.Id();
        maxTargetDistance = distance;
    }

    std::uint64_t nearestTargetId = 0;

private:
    const Character& searcher;
    float maxTargetDistance;
};

}  // namespace

std::uint64_t FoundEnemy(const Character& player, float minDistance) {
    NearestTargetSearch search(player, minDistance);
    for (const WeakRef<Character>& enemy : player.fighters.listEnemy)
        if (enemy && !enemy->IsDead()) search.ConsiderAsTarget(*enemy);
    return search.nearestTargetId;
}

std::uint64_t FoundPlayerNearest(const Character& enemy, float minDistance) {
    NearestTargetSearch search(enemy, minDistance);
    for (const Player* player : enemy.fighters.listPlayer)
        if (!player->IsDead()) search.ConsiderAsTarget(*player);
    return search.nearestTargetId;
}

std::uint64_t FoundPlayerFarthest(const Character& enemy) {
    std::uint64_t nearestTargetId = 0;
    float farthest = 0;
    if (enemy.IsDead()) return 0;
    for (const Player* player : enemy.fighters.listPlayer) {
        const float distance = glm::length(OffsetBetween(enemy.transform, player->transform));
        if (player->IsDead() || distance <= farthest) continue;
        nearestTargetId = player->net.Id();
        farthest = distance;
    }
    return nearestTargetId;
}

std::uint64_t FindNearestFoe(const Character& fighter, float minDistance) {
    return fighter.IsPlayer() ? FoundEnemy(fighter, minDistance)
                              : FoundPlayerNearest(fighter, unlimitedRange);
}

bool IsEnemyInRange(const Character& enemy, const Character& player) {
    const float reach = player.attribute.final.attackRange * player.transform.scale.x;
    return glm::length(OffsetBetween(player.transform, enemy.transform)) <
           reach + enemy.GetBodyRadius();
}

void RotateToFollow(Transform& transform, const Transform& target, float speed) {
    const glm::vec2 offset = OffsetBetween(transform, target);
    const float distance = glm::length(offset);
    if (distance < 0.00001f) return;
    const glm::vec3 forward = transform.Forward();
    const float sine = (offset.x * forward.z - offset.y * forward.x) / distance;
    transform.SetYaw(transform.Yaw() + sine * speed);
}
