#include <doctest/doctest.h>

#include "engine/records/Json.h"
#include "game/battle/commands/Commands.h"
#include "game/battle/fighters/Damage.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/run/BattleScene.h"
#include "inspect/BattleScript.h"
#include "inspect/EquipLevel.h"
#include "tests/TestFolder.h"

namespace {

// The state of a battle, as printed by the developer command `tell`. Contains only what the tests
// read.
struct DumpedBattle {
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
    RECORD(DumpedBattle, pass, door, result, fighters)

    const Fighter& FindFighter(std::string_view who) const {
        const auto found = std::ranges::find(fighters, who, &Fighter::who);
        REQUIRE(found != fighters.end());
        return *found;
    }
};

struct TestScript : TestFolder, BattleScript {
    TestScript() : BattleScript(path) {
        for (const char* user : {"11", "12"})
            Write(
                std::string(user) + ".json",
                std::string(R"({"code":200,"data":{"profile":{"user":)") + user +
                    R"(,"medal":775},"item":[{"itemId":17,"count":400,"type":3,"position":3}]}})");
    }

    void RunCommands(std::initializer_list<const char*> commands) {
        for (const char* line : commands) RunCommand(line);
    }
    DumpedBattle DumpBattle(const std::string& line = "tell") {
        return records::FromJson<DumpedBattle>(RunCommand(line));
    }
};

}  // namespace

TEST_CASE("two bots complete ten rooms, and the server and both clients agree on the state") {
    // The bosses of the first three battles float next to the ground on which players can walk.
    for (const std::string battleCommand : {"battle 1 3 1", "battle 2 1 1", "battle 2 2 1",
                                            "battle 3 1 1", "battle 4 1 1", "battle 5 1 1"}) {
        CAPTURE(battleCommand);
        TestScript script;
        script.RunCommand(battleCommand);
        script.RunCommands({"player 1 11.json", "player 2 12.json", "start 0", "bot p1", "bot p2"});
        SimBattle& battle = *script.battle;
        const auto checkPeersAgree = [&] {
            CHECK(battle.DescribeStateDifference() == "");
            const std::string dump = script.RunCommand("tell");
            CHECK(script.RunCommand("tell p1") == dump);
            CHECK(script.RunCommand("tell p2") == dump);
        };
        const auto& scene = battle.server.app.Get<BattleScene>();
        for (int room = 0; room < 10; ++room) {
            CAPTURE(room);
            battle.RunUntil(
                [&] {
                    return HasRoomStarted(battle.GetPeers(), room) &&
                           !scene.fighters.HasLiveEnemy();
                },
                300);
            CHECK(script.DumpBattle().pass == room);
            checkPeersAgree();
        }
        battle.Run(10);
        checkPeersAgree();
        CHECK(script.DumpBattle().result == "Won");
    }
}

TEST_CASE("developer commands can add enemies, hit fighters and grant coins in a running battle") {
    TestScript script;
    script.RunCommands({"battle 2 7 1", "start 3", "clear", "wait 0.2"});
    CHECK(!script.DumpBattle().door);  // only opens when an enemy has been added and defeated
    script.RunCommands({"enemy 101 2 3", "hit p1 e1", "still e1", "wait 0.5", "put e1 2 3",
                        "hp e1 50", "coin p1 80", "put p2 -1 0 90", "wait 1"});
    for (const char* line : {"tell", "tell p1", "tell p2"}) {
        const DumpedBattle dump = script.DumpBattle(line);
        const auto &player1 = dump.FindFighter("p1"), &player2 = dump.FindFighter("p2"),
                   &enemy = dump.FindFighter("e1");
        CHECK(dump.fighters.size() == 3);
        CHECK(player1.coin == 80);
        CHECK(player2.x == doctest::Approx(player1.x - 1));
        CHECK(player2.z == player1.z);
        CHECK(player2.yaw == 90);
        CHECK(enemy.id == 101);
        CHECK(enemy.hp == 50);
        CHECK(enemy.x == doctest::Approx(player1.x + 2));
        CHECK(!dump.door);
    }
    const double startZ = script.DumpBattle().FindFighter("p1").z;
    script.RunCommands({"stick p1 0 1", "wait 0.5", "stick p1 0 0", "wait 0.5"});
    CHECK(script.DumpBattle().FindFighter("p1").z > startZ + 2);
    script.RunCommands({"hp e1 0", "wait 0.2"});
    CHECK(script.DumpBattle("tell p2").door);
    script.RunCommand("start 5");
    CHECK(script.DumpBattle("tell p2").pass == 5);
    script.RunCommands({"quit p2", "wait 1"});
    CHECK(script.DumpBattle().FindFighter("p1").id == 1);
    CHECK_THROWS(script.RunCommand("put p2 0 0"));
}

TEST_CASE("the command that walks a player to a chest fails if the player dies") {
    TestScript script;
    script.RunCommands({"battle 2 7 1", "start 4", "clear", "visit p2", "hp p1 0"});
    CHECK_THROWS_WITH(script.RunCommand("visit p1"),
                      "the player has not reached the NPC or chest in time");
}

