#include "game/battle/fighters/Attribute.h"

#include <algorithm>

#include "engine/core/Rounding.h"

static constexpr float speedMax = 14;
static constexpr float attackSpeedMax = 4;
static constexpr float attackSpeedMin = 0.1f;  // clips are stretched by it

static std::int32_t Scaled(std::int32_t original, float share) {
    return Rounded((1 + share) * static_cast<float>(original));
}

void Attribute::Init() {
    RefreshAttribute();
    final.hpCurrent = final.hpMax;
    refreshed.Emit();
}

void Attribute::Refresh() {
    RefreshAttribute();
    refreshed.Emit();
}

void Attribute::Download(const Final& now) {
    final = now;
    refreshed.Emit();
}

void Attribute::RefreshAttribute() {
    const std::int32_t hpMaxBefore = final.hpMax;
    final.hpMax = std::max(Scaled(original.hpMax, multi.hpMax), 1);
    final.attack = Scaled(original.attack, multi.attack);
    final.weapon = Scaled(original.weapon, multi.weapon);
    final.defense = Scaled(original.defense, multi.defense);
    final.attackSpeed =
        std::clamp(original.attackSpeed + add.attackSpeed, attackSpeedMin, attackSpeedMax);
    final.critical = original.critical + add.critical;
    final.criticalEffect = original.criticalEffect + add.criticalEffect;
    final.speed = std::min(original.speed * (1 + multi.speed), speedMax);
    final.attackRange = original.attackRange * (1 + multi.attackRange);
    final.bodyRadius = original.bodyRadius;
    final.coin = original.coin + add.coin;
    final.petAttackMultiplier = original.petAttackMultiplier * (1 + multi.petAttackMultiplier);
    final.petAttackSpeed = std::min(original.petAttackSpeed + add.petAttackSpeed, 1.0f);

    if (hpMaxBefore < 1 || hpMaxBefore == final.hpMax) return;
    const float share = static_cast<float>(final.hpCurrent) / static_cast<float>(hpMaxBefore);
    final.hpCurrent = std::max(Rounded(share * static_cast<float>(final.hpMax)), 1);
    healthScaled.Emit();
}
