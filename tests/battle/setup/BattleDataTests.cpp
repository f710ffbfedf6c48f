#include <doctest/doctest.h>

#include "engine/core/App.h"
#include "engine/core/ResourceFolder.h"
#include "engine/core/Storage.h"
#include "game/battle/run/BattleServices.h"
#include "game/battle/setup/BattleData.h"
#include "game/battle/setup/BattleKind.h"
#include "game/battle/setup/Config.h"
#include "game/battle/setup/MatchData.h"
#include "game/data/Data.h"
#include "game/data/LevelRows.h"
#include "game/data/RoomRows.h"
#include "game/data/StructUser.h"
#include "tests/TestFolder.h"

namespace {

const BattleContent& GetSharedBattleContent() {
    static const Tables tables(ResourceFolder());
    static const BattleContent content(tables, ResourceFolder());
    return content;
}

// One peer of a battle. If a player's level is 0, the battle does not have this player.
struct TestPeer {
    explicit TestPeer(ModeType mode,
                      MatchStruct match = {.seed = 987654321, .mode = TeamPlayMode::PVE})
        : role{mode},
          data(app.Provide<Data>()),
          battle(RegisterBattleServices(app, GetSharedBattleContent())),
          match(app.Get<MatchData>()),
          config(app.Get<Config>()) {
        this->match.info = match;
    }

    const BattleDataStruct& InitBattle(int levelP1, int levelP2 = 0, int story = 0) {
        battle.Init({MakeUser(7, levelP1), MakeUser(8, levelP2)}, role, story);
        return battle.info;
    }

    std::shared_ptr<StructUser> MakeUser(int id, int level) const {
        if (level == 0) return nullptr;
        auto user = std::make_shared<StructUser>();
        user->userId = id;
        user->medal.Set(GetSharedBattleContent().tables.GetMedalByLevel(level).second->medal);
        return user;
    }

    const Role role;
    App app;
    Data& data;
    BattleData& battle;
    MatchData& match;
    Config& config;
};

}  // namespace

TEST_CASE("the server and both clients generate the same rooms") {
    TestPeer server(ModeType::REMOTESERVER), client1(ModeType::REMOTECLIENT),
        client2(ModeType::REMOTECLIENT);
    const BattleDataStruct& serverBattle = server.InitBattle(9, 2);
    CHECK(serverBattle.listPassID.size() == 10);
    for (TestPeer* client : {&client1, &client2}) {
        const BattleDataStruct& clientBattle = client->InitBattle(9, 2);
        CHECK(clientBattle.map == serverBattle.map);
        CHECK(clientBattle.levelMap == serverBattle.levelMap);
        CHECK(clientBattle.listPassID == serverBattle.listPassID);
        for (std::size_t i = 0; i < 10; ++i)
            CHECK(clientBattle.listTerrain[i].rows == serverBattle.listTerrain[i].rows);
    }
}

TEST_CASE("players' levels unlock maps and determine the enemies' level") {
    struct {
        int levelP1, levelP2, levelMap;
        std::vector<int> expectedMaps;  // the map for each seed from -1 to 4
    } matches[] = {
        {1, 0, 1, {1, 1, 1, 1, 1, 1}},  // a player of level 1 without a companion
        // The players' average level of 2.5 is rounded to 2, but 3.5 to 4.
        {2, 3, 2, {2, 1, 2, 1, 2, 1}},
        {3, 4, 4, {3, 1, 2, 3, 1, 2}},
        {8, 1, 4, {4, 1, 2, 3, 4, 1}},
        {1, 9, 5, {5, 1, 2, 3, 4, 5}},
    };
    for (const auto& match : matches)
        for (int seed = -1; seed < 5; ++seed) {
            TestPeer peer(ModeType::REMOTESERVER, {.seed = seed, .mode = TeamPlayMode::PVE});
            const BattleDataStruct& battle = peer.InitBattle(match.levelP1, match.levelP2);
            CHECK(battle.levelMap == match.levelMap);
            CHECK(battle.map == match.expectedMaps[seed + 1]);
        }
}

TEST_CASE(
    "rooms are random, except in snowball fights, in single-player stories and if a developer has "
    "chosen them") {
    using Rooms = std::vector<std::int32_t>;
    TestPeer snowballs(ModeType::REMOTECLIENT, {.mode = TeamPlayMode::SNOWBALL});
    CHECK(snowballs.InitBattle(9, 9).map == 2);
    CHECK(snowballs.battle.info.listPassID == Rooms{42});
    CHECK(snowballs.battle.Kind().isSnowballFight);

    TestPeer story(ModeType::HOSTSTORY);
    story.config.willMock = true;
    story.config.mockMapNumber = 5;
    CHECK(story.InitBattle(1, 0, 1).map == 1);
    CHECK(story.battle.info.listPassID == Rooms{39, 40, 41, 42, 43, 44});
    CHECK(!story.battle.Kind().hasEquipmentAbilities);
    for (const int rankedStory : {2, 6}) {
        story.InitBattle(1, 0, rankedStory);
        CHECK(story.battle.Kind().resultIfWon == ResultUIType::WINRANK);
    }
    story.InitBattle(1, 0, 12);
    CHECK(story.battle.Kind().resultIfWon == ResultUIType::WINGUILDWAR);
    CHECK_THROWS(story.InitBattle(1, 0, 7));

    TestPeer developer(ModeType::HOST);
    developer.config.willMock = true;
    developer.config.mockMapNumber = 5;
    CHECK(developer.InitBattle(1).listPassID.size() == 10);
    CHECK(developer.battle.info.map == 5);
    developer.config.mockRoomIds = {21, 22};
    CHECK(developer.InitBattle(1).listPassID == Rooms{21, 22});
    developer.config.mockRoomIds.resize(21, 1);
    CHECK_THROWS(developer.InitBattle(1));
}

TEST_CASE("developer settings only apply to battles with a single player") {
    App app;
    const TestFolder folder;
    Storage storage(folder.path, app.log);
    Config config;
    Config::SetLevel(storage, true, 3, "3,x,7,");
    config.SetEnemyAttack(&storage, false);
    config.DebugMode(storage, {ModeType::HOST});
    CHECK(config.willMock);
    CHECK(config.mockMapNumber == 3);
    CHECK(config.mockRoomIds == std::vector<std::int32_t>{3, 7});
    config.DebugMode(storage, {ModeType::HOSTSTORY});
    CHECK(!config.willMock);
    CHECK(!config.willEnemyAttack);
    config.DebugMode(storage, {ModeType::REMOTECLIENT});
    CHECK(config.willEnemyAttack);
}

TEST_CASE("the battle knows the type of the current room and whether it is the last") {
    TestPeer server(ModeType::REMOTESERVER);
    server.InitBattle(1, 1);
    CHECK(!server.battle.IsInLastPass());
    server.battle.indexPass.Set(4);
    CHECK(server.battle.GetCurrentPassType() == TerrainType::CHEST);
    server.battle.indexPass.Set(9);
    CHECK(server.battle.IsInLastPass());
}
