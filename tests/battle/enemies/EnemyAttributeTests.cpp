#include <doctest/doctest.h>

#include "game/battle/enemies/EnemyAttribute.h"

TEST_CASE(
    "enemies have a different strength against one player, against two players and in a "
    "single-player story") {
    const GrowthData noGrowth{1, 1, 1, 1, 1}, highGrowth{9, 1.1f, 1.2f, 1.3f, 1.2f};
    struct {
        MonsterRole enemyRole;
        int hp, attack;
        const GrowthData& growth;
        Party party;
        int expectedHpMax, expectedAttack;
    } rows[] = {
        {MonsterRole::MELEE, 1000, 100, noGrowth, Party::TwoPlayers, 1160, 154},
        // 25 * 1.54 is 38.5, which is rounded to the nearest even number.
        {MonsterRole::MELEE, 1000, 25, noGrowth, Party::TwoPlayers, 1160, 38},
        {MonsterRole::MELEE, 1000, 15, noGrowth, Party::TwoPlayers, 1160, 23},
        {MonsterRole::MELEE, 999, 99, highGrowth, Party::OnePlayer, 1198, 108},
        {MonsterRole::BOSS, 10000, 100, noGrowth, Party::TwoPlayers, 15400, 154},
        {MonsterRole::BOSS, 10000, 100, highGrowth, Party::Story, 3600, 130},
        {MonsterRole::MELEE, 1000, 100, noGrowth, Party::Story, 1000, 100},
    };
    for (const auto& row : rows) {
        const EnemyStrength strength = GetEnemyStrength(
            {.hp = row.hp, .attack = row.attack, .melee = row.enemyRole}, row.growth, row.party);
        CHECK(strength.HPMax == row.expectedHpMax);
        CHECK(strength.attack == row.expectedAttack);
    }
}
