#pragma once
#include "tests/Mutate.h"
#include "tests/evening/TestPhone.h"

// A game server in the same thread as its clients, on simulated time. It also pretends to host
// their battles: they open at once, and tests report their results.
struct SimulatedServer {
    explicit SimulatedServer(int seed = 1) : fakeClockAndRandom(seed) { world.frozenTime.reset(); }

    void Frame() {
        FakeSystem::now += Clock::frameDuration;
        if (++frameCount % 60 == 0) world.server.notices.Update();
        if (!world.server.battles.HasFreeBattleServer()) world.RegisterBattleServer();
        for (const BattleSetup& order : std::exchange(world.receivedBattleSetups, {})) {
            battles.push_back({.matchRoomId = order.matchRoomId});
            SendBattleReport(battles.back(), 7);
        }
    }
    void RestartServer() {
        std::destroy_at(&world.server);
        std::construct_at(&world.server,
                          GameServer::Options{.folder = world.folder.path / "data", .port = 0},
                          ShippedTables(), world.settings);
    }
    // Port 0 means that the battle is over.
    void SendBattleReport(BattleReport& battle, std::uint16_t port) {
        battle.port = port;
        const std::string form = records::ToForm(BattleReportRequest{"hosts", battle});
        (void)world.server.HandleRequest({"POST", BattleReportRequest::path, "", "", form});
    }

    FakeSystem fakeClockAndRandom;
    World world;
    std::int64_t frameCount = 0;
    std::vector<BattleReport> battles;
};

// Plays random evenings with different seeds. The environment variable FUZZ=50 plays 50 times as
// many. SEED=7 plays only the evening with seed 7, and prints all requests and responses.
inline void RunWithSeeds(int count, const std::function<void(int seed, bool isVerbose)>& play) {
    const char* seedText = std::getenv("SEED");
    const int first = seedText ? std::atoi(seedText) : 1;
    const bool isOne = seedText && !std::getenv("FUZZ");
    for (int seed = first; seed < first + (isOne ? 1 : GetFuzzRoundCount(count)); ++seed) {
        CAPTURE(seed);
        play(seed, isOne);
    }
}
