#include "game/battle/run/stories/MinSecondsToBeat.h"

#include <algorithm>

#include "game/battle/fighters/PlayerAttributes.h"

double GetMinSecondsToBeat(const Tables& tables, const StructUser& boss, const StructUser& player) {
    // Limit for a player's damage per second, even with the best treasures. It is given as a number
    // of average hits without treasures, and is multiplied by the player's attack speed.
    constexpr float maxHitsPerSecond = 8;
    const Attribute::Values bossAttributes =
        GetPlayerBossAttributes(tables, boss, BossOpponents::One);
    const Attribute::Values playerAttributes = GetPlayerAttributes(tables, player);
    const float critical =
        std::clamp(playerAttributes.critical, 0.0f, 1.0f) * playerAttributes.criticalEffect;
    const float damagePerHit =
        static_cast<float>(playerAttributes.attack) * static_cast<float>(playerAttributes.weapon) /
        static_cast<float>(std::max(bossAttributes.defense, 1)) * (1 + critical);
    return static_cast<float>(bossAttributes.HPMax) /
           (maxHitsPerSecond * std::max(playerAttributes.attackSpeed, 1.0f) * damagePerHit);
}
