#include <doctest/doctest.h>

#include "engine/nav/NavAgent.h"
#include "game/battle/enemies/DropLoot.h"
#include "game/battle/fighters/Anim.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/MountType.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/fighters/Treasures.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/setup/BattleData.h"
#include "game/battle/setup/Config.h"
#include "game/data/Data.h"
#include "game/data/Looks.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "simulation/SimBattle.h"

namespace {

// A battle with a single player, who only moves when a test moves the stick. There are enemies in
// its first room.
struct SinglePlayerBattle {
    SinglePlayerBattle() : host(ModeType::HOST, 1, {.usesBots = false, .killsEnemies = false}) {
        auto& config = host.app.Get<Config>();
        config.willMock = true;
        config.mockMapNumber = 1;
        config.mockRoomIds = {18, 12};
        const auto& user = host.app.Get<Data>().me;
        user->equipLook.Set(static_cast<int>(ItemType::MOUNT),
                            FillInQuality(host.app.Get<Tables>(),
                                          {.id = 16, .count = 1, .typeItem = ItemType::MOUNT}));
        host.app.Get<BattleData>().Init({user}, {ModeType::HOST});
        host.JoinBattle({});
        host.app.RunFrame();
    }

    Player& Me() const { return *host.Me(); }
    BattleScene& GetScene() const { return host.app.Get<BattleScene>(); }
    void MoveStick(double seconds, glm::vec3 stick) {
        for (int frame = 0; frame < std::lround(seconds * 60); ++frame) {
            Me().SkillMoveOrAttack(stick);
            host.app.RunFrame();
        }
    }

    SimPeer host;
};

}  // namespace

TEST_CASE("the on-screen stick moves the player, who slides along walls") {
    SinglePlayerBattle battle;
    Player& me = battle.Me();
    const glm::vec3 startPosition = me.transform.position;
    battle.MoveStick(0.5, {0, 0, 7});  // the speed does not depend on how far the stick is pushed
    CHECK(me.transform.position.z - startPosition.z == doctest::Approx(5.5 * 0.5).epsilon(0.01));
    CHECK(me.anim.IsWalking());
    CHECK(me.mount.Get() == MountType::HORSE);
    CHECK(std::abs(me.transform.Yaw()) < 5);

    battle.MoveStick(3, {-1, 0, 1});
    const glm::vec3 wallPosition = me.transform.position;
    CHECK(wallPosition.x > -1.5f);
    CHECK(wallPosition.z > startPosition.z + 6);  // the player has slid along the wall
    CHECK(me.transform.Yaw() == doctest::Approx(-45).epsilon(0.1));

    battle.MoveStick(0.1, {0, 0, 0});
    CHECK(!me.anim.IsWalking());
    me.Freeze(ControlLockReason::Stone, true);
    me.SetControlLock(ControlLockReason::Emote, true);
    me.SetControlLock(ControlLockReason::Emote, false);
    battle.MoveStick(0.5, {0, 0, -1});
    CHECK(me.transform.position == wallPosition);
    me.Freeze(ControlLockReason::Stone, false);
    battle.MoveStick(0.5, {0, 0, -1});
    CHECK(me.transform.position != wallPosition);

    me.Freeze(ControlLockReason::Stone, true);
    CHECK(!me.treasures.IsWalking());
    me.Freeze(ControlLockReason::Stone, false);
    battle.MoveStick(0.1, {0, 0, -1});
    CHECK(me.anim.IsWalking());
}

TEST_CASE("players and enemies target the nearest living opponent within reach") {
    SinglePlayerBattle battle;
    Player& me = battle.Me();
    auto& enemies = battle.GetScene().fighters.listEnemy;
    REQUIRE(enemies.size() >= 2);
    Character &firstEnemy = *enemies[0], &secondEnemy = *enemies[1];
    enemies.resize(2);
    auto placeEnemies = [&](float firstDistance, float secondDistance) {
        firstEnemy.transform.position = me.transform.position + glm::vec3(firstDistance, 0, 0);
        secondEnemy.transform.position = me.transform.position + glm::vec3(0, 0, secondDistance);
    };
    firstEnemy.agent.radius = secondEnemy.agent.radius = 0.5f;

    placeEnemies(5.4f, 9);
    CHECK(FoundEnemy(me, 5) == firstEnemy.net.Id());
    CHECK(FoundEnemy(me, 4) == 0);
    placeEnemies(3, 3.2f);
    // The search replaces the enemy that it has found by a later one, unless that is farther away
    // by more than the radius of its body. So the second enemy is chosen.
    CHECK(FoundEnemy(me, 5) == secondEnemy.net.Id());
    firstEnemy.TakeDamage(firstEnemy.hpState.Get().hp, 0);
    placeEnemies(1, 4);
    CHECK(FoundEnemy(me, 5) == secondEnemy.net.Id());
    firstEnemy.hpState.Set({10});
    CHECK(FoundPlayerNearest(firstEnemy, 5) == me.net.Id());
    CHECK(FoundPlayerFarthest(firstEnemy) == me.net.Id());
    placeEnemies(0, 0);
    CHECK(FoundPlayerFarthest(firstEnemy) == 0);

    // Player::FoundEnemy goes through the list in order, and ignores enemies that are farther away
    // than an earlier one. So the second enemy is not the target here, although it is in reach.
    me.attribute.final.attackRange = 2;
    firstEnemy.attribute.final.bodyRadius = 0.5f;
    secondEnemy.attribute.final.bodyRadius = 4;
    placeEnemies(5, 5.9f);
    CHECK(me.FoundEnemy() == 0);
    CHECK(me.enemyNearest == firstEnemy.net.Id());
    CHECK(IsEnemyInRange(secondEnemy, me));
    placeEnemies(5, 4.9f);
    CHECK(me.FoundEnemy() == secondEnemy.net.Id());
    me.TakeDamage(me.hpState.Get().hp, 0);
    CHECK(FoundEnemy(me, 100) == 0);
    CHECK(FoundPlayerNearest(firstEnemy, 100) == 0);
    CHECK(battle.GetScene().fighters.AreAllPlayersDead());
}

TEST_CASE("coins fly to the player, who owns them when they arrive") {
    SinglePlayerBattle battle;
    Player& me = battle.Me();
    DropCoins(battle.GetScene().fighters, me.transform.position + glm::vec3(4, 0, 3), 3);
    battle.MoveStick(1, {});
    CHECK(me.attribute.final.coin == 0);
    battle.MoveStick(3, {});
    CHECK(me.attribute.final.coin == 3);
    CHECK(!battle.GetScene().object.Child("DropLoot"));
}
