#include "game/battle/enemies/Enemy.h"

#include "engine/core/App.h"
#include "game/battle/enemies/EnemyAttribute.h"
#include "game/battle/fighters/PlayerAttributes.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleScene.h"

Enemy::Enemy(Object& object)
    : Character(object), enemyID(std::atoi(object.name.c_str())), isBoss(IsBoss(enemyID)) {
    agent.pushable = !isBoss;
}

void Enemy::InitAttribute() {
    const float bodyRadius = attribute.original.bodyRadius;
    const auto& tables = app.Get<Tables>();
    const BattleData& battle = app.Get<BattleData>();
    const auto& data = app.Get<Data>();
    const bool hasQuitFriend = app.Get<BattleScene>().hasQuitFriend.Get();
    if (enemyID == playerBoss) {
        const StructUser* user = battle.GetPlayerBoss();
        const BossAgainst players = data.IsHostOrHostStory() ? BossAgainst::One
                                    : hasQuitFriend          ? BossAgainst::Left
                                                             : BossAgainst::Two;
        if (user) {
            attribute.original = GetPlayerBossAttributes(tables, *user, players);
            weaponType = GetWeaponType(tables, *user);
        }
    } else {
        const MonsterData& row = tables.GetMonster(enemyID);
        const Party party = data.IsHostStory()               ? Party::Story
                            : data.IsHost() || hasQuitFriend ? Party::One
                                                             : Party::Two;
        const EnemyStrength strength =
            StrengthOf(row, tables.GetGrowth(battle.info.levelMap), party);
        attribute.original = {.hpMax = strength.hpMax,
                              .attack = strength.attack,
                              .weapon = 100,
                              .defense = 100,
                              .attackSpeed = 1,
                              .speed = row.speed};
    }
    attribute.original.bodyRadius = bodyRadius;
}
