#pragma once
#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/App.h"
#include "engine/net/NetSession.h"
#include "engine/sim/SimNetwork.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/BattleNetManager.h"
#include "game/battle/run/BattleScene.h"
#include "game/data/Data.h"

// Whole battles in one process, for tests and figures. Their players walk by themselves: to and
// fro, and into the door once it is open.

// A peer of a battle of the users 1 and 2 through ten rooms.
struct Peer {
    Peer(ModeType mode, std::int32_t userId, TeamPlayMode play = TeamPlayMode::PVE);
    void Enter(BattleAccess access);

    Player* Me() const { return app.Get<BattleScene>().Me(); }
    BattleNetClient& Client() const { return app.Get<BattleNetClient>(); }
    std::string Picture() const;  // every player with its values

    App app;
    std::uint16_t port = 0;  // its latest
    bool isCut = false;
    bool endsFights = true;  // of a server or host: its enemies soon fall by themselves
    bool walks = true;       // of a client: its player
    std::string failures;
    std::string told;  // all toasts, in their order
};

// A server, and the clients that join it.
struct Battle {
    explicit Battle(const Conditions& conditions = {.delay = 0.05, .loss = 0.1},
                    std::uint64_t seed = 1, TeamPlayMode play = TeamPlayMode::PVE);
    struct Sockets {};
    explicit Battle(Sockets);  // of this machine, in place of a simulated network

    Peer& Join(std::int32_t userId);
    Peer& Join(std::int32_t userId, std::string secret, const Net::Edition& edition = {});

    void Run(double seconds);
    void RunUntil(const std::function<bool()>& due, double atMost);
    void RunClients();          // a frame of them alone
    void SetPace(double pace);  // at 0 nobody moves on, but what was said arrives
    void Cut(Peer& peer, bool isCut);

    std::optional<SimNetwork> network;
    Net::Address address = SimNetwork::At(1);  // the server's
    const TeamPlayMode play = TeamPlayMode::PVE;
    Peer server;
    std::deque<Peer> clients;

private:
    BattleAccess AccessOf(Peer& peer, std::map<std::int32_t, std::string> secrets,
                          const Net::Edition& edition = {});
    std::uint16_t lastPort = 1;
};
