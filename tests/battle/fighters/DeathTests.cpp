#include <doctest/doctest.h>

#include "engine/core/Rounding.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Rage.h"
#include "game/battle/fighters/Revival.h"
#include "inspect/BattleScript.h"

namespace {

// Two players side by side and one enemy. None of them moves or attacks by itself.
struct Scene {
    Scene() : script("") {
        Do({"battle 1 7 1", "start 1", "still p1", "still p2", "clear", "put p2 1 0",
            "enemy 101 0 3", "still e1", "wait 0.5"});
    }

    void Do(std::initializer_list<const char*> lines) {
        for (const char* line : lines) script.RunCommand(line);
    }
    BattleScene& On(const SimPeer& peer) { return peer.app.Get<BattleScene>(); }
    SimBattle& battle() { return *script.battle; }

    BattleScript script;
};

}  // namespace

TEST_CASE("hits fill the rage meter, and rage ends after its time or on death") {
    Scene scene;
    const Player& p1 = *scene.On(scene.battle().server).fighters.P1;
    const Character& enemy = *scene.On(scene.battle().server).fighters.listEnemy[0];
    const std::int32_t attack = p1.attribute.final.attack, hp = enemy.hpState.Get().hp;
    scene.Do({"rage p1 79", "hit p1 e1 NORMAL", "hit p1 e1 PETDRAGON", "hit e1 p1 NONE"});
    CHECK(p1.rage.mpState.Get().mp == 99);  // hits by pets add no rage
    CHECK(enemy.rage.mpState.Get().mp == 0);
    CHECK(enemy.hpState.Get().hp == hp - attack - static_cast<int>(attack * 0.6f));
    CHECK(!p1.rage.raging.Get());

    scene.Do({"hit p1 e1", "wait 9.9"});
    CHECK(p1.rage.raging.Get());
    CHECK(p1.attribute.final.attack == Rounded(1.3 * attack));
    scene.Do({"wait 0.2"});
    CHECK(!p1.rage.raging.Get());
    CHECK(p1.rage.mpState.Get().mp == 0);
    CHECK(p1.attribute.final.attack == attack);

    scene.Do({"rage p1 100", "wait 5", "hp p1 0"});
    CHECK(!p1.rage.raging.Get());
    CHECK(p1.attribute.final.attack == attack);
}

TEST_CASE("a deadly hit does not start the player's rage") {
    Scene scene;
    scene.Do({"rage p1 95", "hp p1 1", "hit e1 p1 NONE"});
    const Player& p1 = *scene.On(scene.battle().server).fighters.P1;
    CHECK(p1.IsDead());
    CHECK(!p1.rage.raging.Get());
}

TEST_CASE("a player who dies while the companion is disconnected can be revived later") {
    Scene scene;
    SimBattle& battle = scene.battle();
    SimPeer &stays = battle.clients[0], &drops = battle.clients[1];
    const auto& result = stays.app.Get<BattleData>().info.resultClient;
    const auto drop = [&] {
        battle.SetUnplugged(drops, true);
        battle.RunUntil([&] { return !scene.On(battle.server).fighters.P2; }, 10);
    };
    drop();
    scene.Do({"hp e1 0", "hp p1 0", "wait 2"});
    CHECK(result == ResultUIType::NONE);
    CHECK(scene.script.RunCommand("tell").find(R"("result":null)") != std::string::npos);
    battle.SetUnplugged(drops, false);
    if (drops.Client().Alert()) drops.Client().PressAlert();
    battle.RunUntil([&] { return drops.Me(); }, 5);
    REQUIRE(drops.Me());
    scene.Do({"still p2", "put p2 1 0", "wait 0.2", "wake p2 p1", "wait 1.5"});
    CHECK(!scene.On(battle.server).fighters.P1->IsDead());

    drop();
    scene.Do({"hp p1 0", "wait 15"});
    CHECK(result == ResultUIType::NONE);
    scene.Do({"wait 7"});
    CHECK(result == ResultUIType::LOSE);
}

TEST_CASE("a player cannot be hit again for a moment after a hit") {
    Scene scene;
    const Player& p1 = *scene.On(scene.battle().server).fighters.P1;
    auto lost = [&, hp = p1.hpState.Get().hp]() mutable {
        return std::exchange(hp, p1.hpState.Get().hp) - p1.hpState.Get().hp;
    };
    scene.Do({"hit e1 p1 NONE", "hit e1 p1 NONE"});
    const int once = lost();
    CHECK(once > 0);
    scene.Do({"wait 0.2", "hit e1 p1 NONE"});
    CHECK(lost() == 0);
    scene.Do({"hit e1 p1 TRUESUNLIGHT"});  // this type of attack ignores the protection after a hit
    CHECK(lost() >= once);
    scene.Do({"wait 0.35", "hit e1 p1 NONE"});
    CHECK(lost() == once);
}

TEST_CASE("a dead player can be revived only after the fight, and only by a companion") {
    Scene scene;
    const Player& p2 = *scene.On(scene.battle().server).fighters.P2;
    scene.Do({"hp p2 0", "wait 0.2"});
    CHECK_THROWS(scene.Do({"wake p1 p2"}));
    scene.Do({"hp e1 0", "put p1 -5 0", "wait 0.2"});
    CHECK_THROWS(scene.Do({"wake p1 p2"}));
    scene.Do({"put p1 5 0", "wait 0.2", "wake p1 p2", "wait 1.2"});
    for (const SimPeer& client : scene.battle().clients)
        CHECK(scene.On(client).fighters.P2->revival.isReviving.Get());
    CHECK(p2.IsDead());
    scene.Do({"wait 0.3"});
    CHECK(p2.hpState.Get().hp == p2.attribute.final.HPMax * 3 / 10);
    for (const SimPeer& client : scene.battle().clients) {
        CHECK(!scene.On(client).fighters.P2->IsDead());
        CHECK(!scene.On(client).fighters.P2->revival.isReviving.Get());
    }
    scene.Do({"still p2 off", "stick p2 1 0", "wait 0.5"});
    CHECK(p2.anim.IsWalking());

    scene.Do({"hp p2 0", "hp p1 0", "wait 0.8"});
    const auto& result = scene.battle().clients[0].app.Get<BattleData>().info.resultClient;
    CHECK(result == ResultUIType::NONE);
    scene.Do({"wait 0.5"});
    CHECK(result == ResultUIType::LOSE);
}

TEST_CASE("a revival continues if the companion leaves or dies meanwhile") {
    for (const char* end : {"quit p1", "hp p1 0"}) {
        CAPTURE(std::string(end));
        Scene scene;
        scene.Do({"hp e1 0", "hp p2 0", "wait 0.2", "wake p1 p2", "wait 0.2", end, "wait 3"});
        CHECK(!scene.On(scene.battle().server).fighters.P2->IsDead());
        const SimPeer& woken = scene.battle().clients[1];
        CHECK(woken.app.Get<BattleData>().info.resultClient == ResultUIType::NONE);
    }
}
