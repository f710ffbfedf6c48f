#include <doctest/doctest.h>

#include "engine/core/Rounding.h"
#include "game/battle/fighters/Anim.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Rage.h"
#include "game/battle/fighters/Revival.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/setup/BattleData.h"
#include "game/battle/setup/BattleKind.h"
#include "inspect/BattleScript.h"

namespace {

// Two players side by side and one enemy. None of them moves or attacks by itself.
struct TwoPlayerFight {
    TwoPlayerFight() : script("") {
        RunCommands({"battle 1 7 1", "start 1", "still p1", "still p2", "clear", "put p2 1 0",
                     "enemy 101 0 3", "still e1", "wait 0.5"});
    }

    void RunCommands(std::initializer_list<const char*> lines) {
        for (const char* line : lines) script.RunCommand(line);
    }
    BattleScene& GetScene(const SimPeer& peer) { return peer.app.Get<BattleScene>(); }
    SimBattle& GetBattle() { return *script.battle; }

    BattleScript script;
};

}  // namespace

TEST_CASE("hits fill the rage meter, and rage ends after its time or on death") {
    TwoPlayerFight scene;
    const Player& p1 = *scene.GetScene(scene.GetBattle().server).fighters.P1;
    const Character& enemy = *scene.GetScene(scene.GetBattle().server).fighters.listEnemy[0];
    const std::int32_t attack = p1.attribute.final.attack, hp = enemy.hpState.Get().hp;
    scene.RunCommands({"rage p1 79", "hit p1 e1 NORMAL", "hit p1 e1 PETDRAGON", "hit e1 p1 NONE"});
    CHECK(p1.rage.mpState.Get().mp == 99);  // the pet's hit has added no rage
    CHECK(enemy.rage.mpState.Get().mp == 0);
    CHECK(enemy.hpState.Get().hp == hp - attack - static_cast<int>(attack * 0.6f));
    CHECK(!p1.rage.isRaging.Get());

    scene.RunCommands({"hit p1 e1", "wait 9.9"});
    CHECK(p1.rage.isRaging.Get());
    CHECK(p1.attribute.final.attack == RoundToDecimals(1.3 * attack));
    scene.RunCommands({"wait 0.2"});
    CHECK(!p1.rage.isRaging.Get());
    CHECK(p1.rage.mpState.Get().mp == 0);
    CHECK(p1.attribute.final.attack == attack);

    scene.RunCommands({"rage p1 100", "wait 5", "hp p1 0"});
    CHECK(!p1.rage.isRaging.Get());
    CHECK(p1.attribute.final.attack == attack);
}

TEST_CASE("a hit that kills the player does not start the player's rage") {
    TwoPlayerFight scene;
    scene.RunCommands({"rage p1 95", "hp p1 1", "hit e1 p1 NONE"});
    const Player& p1 = *scene.GetScene(scene.GetBattle().server).fighters.P1;
    CHECK(p1.IsDead());
    CHECK(!p1.rage.isRaging.Get());
}

TEST_CASE("a player who dies while the companion is disconnected can be revived later") {
    TwoPlayerFight scene;
    SimBattle& battle = scene.GetBattle();
    SimPeer &connectedClient = battle.clients[0], &droppedClient = battle.clients[1];
    const auto& result = connectedClient.app.Get<BattleData>().info.resultClient;
    const auto disconnectClient = [&] {
        battle.SetConnectionInterrupted(droppedClient, true);
        battle.RunUntil([&] { return !scene.GetScene(battle.server).fighters.P2; }, 10);
    };
    disconnectClient();
    scene.RunCommands({"hp e1 0", "hp p1 0", "wait 2"});
    CHECK(result == ResultUIType::NONE);
    CHECK(scene.script.RunCommand("tell").find(R"("result":null)") != std::string::npos);
    battle.SetConnectionInterrupted(droppedClient, false);
    if (droppedClient.Client().GetConnectionAlert()) droppedClient.Client().PressAlertButton();
    battle.RunUntil([&] { return droppedClient.Me(); }, 5);
    REQUIRE(droppedClient.Me());
    scene.RunCommands({"still p2", "put p2 1 0", "wait 0.2", "wake p2 p1", "wait 1.5"});
    CHECK(!scene.GetScene(battle.server).fighters.P1->IsDead());

    disconnectClient();
    scene.RunCommands({"hp p1 0", "wait 15"});
    CHECK(result == ResultUIType::NONE);
    scene.RunCommands({"wait 7"});
    CHECK(result == ResultUIType::LOSE);
}

