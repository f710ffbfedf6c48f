#include "game/battle/fighters/Attribute.h"

#include <algorithm>

#include "engine/core/Rounding.h"
#include "game/battle/fighters/Bonuses.h"

static constexpr float speedMax = 14;
static constexpr float attackSpeedMax = 4;
// Above 0, because the duration of attack clips is divided by it.
static constexpr float attackSpeedMin = 0.1f;

static std::int32_t Scaled(std::int32_t original, float fraction) {
    return RoundToDecimals((1 + fraction) * static_cast<float>(original));
}

Attribute::Values Attribute::AddBonus(const Values& original, const Bonus& totalBonus) {
    Values final = original;
    final.HPMax = std::max(Scaled(original.HPMax, totalBonus.HPMax), 1);
    final.attack = Scaled(original.attack, totalBonus.attack);
    final.weapon = Scaled(original.weapon, totalBonus.weapon);
    final.defense = Scaled(original.defense, totalBonus.defense);
    final.attackSpeed =
        std::clamp(original.attackSpeed + totalBonus.attackSpeed, attackSpeedMin, attackSpeedMax);
    final.critical = original.critical + totalBonus.critical;
    final.criticalEffect = original.criticalEffect + totalBonus.criticalEffect;
    final.speed = std::min(original.speed * (1 + totalBonus.speed), speedMax);
    final.attackRange = original.attackRange * (1 + totalBonus.attackRange);
    final.coin = original.coin + totalBonus.coin;
    final.petAttackMultiplier = original.petAttackMultiplier * (1 + totalBonus.petAttackMultiplier);
    final.petAttackSpeed = std::min(original.petAttackSpeed + totalBonus.petAttackSpeed, 1.0f);
    return final;
}

void Attribute::Refresh(const Bonus& totalBonus) {
    final = AddBonus(original, totalBonus);
    attributesRefreshed.Emit();
}

void Attribute::SetReceivedAttributes(const Values& received) {
    final = received;
    attributesRefreshed.Emit();
}
