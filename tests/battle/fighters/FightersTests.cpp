#include <doctest/doctest.h>

#include "game/battle/enemies/DropLoot.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/fighters/Treasures.h"
#include "game/data/Looks.h"
#include "simulation/SimBattle.h"

namespace {

// A single player in a battle that starts with a fight. No fighter moves by itself.
struct Alone {
    Alone() : host(ModeType::HOST, 1, {.bots = false, .killsEnemies = false}) {
        auto& config = host.app.Get<Config>();
        config.willMock = true;
        config.levelMock = 1;
        config.listMock = {18, 12};
        const auto& user = host.app.Get<Data>().me;
        user->equipLook.Set(static_cast<int>(ItemType::MOUNT),
                            WithQuality(host.app.Get<Tables>(),
                                        {.id = 16, .count = 1, .typeItem = ItemType::MOUNT}));
        host.app.Get<BattleData>().Init({user}, {ModeType::HOST});
        host.JoinBattle({});
        host.app.Frame();
    }

    Player& Me() const { return *host.Me(); }
    BattleScene& Scene() const { return host.app.Get<BattleScene>(); }
    void Play(double seconds, glm::vec3 stick) {
        for (int frame = 0; frame < std::lround(seconds * 60); ++frame) {
            Me().SkillMoveOrAttack(stick);
            host.app.Frame();
        }
    }

    SimPeer host;
};

}  // namespace

TEST_CASE("the stick moves the player, who slides along walls") {
    Alone alone;
    Player& me = alone.Me();
    const glm::vec3 start = me.transform.position;
    alone.Play(0.5, {0, 0, 7});  // the speed does not depend on how far the stick is pushed
    CHECK(me.transform.position.z - start.z == doctest::Approx(5.5 * 0.5).epsilon(0.01));
    CHECK(me.anim.IsWalking());
    CHECK(me.mount.Get() == MountType::HORSE);  // the mount that the player has equipped
    CHECK(std::abs(me.transform.Yaw()) < 5);

    alone.Play(3, {-1, 0, 1});
    const glm::vec3 atWall = me.transform.position;
    CHECK(atWall.x > -1.5f);
    CHECK(atWall.z > start.z + 6);  // the player has slid along the wall
    CHECK(me.transform.Yaw() == doctest::Approx(-45).epsilon(0.1));

    alone.Play(0.1, {0, 0, 0});
    CHECK(!me.anim.IsWalking());
    me.Freeze(ControlLock::Stone, true);
    me.SetControlLock(ControlLock::Emote, true);
    me.SetControlLock(ControlLock::Emote, false);
    alone.Play(0.5, {0, 0, -1});
    CHECK(me.transform.position == atWall);
    me.Freeze(ControlLock::Stone, false);
    alone.Play(0.5, {0, 0, -1});
    CHECK(me.transform.position != atWall);

    // A petrified player does not walk. Afterwards, the walking animation plays again.
    me.Freeze(ControlLock::Stone, true);
    CHECK(!me.treasures.Walks());
    me.Freeze(ControlLock::Stone, false);
    alone.Play(0.1, {0, 0, -1});
    CHECK(me.anim.IsWalking());
}

TEST_CASE("fighters choose the right target") {
    Alone alone;
    Player& me = alone.Me();
    auto& enemies = alone.Scene().fighters.listEnemy;
    REQUIRE(enemies.size() >= 2);
    Character &first = *enemies[0], &second = *enemies[1];
    enemies.resize(2);
    auto place = [&](float firstAt, float secondAt) {
        first.transform.position = me.transform.position + glm::vec3(firstAt, 0, 0);
        second.transform.position = me.transform.position + glm::vec3(0, 0, secondAt);
    };
    first.agent.radius = second.agent.radius = 0.5f;

    place(5.4f, 9);
    CHECK(FoundEnemy(me, 5) == first.net.Id());
    CHECK(FoundEnemy(me, 4) == 0);
    place(3, 3.2f);
    // Farther away than the first enemy, but by less than its own radius.
    CHECK(FoundEnemy(me, 5) == second.net.Id());
    first.TakeDamage(first.hpState.Get().hp, 0);
    place(1, 4);
    CHECK(FoundEnemy(me, 5) == second.net.Id());
    first.hpState.Set({10});
    CHECK(FoundPlayerNearest(first, 5) == me.net.Id());
    CHECK(FoundPlayerFarthest(first) == me.net.Id());
    place(0, 0);
    CHECK(FoundPlayerFarthest(first) == 0);

    // A player attacks only the nearest enemy, and only if it is in reach.
    me.attribute.final.attackRange = 2;
    first.attribute.final.bodyRadius = 0.5f;
    second.attribute.final.bodyRadius = 4;
    place(5, 5.9f);
    CHECK(me.FoundEnemy() == 0);
    CHECK(me.enemyNearest == first.net.Id());
    CHECK(IsEnemyInRange(second, me));
    place(5, 4.9f);
    CHECK(me.FoundEnemy() == second.net.Id());
    me.TakeDamage(me.hpState.Get().hp, 0);
    CHECK(FoundEnemy(me, 100) == 0);
    CHECK(FoundPlayerNearest(first, 100) == 0);
    CHECK(alone.Scene().fighters.IsPlayerAllDead());
}

TEST_CASE("coins fly to the player and count when they arrive") {
    Alone alone;
    Player& me = alone.Me();
    DropCoins(alone.Scene().fighters, me.transform.position + glm::vec3(4, 0, 3), 3);
    alone.Play(1, {});
    CHECK(me.attribute.final.coin == 0);
    alone.Play(3, {});
    CHECK(me.attribute.final.coin == 3);
    CHECK(!alone.Scene().object.Child("DropLoot"));
}
