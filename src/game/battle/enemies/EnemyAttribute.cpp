#include "game/battle/enemies/EnemyAttribute.h"

#include "engine/core/Rounding.h"

EnemyStrength GetEnemyStrength(const MonsterData& enemy, const GrowthData& growth, Party party) {
    const bool isBoss = enemy.IsBoss();
    auto health = static_cast<float>(enemy.hp), attack = static_cast<float>(enemy.attack);
    if (party == Party::Story && isBoss) health *= 0.3f;
    if (party == Party::TwoPlayers) {
        health *= isBoss ? 1.54f : 1.16f;
        attack = static_cast<float>(RoundToDecimals(attack * 1.54f));
    }
    health *= isBoss ? growth.growthBossHP : growth.growthMonsterHP;
    attack *= isBoss ? growth.growthBossAttack : growth.growthMonsterAttack;
    return {RoundToDecimals(std::floor(health)), RoundToDecimals(std::floor(attack))};
}
