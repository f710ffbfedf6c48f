#include <doctest/doctest.h>

#include "game/battle/fighters/Emote.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/ToyNet.h"
#include "game/battle/run/BattleNetClient.h"
#include "simulation/SimBattle.h"

using enum EmoteType;

namespace {

// Two players in the first room, where nobody fights. `GetRemoteCopy` returns the copy of `Me` on
// the other player's client.
struct TwoPlayers {
    TwoPlayers() {
        battle.Join(1);
        Run(5);
        battle.Join(2);
        Run(5);
        REQUIRE(battle.clients[1].app.Get<Fighters>().Friend());
    }
    Player& Me() { return *battle.clients[0].Me(); }
    Player& GetRemoteCopy() { return *battle.clients[1].app.Get<Fighters>().Friend(); }
    void Run(double seconds) { battle.Run(seconds); }
    void Walk(double seconds) {
        for (int frame = 0; frame < std::lround(seconds * 60); ++frame) {
            Me().SkillMoveOrAttack({1, 0, 0});
            battle.Run(1.0 / 60);
        }
        Me().SkillMoveOrAttack({});
    }

    SimBattle battle{{.delay = 0.05, .lossProbability = 0.1}, 1, {.usesBots = false}};
};

}  // namespace

TEST_CASE("both players see an emote until the player who shows it moves") {
    TwoPlayers players;
    CHECK(players.Me().emote.CheckClient(HEART));
    // Refused, because the player's heart emote has only just started.
    CHECK(!players.Me().emote.CheckClient(CHEER));
    players.Run(0.3);
    CHECK(players.GetRemoteCopy().emote.type.Get() == HEART);
    const glm::vec3 position = players.Me().transform.position;
    players.Walk(0.1);
    CHECK(players.Me().transform.position == position);
    players.Run(0.2);
    CHECK(players.Me().emote.CheckClient(CRY));  // the new emote replaces the heart emote
    players.Run(0.7);
    CHECK(players.GetRemoteCopy().emote.type.Get() == CRY);
    players.Walk(0.3);
    CHECK(players.Me().emote.type.Get() == NONE);
    players.Run(0.3);
    CHECK(players.GetRemoteCopy().emote.type.Get() == NONE);
    CHECK(!players.GetRemoteCopy().HasLostControl());

    CHECK(players.Me().emote.CheckClient(CHEER));
    players.Run(4);  // the gesture ends by itself
    CHECK(players.Me().emote.type.Get() == NONE);
    CHECK(players.GetRemoteCopy().emote.type.Get() == NONE);
    CHECK(players.battle.DescribeStateDifference() == "");
}

TEST_CASE(
    "both players see and hear the musical instrument that one of them plays, even if the other "
    "joined later") {
    SimBattle battle({.delay = 0.05, .lossProbability = 0.1}, 1, {.usesBots = false});
    SimPeer& first = battle.Join(1);
    battle.Run(5);
    Player& me = *first.Me();
    REQUIRE(me.toyNet.ShowToy(ToyType::PIANO));
    me.toyNet.PlayNote(3);  // nobody else has joined yet
    SimPeer& second = battle.Join(2);
    battle.Run(5);
    const Player* remoteCopy = second.app.Get<Fighters>().Friend();
    REQUIRE(remoteCopy);
    CHECK(remoteCopy->toyNet.toy.Get() == ToyType::PIANO);

    std::vector<int> heardNotes, playedNotes;
    remoteCopy->toyNet.notePlayed.Listen(second.app,
                                         [&](std::int32_t key) { heardNotes.push_back(key); });
    me.toyNet.notePlayed.Listen(first.app, [&](std::int32_t key) { playedNotes.push_back(key); });
    for (const int key : {4, 1, 6, 3, 5}) {
        me.toyNet.PlayNote(key);
        battle.Run(0.15);
    }
    battle.Run(1);
    CHECK(heardNotes == std::vector{4, 1, 6, 3, 5});
    CHECK(playedNotes == heardNotes);
    CHECK(!me.emote.CheckClient(CHEER));  // no gestures while the player holds an instrument

    heardNotes.clear();
    // Plays more notes than a player could tap, some of them for keys that do not exist.
    for (int i = 0; i < 1000; ++i) me.toyNet.PlayNote(i % 20);
    battle.Run(1);
    CHECK(heardNotes.size() < 50);
    for (const int key : heardNotes) CHECK(key < ToyNet::pianoKeyCount);

    // A companion who reconnects sees the instrument again.
    battle.SetConnectionInterrupted(second, true);
    me.toyNet.PlayNote(1);
    battle.Run(8);
    battle.SetConnectionInterrupted(second, false);
    second.Client().PressAlertButton();
    battle.RunUntil([&] { return second.Me(); }, 5);
    battle.Run(1);
    remoteCopy = second.app.Get<Fighters>().Friend();
    REQUIRE(remoteCopy);
    CHECK(remoteCopy->toyNet.toy.Get() == ToyType::PIANO);

    Player* deadPlayer = battle.server.app.Get<Fighters>().P1;
    deadPlayer->TakeDamage(deadPlayer->hpState.Get().hp, 0);
    battle.Run(1);
    CHECK(me.toyNet.toy.Get() == ToyType::NONE);
    CHECK(remoteCopy->toyNet.toy.Get() == ToyType::NONE);
    CHECK(remoteCopy->emote.type.Get() == NONE);
}
