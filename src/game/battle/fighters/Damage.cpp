#include "game/battle/fighters/Damage.h"

#include <algorithm>
#include <cmath>

#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/rooms/Level.h"

static constexpr std::int32_t maxDamage = 999999999;
static constexpr double pushDelay = 0.2, pushSeconds = 0.1;
static constexpr float smallPush = 0.2f, mediumPush = 1, largePush = 2;  // units

bool CanHitDefender(const HitInfo& hit) {
    const Fighters& fighters = hit.attacker.fighters;
    if (hit.defender.IsDead()) return false;
    if (hit.defender.IsInvincible() && !GetAttackTraits(hit.type).isUnblockable) return false;
    return hit.attacker.IsPlayer() ? !fighters.AreAllPlayersDead() : fighters.HasLiveEnemy();
}

static float GetDamageMultiplier(const HitInfo& hit) {
    const AttackTraits traits = GetAttackTraits(hit.type);
    if (!hit.attacker.FightsAsPlayer()) return 1;
    if (traits.isPetAttack && !traits.isUnblockable)
        return hit.attacker.attribute.final.petAttackMultiplier;
    const auto* treasures = hit.attacker.object.Find<Treasures>();
    return treasures ? treasures->GetDamageMultiplier(hit.type) : traits.damageMultiplier;
}

// Keep the floats and the order of the steps: another calculation could round differently.
std::int32_t CalDamageNumber(const HitInfo& hit) {
    if (hit.type == AttackType::MAX) return maxDamage;
    const AttackTraits traits = GetAttackTraits(hit.type);
    const Attribute::Values& attacker = hit.attacker.attribute.final;
    const std::int32_t defense = traits.ignoresDefence ? 100 : hit.defender.attribute.final.defense;
    if (defense < 1) return 1;
    float damage = static_cast<float>(attacker.attack) * static_cast<float>(attacker.weapon) /
                   static_cast<float>(defense) * GetDamageMultiplier(hit);
    if (auto* treasures = hit.attacker.object.Find<Treasures>())
        damage = treasures->ModifyDamage(hit, damage);
    if (traits.isCritical && hit.attacker.FightsAsPlayer()) damage *= 1 + attacker.criticalEffect;
    auto* defenderTreasures =
        traits.isUnblockable ? nullptr : hit.defender.object.Find<Treasures>();
    if (hit.defender.BlocksHit(hit) ||
        (defenderTreasures && defenderTreasures->TryAbsorbHit(TreasureTrigger::BeforeDamageTaken)))
        return 1;
    return static_cast<std::int32_t>(std::clamp<double>(std::floor(damage), 1, maxDamage));
}

// Returns the position to which a defender is pushed: away from the attacker, up to the edge of the
// walkable area.
static glm::vec3 GetTarget(const Character& attacker, const Character& defender, float push) {
    const glm::vec3 from = defender.transform.WorldPosition();
    const glm::vec3 offset = from - attacker.transform.WorldPosition();
    const float length = glm::length(offset);
    if (length < 0.001f) return from;
    const glm::vec3 to = from + offset * glm::vec3(1, 0, 1) * (push / length);
    return defender.fighters.level->navMesh.Raycast(from, to).value_or(to);
}

// Enemies are pushed by the server, and at once by the client whose player has hit them. Players
// are pushed by their own clients.
static void PushDefenderBack(const HitInfo& hit) {
    const auto& [attacker, defender, type] = hit;
    if (defender.IsPlayer()) {
        if (defender.net.IsOwnedLocally())
            defender.ApplyKnockback(GetTarget(attacker, defender, largePush), pushSeconds);
    } else if (defender.IsPushable() &&
               (defender.net.IsOwnedLocally() || attacker.net.IsOwnedLocally())) {
        const float push = GetAttackTraits(type).isCritical ? mediumPush : smallPush;
        defender.ApplyKnockback(GetTarget(attacker, defender, push), pushSeconds);
    }
}

double GetHitPauseSeconds(AttackType type) {
    if (!GetAttackTraits(type).isMeleeAttack) return 0;
    return type == AttackType::CRITICAL ? 0.3 : 0.2;
}

void OnHitReaction(const HitInfo& hit) {
    const auto& [attacker, defender, type] = hit;
    const AttackTraits traits = GetAttackTraits(type);
    defender.OnHitBy(attacker);
    if (attacker.IsPlayer() && traits.isStaffAttack) PushDefenderBack(hit);
    if (attacker.IsPlayer() && traits.isMeleeAttack) {
        attacker.PauseAnimation(GetHitPauseSeconds(type));
        attacker.app.loop.Delay(defender, pushDelay,
                                [from = WeakRef(attacker), to = WeakRef(defender), type = type] {
                                    if (from) PushDefenderBack({*from, *to, type});
                                });
    }
    attacker.fighters.hitLanded.Emit(hit);
}
