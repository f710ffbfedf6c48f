#include "engine/webrtc/IceCredentials.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/data/MyAccount.h"
#include "tests/http/BrowserWebSocket.h"
#include "tests/match/BattleClient.h"

TEST_CASE("match: a player whose network blocks UDP plays over the game server") {
    World world;
    BattleClient ann(world, "ann"), bob(world, "bob");
    const auto makeQuery = [&](const std::string& secret) {
        const auto [name, password] = Net::MakeIceCredentials(
            static_cast<std::uint64_t>(ann.data.me->userId), Net::DeriveKey(secret));
        return name + ":" + password;
    };
    ann.scenes.Register("BattleScene", [&](Object& scene) {
        ConnectionSettings settings = AccessToBattle(ann.app);
        settings.openSocket = [&](const Net::Address&) {
            return std::make_unique<BrowserWebSocket>(
                world.server.Port(), makeQuery(ann.app.Get<MatchData>().info.secret));
        };
        BattleScene::Open(scene, std::move(settings));
    });
    for (BattleClient* client : {&ann, &bob}) client->matchmaking->SingleAsync();
    REQUIRE(PlayUntil({&ann, &bob}, [&] { return HasMetCompanion(ann) && HasMetCompanion(bob); }));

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
    CHECK(isRefused(makeQuery(bob.app.Get<MatchData>().info.secret)));
    CHECK(isRefused("user999:0"));
    CHECK(isRefused(""));
    const std::string query = makeQuery(ann.app.Get<MatchData>().info.secret);
    const std::string room = ann.app.Get<MatchData>().info.matchRoomId;
    for (BattleClient* client : {&ann, &bob}) client->app.Get<BattleNetClient>().ForceQuit();
    REQUIRE(PlayUntil({&ann, &bob}, [&] {
        return !world.server.battles.FindJoinableRoom(room, ann.data.me->userId);
    }));
    CHECK(isRefused(query));
}