TEST_CASE("a developer command stops enemies from attacking, and lets them attack again") {
    TestScript script;
    script.RunCommands(
        {"battle 1 7 1", "start 1", "clear", "enemy 101 0 1.5", "hit p1 e1", "wait 0.3"});
    CHECK(script.DumpBattle().FindFighter("e1").hp <
          script.DumpBattle().FindFighter("e1").attribute.HPMax - 1);
    const auto sumHealthAfter = [&](const char* line) {
        script.RunCommands({line, "wait 8"});
        const DumpedBattle dump = script.DumpBattle();
        return dump.FindFighter("p1").hp + dump.FindFighter("p2").hp;
    };
    // The enemy still finishes the attack that it has started.
    const int remainingHealth = sumHealthAfter("SetEnemyAttack off");
    CHECK(sumHealthAfter("wait 0") == remainingHealth);
    CHECK(sumHealthAfter("SetEnemyAttack") < remainingHealth);
}

TEST_CASE("a player picks the treasure that a developer command offers") {
    TestScript script;
    script.RunCommands({"battle 1 7 1", "start 1", "clear", "enemy 101 0 4", "offer p1 126",
                        "hp e1 0", "wait 2", "pick p1 126", "wait 1"});
    CHECK(script.DumpBattle().FindFighter("p1").treasures == std::vector{126});
    CHECK(script.battle->DescribeStateDifference() == "");
}

TEST_CASE("a bot finds its way to an enemy in a corner") {
    TestScript script;
    script.RunCommands({"battle 1 2", "start 3", "clear", "SetEnemyAttack off", "still p2",
                        "put p1 5.5 5.25", "enemy 113 -2.7 2.7", "hp e1 1", "bot p1", "wait 10"});
    CHECK(!script.battle->server.app.Get<Fighters>().HasLiveEnemy());
}

TEST_CASE(
    "a developer command lets any enemy summon hens, and hits by the hens count as the enemy's") {
    TestScript script;
    script.RunCommands({"battle 1 7 1", "player 1 11.json", "start 1", "clear", "enemy 101 0 12",
                        "AddTreasure 116", "wait 0.2", "still e1"});
    // With a single player, the command needs no player name.
    CHECK(script.DumpBattle().FindFighter("p1").treasures == std::vector{116});
    App& server = script.battle->server.app;
    std::vector<const Character*> attackers;
    server.Get<Fighters>().hitLanded.Listen(
        server, [&](const HitInfo& hit) { attackers.push_back(&hit.attacker); });
    script.RunCommands({"cast e1 Hens", "wait 5"});
    REQUIRE(attackers.size() > 4);  // the hens that the enemy has cast have hit several times
    CHECK(attackers.front() == server.Get<Fighters>().listEnemy.front().Get());
}

TEST_CASE("errors in a battle script are reported with their line number and the reason") {
    TestScript script;
    script.Write("refused.json", R"({"code":401,"message":"NoFriend"})");
    script.Write("empty.json", "");
    const struct {
        const char *line, *expectedError;
    } cases[] = {
        {"dance", "there is no command \"dance\""},
        {"enemy 999 1 1", "there is no enemy 999"},
        {"enemy 101 1", "needs"},
        {"enemy 101 1 x", "\"x\" is not"},
        {"enemy 101 1 1 Dash 1", "\"1\" is one argument too many"},
        {"hp e9 1", "there is no fighter e9, only p1 "},
        {"hp p1 -1", "below 0"},
        {"stick e1 0 1", "e1 is not a player"},
        {"cast p1 Hens", "p1 is not an enemy"},
        {"enemy 101 0 6\nstill e1\ncast e1 Hens", "Hens needs a target"},
        {"put p1 500 0", "there is no ground"},
        {"start 1", "already"},
        {"start 10", "the last room is 9"},
        {"battle 7 1", "no map 7"},
        {"battle 1 7\nplayer 1 refused.json", "\"NoFriend\""},
        {"battle 1 7\nplayer 1 empty.json", "no account"},
        {"battle 1 7\nplayer 1 11.json\nplayer 2 11.json\nstart 0", "the same account"},
        {"battle 1 7\ntell", "no battle"},
    };
    for (const auto& [line, expectedError] : cases) {
        CAPTURE(line);
        const auto file = script.Write(
            "battle.txt", "battle 2 7  # map and seed\n\nstart 1\n" + std::string(line) + "\n");
        try {
            RunBattleScript({file.string()});
            FAIL("the script was accepted");
        } catch (const std::exception& fault) {
            const std::string message = fault.what();
            const auto lineNumber = 4 + std::ranges::count(std::string_view(line), '\n');
            CHECK(message.find("battle.txt:" + std::to_string(lineNumber) + ": ") != message.npos);
            CHECK_MESSAGE(message.find(expectedError) != message.npos, message);
        }
    }
}

TEST_CASE(
    "a developer tool simulates how many items reach each level when players find copies of them "
    "in chests") {
    CHECK(GetEquipLevel({"43", "1"}) == "10 级数量：1\n9 级数量：0\n8 级数量：0\n7 级数量：0\n");
    CHECK(GetEquipLevel({"12", "1"}) == "10 级数量：0\n9 级数量：0\n8 级数量：0\n7 级数量：1\n");
    CHECK_THROWS(GetEquipLevel({"5", "27"}));
}
