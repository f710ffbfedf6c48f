#include "engine/webrtc/IceCredentials.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/data/MyAccount.h"
#include "game/hosting/BattleWorker.h"
#include "tests/http/BrowserWebSocket.h"
#include "tests/match/BattleClient.h"

namespace {

// A player in a browser whose network blocks UDP.
struct RelayedClient : BattleClient {
    RelayedClient(World& world, const std::string& name) : BattleClient(world, name) {
        scenes.Register("BattleScene", [this, &world](Object& scene) {
            ConnectionSettings settings = AccessToBattle(app);
            settings.openSocket = [this, &world](const Net::Address&) {
                return std::make_unique<BrowserWebSocket>(world.server.Port(),
                                                          MakeQuery(GetSecret()));
            };
            BattleScene::Open(scene, std::move(settings));
        });
    }

    const std::string& GetSecret() { return app.Get<MatchData>().info.secret; }
    std::string MakeQuery(const std::string& secret) const {
        const auto [name, password] = Net::MakeIceCredentials(
            static_cast<std::uint64_t>(data.me->userId), Net::DeriveKey(secret));
        return name + ":" + password;
    }
};

}  // namespace

TEST_CASE("match: players whose networks block UDP play over the game server") {
    World world;
    RelayedClient ann(world, "ann"), bob(world, "bob");
    BattleServerApp battleServerApp;
    std::optional<BattleWorker> battleServer;
    SUBCASE("the game server hosts the battle") {}
    SUBCASE("a battle server hosts it, and its router does not let it reach its public address") {
        const std::string server = "http://127.0.0.1:" + std::to_string(world.server.Port());
        battleServer.emplace(battleServerApp, AllTables(),
                             BattleWorker::Options{server, "hosts", "203.0.113.1"});
        ann.runAfterFrame = [&] {
            world.server.Poll();
            battleServer->Frame();
        };
        REQUIRE(PlayUntil({&ann}, [&] { return world.server.battles.HasFreeBattleServer(); }));
    }
    for (RelayedClient* client : {&ann, &bob}) client->matchmaking->SingleAsync();
    REQUIRE(PlayUntil({&ann, &bob}, [&] { return HasMetCompanion(ann) && HasMetCompanion(bob); }));
    CHECK((ann.app.Get<MatchData>().info.ip == "203.0.113.1") == battleServer.has_value());

    // Only Ann can use her connection, and only during the battle.
    const auto isRefused = [&](const std::string& query) {
        BrowserWebSocket stranger(world.server.Port(), query);
        Net::Address from;
        Net::Bytes datagram;
        PlayUntil({&ann, &bob}, [&] {
            stranger.Receive(from, datagram);
            return !stranger.response.empty();
        });
        return stranger.response.starts_with("HTTP/1.1 403");
    };
    for (const std::string& query :
         {ann.MakeQuery(bob.GetSecret()), std::string("user999:0"), std::string()})
        CHECK(isRefused(query));
    const std::string query = ann.MakeQuery(ann.GetSecret());
    const std::string room = ann.app.Get<MatchData>().info.matchRoomId;
    for (RelayedClient* client : {&ann, &bob}) client->app.Get<BattleNetClient>().ForceQuit();
    REQUIRE(PlayUntil({&ann, &bob}, [&] {
        return !world.server.battles.FindJoinableRoom(room, ann.data.me->userId);
    }));
    CHECK(isRefused(query));
}
