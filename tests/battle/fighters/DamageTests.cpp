#include <doctest/doctest.h>

#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Damage.h"
#include "game/battle/setup/Config.h"
#include "game/data/Data.h"
#include "simulation/EmptyBattle.h"

TEST_CASE("damage depends on attack, defence and type of attack") {
    struct {
        AttackType attackType;
        int defense, expectedDamage;
    } hits[] = {
        {AttackType::NORMAL, 100, 190},    {AttackType::NORMAL, 150, 126},
        {AttackType::CRITICAL, 100, 380},  {AttackType::RANGECRITICAL, 100, 380},
        {AttackType::PETDRAGON, 100, 114}, {AttackType::TRUEUNICORN, 500, 950},
        {AttackType::FIREWORK, 100, 38},   {AttackType::MAX, 100, 999999999},
        {AttackType::NORMAL, 0, 1},  // a defence of 0 must not cause a division by zero
        {AttackType::NORMAL, 1000000, 1},
    };
    App app;
    EmptyBattle battle(app);
    Character &player = battle.AddFighter(EmptyBattle::playerCharacterId),
              &enemy = battle.AddFighter(EmptyBattle::enemyCharacterId);
    player.attribute.final = {.attack = 190,
                              .weapon = 100,
                              .defense = 100,
                              .criticalEffect = 1,
                              .petAttackMultiplier = 0.6f};
    for (const auto& hit : hits) {
        CAPTURE(static_cast<int>(hit.attackType));
        enemy.attribute.final.defense = hit.defense;
        CHECK(CalDamageNumber({player, enemy, hit.attackType}) == hit.expectedDamage);
    }
    enemy.attribute.final = player.attribute.final;
    // Critical hits by enemies cause no extra damage, except those by a boss that copies a player.
    CHECK(CalDamageNumber({enemy, player, AttackType::ENEMYCRITICAL}) == 190);
}
