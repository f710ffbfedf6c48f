#include <doctest/doctest.h>

#include "engine/records/Json.h"
#include "game/battle/fighters/Damage.h"
#include "game/battle/fighters/Fighters.h"
#include "inspect/BattleScript.h"
#include "inspect/EquipLevel.h"
#include "tests/TestFolder.h"

namespace {

// The part of the output of the command `tell` that the tests read.
struct Told {
    struct Attribute {
        std::int32_t HPMax = 0;
        RECORD(Attribute, HPMax)
    };
    struct Fighter {
        std::string who;
        std::int32_t id = 0, hp = 0, coin = 0;
        double x = 0, z = 0;
        std::int32_t yaw = 0;
        Attribute attribute;
        std::vector<std::int32_t> treasures;
        RECORD(Fighter, who, id, hp, coin, x, z, yaw, attribute, treasures)
    };
    std::int32_t pass = 0;
    bool door = false;
    std::optional<std::string> result;
    std::vector<Fighter> fighters;
    RECORD(Told, pass, door, result, fighters)

    const Fighter& Of(std::string_view who) const {
        const auto found = std::ranges::find(fighters, who, &Fighter::who);
        REQUIRE(found != fighters.end());
        return *found;
    }
};

struct Script : TestFolder, BattleScript {
    Script() : BattleScript(path) {
        for (const char* user : {"11", "12"})
            Write(
                std::string(user) + ".json",
                std::string(R"({"code":200,"data":{"profile":{"user":)") + user +
                    R"(,"medal":775},"item":[{"itemId":17,"count":400,"type":3,"position":3}]}})");
    }

    void Play(std::initializer_list<const char*> lines) {
        for (const char* line : lines) RunCommand(line);
    }
    Told Tell(const std::string& line = "tell") {
        return records::FromJson<Told>(RunCommand(line));
    }
};

}  // namespace

TEST_CASE("two bots complete ten rooms, and the state is the same on all peers") {
    for (const std::string run :  // the bosses of the first three battles hover beside the ground
         {"battle 1 3 1", "battle 2 1 1", "battle 2 2 1", "battle 3 1 1", "battle 4 1 1",
          "battle 5 1 1"}) {
        CAPTURE(run);
        Script script;
        script.RunCommand(run);
        script.Play({"player 1 11.json", "player 2 12.json", "start 0", "bot p1", "bot p2"});
        SimBattle& battle = *script.battle;
        const auto compare = [&] {
            CHECK(battle.FindDesync() == "");
            const std::string told = script.RunCommand("tell");
            CHECK(script.RunCommand("tell p1") == told);
            CHECK(script.RunCommand("tell p2") == told);
        };
        const auto& scene = battle.server.app.Get<BattleScene>();
        for (int room = 0; room < 10; ++room) {
            CAPTURE(room);
            battle.RunUntil(
                [&] {
                    return HasRoomStarted(battle.Peers(), room) && !scene.fighters.HasLiveEnemy();
                },
                300);
            CHECK(script.Tell().pass == room);
            compare();
        }
        battle.Run(10);
        compare();
        CHECK(script.Tell().result == "Won");
    }
}

TEST_CASE("commands change a running battle") {
    Script script;
    script.Play({"battle 2 7 1", "start 3", "clear", "wait 0.2"});
    CHECK(!script.Tell().door);  // closed until an added enemy has died
    script.Play({"enemy 101 2 3", "hit p1 e1", "still e1", "wait 0.5", "put e1 2 3", "hp e1 50",
                 "coin p1 80", "put p2 -1 0 90", "wait 1"});
    for (const char* line : {"tell", "tell p1", "tell p2"}) {
        const Told told = script.Tell(line);
        const auto &one = told.Of("p1"), &two = told.Of("p2"), &enemy = told.Of("e1");
        CHECK(told.fighters.size() == 3);
        CHECK(one.coin == 80);
        CHECK(two.x == doctest::Approx(one.x - 1));
        CHECK(two.z == one.z);
        CHECK(two.yaw == 90);
        CHECK(enemy.id == 101);
        CHECK(enemy.hp == 50);
        CHECK(enemy.x == doctest::Approx(one.x + 2));
        CHECK(!told.door);
    }
    const double before = script.Tell().Of("p1").z;
    script.Play({"stick p1 0 1", "wait 0.5", "stick p1 0 0", "wait 0.5"});
    CHECK(script.Tell().Of("p1").z > before + 2);
    script.Play({"hp e1 0", "wait 0.2"});
    CHECK(script.Tell("tell p2").door);
    script.RunCommand("start 5");
    CHECK(script.Tell("tell p2").pass == 5);
    script.Play({"quit p2", "wait 1"});
    CHECK(script.Tell().Of("p1").id == 1);
    CHECK_THROWS(script.RunCommand("put p2 0 0"));
}

