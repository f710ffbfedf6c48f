#include <doctest/doctest.h>

#include "game/battle/fighters/Emote.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/ToyNet.h"
#include "simulation/SimBattle.h"

using enum EmoteType;

namespace {

// Two players in the first room, where nobody fights. `GetRemoteCopy` returns the copy of `Me` on
// the other player's client.
struct Two {
    Two() {
        battle.Join(1);
        Run(5);
        battle.Join(2);
        Run(5);
        REQUIRE(battle.clients[1].app.Get<Fighters>().Friend());
    }
    Player& Me() { return *battle.clients[0].Me(); }
    Player& Mine() { return *battle.clients[1].app.Get<Fighters>().Friend(); }
    void Run(double seconds) { battle.Run(seconds); }
    void Walk(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60); ++frame) {
            Me().SkillMoveOrAttack({1, 0, 0});
            battle.Run(1.0 / 60);
        }
        Me().SkillMoveOrAttack({});
    }

    SimBattle battle{{.delay = 0.05, .loss = 0.1}, 1, {.bots = false}};
};

}  // namespace

TEST_CASE("both players see a gesture until its player moves") {
    Two two;
    CHECK(two.Me().emote.CheckClient(HEART));
    CHECK(!two.Me().emote.CheckClient(CHEER));  // refused, because the heart has only just started
    two.Run(0.3);
    CHECK(two.Mine().emote.type.Get() == HEART);
    const glm::vec3 place = two.Me().transform.position;
    two.Walk(0.1);
    CHECK(two.Me().transform.position == place);
    two.Run(0.2);
    CHECK(two.Me().emote.CheckClient(CRY));  // replaces the heart
    two.Run(0.7);
    CHECK(two.Mine().emote.type.Get() == CRY);
    two.Walk(0.3);
    CHECK(two.Me().emote.type.Get() == NONE);
    two.Run(0.3);
    CHECK(two.Mine().emote.type.Get() == NONE);
    CHECK(!two.Mine().InLoseControlState());

    CHECK(two.Me().emote.CheckClient(CHEER));
    two.Run(4);  // the gesture ends by itself
    CHECK(two.Me().emote.type.Get() == NONE);
    CHECK(two.Mine().emote.type.Get() == NONE);
    CHECK(two.battle.FindDesync() == "");
}

TEST_CASE("both players see a toy, even if one of them joins later") {
    SimBattle battle({.delay = 0.05, .loss = 0.1}, 1, {.bots = false});
    SimPeer& first = battle.Join(1);
    battle.Run(5);
    Player& me = *first.Me();
    REQUIRE(me.toyNet.Show(ToyType::PIANO));
    me.toyNet.Play(3);  // nobody else has joined yet
    SimPeer& second = battle.Join(2);
    battle.Run(5);
    const Player* mine = second.app.Get<Fighters>().Friend();
    REQUIRE(mine);
    CHECK(mine->toyNet.toy.Get() == ToyType::PIANO);

    std::vector<int> heard, played;
    mine->toyNet.played.Listen(second.app, [&](std::int32_t key) { heard.push_back(key); });
    me.toyNet.played.Listen(first.app, [&](std::int32_t key) { played.push_back(key); });
    for (const int key : {4, 1, 6, 3, 5}) {
        me.toyNet.Play(key);
        battle.Run(0.15);
    }
    battle.Run(1);
    CHECK(heard == std::vector{4, 1, 6, 3, 5});
    CHECK(played == heard);
    CHECK(!me.emote.CheckClient(CHEER));  // no gestures while the player holds an instrument

    heard.clear();
    // Plays more notes than a player could tap, some of them for keys that do not exist.
    for (int i = 0; i < 1000; ++i) me.toyNet.Play(i % 20);
    battle.Run(1);
    CHECK(heard.size() < 50);
    for (const int key : heard) CHECK(key < ToyNet::keys);

    battle.SetUnplugged(second, true);  // the companion disconnects, and reconnects later
    me.toyNet.Play(1);
    battle.Run(8);
    battle.SetUnplugged(second, false);
    second.Client().PressAlert();
    battle.RunUntil([&] { return second.Me(); }, 5);
    battle.Run(1);
    mine = second.app.Get<Fighters>().Friend();
    REQUIRE(mine);
    CHECK(mine->toyNet.toy.Get() == ToyType::PIANO);

    Player* fallen = battle.server.app.Get<Fighters>().P1;
    fallen->TakeDamage(fallen->hpState.Get().hp, 0);
    battle.Run(1);
    CHECK(me.toyNet.toy.Get() == ToyType::NONE);
    CHECK(mine->toyNet.toy.Get() == ToyType::NONE);
    CHECK(mine->emote.type.Get() == NONE);
}