TEST_CASE("a player cannot be hit again for a moment after a hit") {
    TwoPlayerFight scene;
    const Player& p1 = *scene.GetScene(scene.GetBattle().server).fighters.P1;
    auto getLostHealth = [&, hp = p1.hpState.Get().hp]() mutable {
        return std::exchange(hp, p1.hpState.Get().hp) - p1.hpState.Get().hp;
    };
    scene.RunCommands({"hit e1 p1 NONE", "hit e1 p1 NONE"});
    const int damageOfOneHit = getLostHealth();
    CHECK(damageOfOneHit > 0);
    scene.RunCommands({"wait 0.2", "hit e1 p1 NONE"});
    CHECK(getLostHealth() == 0);
    // This type of attack ignores the protection after a hit.
    scene.RunCommands({"hit e1 p1 TRUESUNLIGHT"});
    CHECK(getLostHealth() >= damageOfOneHit);
    scene.RunCommands({"wait 0.35", "hit e1 p1 NONE"});
    CHECK(getLostHealth() == damageOfOneHit);
}

TEST_CASE("a dead player can be revived only after the fight, and only by a companion") {
    TwoPlayerFight scene;
    const Player& p2 = *scene.GetScene(scene.GetBattle().server).fighters.P2;
    scene.RunCommands({"hp p2 0", "wait 0.2"});
    CHECK_THROWS(scene.RunCommands({"wake p1 p2"}));
    scene.RunCommands({"hp e1 0", "put p1 -5 0", "wait 0.2"});
    CHECK_THROWS(scene.RunCommands({"wake p1 p2"}));
    scene.RunCommands({"put p1 5 0", "wait 0.2", "wake p1 p2", "wait 1.2"});
    for (const SimPeer& client : scene.GetBattle().clients)
        CHECK(scene.GetScene(client).fighters.P2->revival.isReviving.Get());
    CHECK(p2.IsDead());
    scene.RunCommands({"wait 0.3"});
    CHECK(p2.hpState.Get().hp == p2.attribute.final.HPMax * 3 / 10);
    for (const SimPeer& client : scene.GetBattle().clients) {
        CHECK(!scene.GetScene(client).fighters.P2->IsDead());
        CHECK(!scene.GetScene(client).fighters.P2->revival.isReviving.Get());
    }
    scene.RunCommands({"still p2 off", "stick p2 1 0", "wait 0.5"});
    CHECK(p2.anim.IsWalking());

    scene.RunCommands({"hp p2 0", "hp p1 0", "wait 0.8"});
    const auto& result = scene.GetBattle().clients[0].app.Get<BattleData>().info.resultClient;
    CHECK(result == ResultUIType::NONE);
    scene.RunCommands({"wait 0.5"});
    CHECK(result == ResultUIType::LOSE);
}

TEST_CASE("a dead player is revived even if the helping companion leaves or dies meanwhile") {
    for (const char* endCommand : {"quit p1", "hp p1 0"}) {
        CAPTURE(std::string(endCommand));
        TwoPlayerFight scene;
        scene.RunCommands(
            {"hp e1 0", "hp p2 0", "wait 0.2", "wake p1 p2", "wait 0.2", endCommand, "wait 3"});
        CHECK(!scene.GetScene(scene.GetBattle().server).fighters.P2->IsDead());
        const SimPeer& revivedClient = scene.GetBattle().clients[1];
        CHECK(revivedClient.app.Get<BattleData>().info.resultClient == ResultUIType::NONE);
    }
}