TEST_CASE("new accounts have a weapon, and a setting stops enemies from attacking") {
    Script script;
    script.Play({"battle 1 7 1", "start 1", "clear", "enemy 101 0 1.5", "hit p1 e1", "wait 0.3"});
    CHECK(script.Tell().Of("e1").hp < script.Tell().Of("e1").attribute.HPMax - 1);
    const auto health = [&](const char* line) {
        script.Play({line, "wait 8"});
        const Told told = script.Tell();
        return told.Of("p1").hp + told.Of("p2").hp;
    };
    // The enemy still finishes the attack that it has started.
    const int left = health("SetEnemyAttack off");
    CHECK(health("wait 0") == left);
    CHECK(health("SetEnemyAttack") < left);
}

TEST_CASE("a bot finds its way to an enemy in a corner") {
    Script script;
    script.Play({"battle 1 2", "start 3", "clear", "SetEnemyAttack off", "still p2",
                 "put p1 5.5 5.25", "enemy 113 -2.7 2.7", "hp e1 1", "bot p1", "wait 10"});
    CHECK(!script.battle->server.app.Get<Fighters>().HasLiveEnemy());
}

TEST_CASE("any enemy can summon hens, whose hits count as the enemy's") {
    Script script;
    script.Play({"battle 1 7 1", "player 1 11.json", "start 1", "clear", "enemy 101 0 12",
                 "AddTreasure 116", "wait 0.2", "still e1"});
    // With a single player, the command needs no player name.
    CHECK(script.Tell().Of("p1").treasures == std::vector{116});
    App& server = script.battle->server.app;
    std::vector<const Character*> strikers;
    server.Get<Fighters>().hitLanded.Listen(
        server, [&](const HitInfo& blow) { strikers.push_back(&blow.attacker); });
    script.Play({"cast e1 Hens", "wait 5"});
    REQUIRE(strikers.size() > 4);  // the hens hit every fighter in their way
    CHECK(strikers.front() == server.Get<Fighters>().listEnemy.front().Get());
}

TEST_CASE("errors in a script name the line and the reason") {
    Script script;
    script.Write("refused.json", R"({"code":401,"message":"NoFriend"})");
    script.Write("empty.json", "");
    const struct {
        const char *line, *why;
    } cases[] = {
        {"dance", "there is no command \"dance\""},
        {"enemy 999 1 1", "there is no enemy 999"},
        {"enemy 101 1", "needs"},
        {"enemy 101 1 x", "\"x\" is not"},
        {"enemy 101 1 1 Dash 1", "\"1\" is one argument too many"},
        {"hp e9 1", "there is no e9"},
        {"hp p1 -1", "below 0"},
        {"stick e1 0 1", "e1 is not a player"},
        {"cast p1 Hens", "p1 is not an enemy"},
        {"enemy 101 0 6\nstill e1\ncast e1 Hens", "e1 has nobody to aim at"},
        {"put p1 500 0", "there is no ground"},
        {"start 1", "already"},
        {"start 10", "the last room is 9"},
        {"battle 7 1", "no map 7"},
        {"battle 1 7\nplayer 1 refused.json", "\"NoFriend\""},
        {"battle 1 7\nplayer 1 empty.json", "no account"},
        {"battle 1 7\nplayer 1 11.json\nplayer 2 11.json\nstart 0", "the same account"},
        {"battle 1 7\ntell", "no battle"},
    };
    for (const auto& [line, why] : cases) {
        CAPTURE(line);
        const auto file = script.Write(
            "battle.txt", "battle 2 7  # map and seed\n\nstart 1\n" + std::string(line) + "\n");
        try {
            InspectBattle({file.string()});
            FAIL("the script was accepted");
        } catch (const std::exception& fault) {
            const std::string said = fault.what();
            const auto lines = 4 + std::ranges::count(std::string_view(line), '\n');
            CHECK(said.find("battle.txt:" + std::to_string(lines) + ": ") != said.npos);
            CHECK_MESSAGE(said.find(why) != said.npos, said);
        }
    }
}

TEST_CASE("the number of copies determines the level of equipment") {
    CHECK(GetEquipLevel({"43", "1"}) == "10 级数量：1\n9 级数量：0\n8 级数量：0\n7 级数量：0\n");
    CHECK(GetEquipLevel({"12", "1"}) == "10 级数量：0\n9 级数量：0\n8 级数量：0\n7 级数量：1\n");
    CHECK_THROWS(GetEquipLevel({"5", "27"}));
}
