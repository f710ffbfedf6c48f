// Checks a release while many players are online: the game server restarts, and players use two
// versions of the app from then on.
#include "engine/net/KeyedHash.h"
#include "engine/webrtc/IceCredentials.h"
#include "game/account/requests/InviteRequests.h"
#include "tests/evening/SimulatedServer.h"

namespace {

// A battle server of one release. Its battles open at once, and last for half a minute or more.
struct SimulatedHost {
    struct Battle {
        BattleReport report;
        std::vector<std::int32_t> players;
        double endsAt;
    };

    void Frame(SimulatedServer& game) {
        GameServer& server = game.world.server;
        if (!isStopping && !server.battles.HasFreeBattleServer(version))
            server.battles.RegisterBattleServer(
                {.address = "127.0.0.9", .edition = version, .id = version},
                [&](const BattleSetup* setup) {
                    if (setup) newBattles.push_back(*setup);
                },
                [] { return true; }, "127.0.0.9");
        for (const BattleSetup& setup : std::exchange(newBattles, {})) {
            Battle& battle = battles.emplace_back(BattleReport{.matchRoomId = setup.matchRoomId});
            for (const ExpectedPlayer& guest : setup.guests) battle.players.push_back(guest.userId);
            battle.endsAt = FakeSystem::now + 30 + RandomInt(60);
            game.SendBattleReport(battle.report, 7000);
        }
        std::erase_if(battles, [&](Battle& battle) {
            if (FakeSystem::now < battle.endsAt) return false;
            for (const std::int32_t player : battle.players)
                battle.report.ends.push_back({player, RunOutcome::Won});
            game.SendBattleReport(battle.report, 0);
            return true;
        });
    }

    const std::string version;
    bool isStopping = false;
    std::vector<BattleSetup> newBattles{};
    std::vector<Battle> battles{};
};

// A player who plays one run after the other with strangers.
struct RunPlayer : TestPlayer {
    RunPlayer(World& world, const std::string& name, const std::string& version)
        : TestPlayer(world, name) {
        battleVersion = version;
    }

    // What the phone does once a second. Returns why a search has failed, or "".
    std::string Play() {
        if (!room.empty()) {
            if (GetAccount().profile.medal == medals) return "";
            ++wonRuns;
            room.clear();
            (void)TrySend(InviteReadyRequest{});  // the phone is at home
            return "";
        }
        const auto ticket = TrySend(GetTicketRequest{});
        // After a restart, the server does not know the search any more.
        if (!ticket.data) return GetRefusal(CreateTicketRequest{.players = {{.userId = id}}});
        if (ticket.data->status == "error") return "the battle has failed";
        if (!ticket.data->assignment) return "";
        room = ticket.data->assignment->roomId;
        medals = GetAccount().profile.medal;
        const auto infos = TrySend(GetRoomRequest{.matchRoomId = room});
        if (!infos.data) return infos.message;
        const auto [user, password] = Net::MakeIceCredentials(static_cast<std::uint64_t>(id),
                                                              Net::DeriveKey(infos.data->secret));
        relayQuery = user + ":" + password;
        return "";
    }

    std::string room;        // ID of the current battle
    std::string relayQuery;  // with which a browser connects to it if its network blocks UDP
    int medals = 0, wonRuns = 0;
};

}  // namespace

TEST_CASE("a release in the middle of an evening costs no player a battle") {
    SimulatedServer game;
    GameServer& server = game.world.server;
    SimulatedHost oldHost{"12/34"}, newHost{Battles::GetBattleVersion()};
    std::list<RunPlayer> players;
    for (int i = 0; i < 50; ++i)
        players.emplace_back(game.world, "p" + std::to_string(i), oldHost.version);
    std::map<std::string, int> failures;
    const auto play = [&](int seconds) {
        for (int second = 0; second < seconds; ++second, FakeSystem::now += 1) {
            for (SimulatedHost* host : {&oldHost, &newHost}) host->Frame(game);
            for (RunPlayer& player : players)
                if (const std::string failure = player.Play(); !failure.empty())
                    ++failures[player.battleVersion + " " + failure];
            CHECK(server.battles.CountLocalBattles() == 0);
        }
    };
    const auto countWonRuns = [&](const std::string& version) {
        int runs = 0;
        for (RunPlayer& player : players)
            if (player.battleVersion == version) runs += std::exchange(player.wonRuns, 0);
        return runs;
    };
    newHost.isStopping = true;  // has not been started yet
    play(120);
    CHECK(countWonRuns(oldHost.version) > 50);

    newHost.isStopping = false;
    const auto isPlaying = [](const RunPlayer& player) { return !player.room.empty(); };
    REQUIRE(std::ranges::count_if(players, isPlaying) > 10);
    game.RestartServer();
    for (RunPlayer& player : players) {
        if (!isPlaying(player)) continue;
        CHECK(server.battles.FindRelayedPlayer(player.relayQuery));
        // Some phones have closed the app in the meantime.
        CHECK(player.SendRequest(InfoMeRequest{.isSignIn = true}).canReturnToBattle);
    }
    // Half of the players get the new version when they return home.
    for (int second = 0; second < 120; ++second) {
        play(1);
        for (RunPlayer& player : players)
            if (player.id % 2 == 0 && !isPlaying(player)) player.battleVersion = newHost.version;
    }
    CHECK(failures.empty());
    for (const SimulatedHost* host : {&oldHost, &newHost}) {
        CHECK(countWonRuns(host->version) > 25);
        for (const SimulatedHost::Battle& battle : host->battles)
            for (const std::int32_t id : battle.players)
                CHECK(std::ranges::find(players, id, &RunPlayer::id)->battleVersion ==
                      host->version);
    }

    // When the old release ends, its last battles continue, also for players who close the app.
    // They have to update afterwards.
    oldHost.isStopping = true;
    play(45);
    CHECK(!oldHost.battles.empty());
    for (const SimulatedHost::Battle& battle : oldHost.battles)
        for (RunPlayer& player : players)
            if (std::ranges::count(battle.players, player.id) > 0)
                CHECK(player.SendRequest(GetTicketRequest{}).assignment);
    play(75);
    CHECK(oldHost.battles.empty());
    REQUIRE(failures.size() == 1);
    CHECK(failures.begin()->first == "12/34 OtherVersion");
}
