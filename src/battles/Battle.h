#pragma once
#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/App.h"
#include "engine/net/NetSession.h"
#include "engine/sim/SimNetwork.h"
#include "game/battle/commands/Commands.h"
#include "game/battle/run/BattleData.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/BattleNetManager.h"
#include "game/battle/run/BattleScene.h"
#include "game/data/Data.h"
#include "game/data/StructUserRaw.h"

class Player;

// Whole battles in one process, for tests, figures and the commands of `inspect battle`.

// Who plays, and where.
struct Setup {
    struct Guest {
        StructUserRaw user;
        int loadout = 1;
    };
    static Guest Plain(std::int32_t userId) { return {{.profile = {.user = userId}}}; }

    std::vector<Guest> guests = {Plain(1), Plain(2)};
    std::optional<Guest> boss;  // whose equipment drives the player boss
    TeamPlayMode play = TeamPlayMode::PVE;
    std::int32_t seed = 987654321;
    int map = 0, level = 0;  // of the enemies; 0: as seed and players have it
    int story = 0;           // for a peer that plays it alone
    bool bots = true;        // the players play by themselves; else nobody is at their sticks
    bool truce = true;       // enemies soon give up by themselves
};

struct Peer {
    Peer(ModeType mode, std::int32_t userId, const Setup& setup = {});
    void Enter(BattleAccess access);

    Player* Me() const;
    BattleNetClient& Client() const { return app.Get<BattleNetClient>(); }
    int Pass() const { return app.Get<BattleData>().indexPass.Get(); }

    App app;
    std::uint16_t port = 0;  // its latest
    bool isCut = false;
    std::string failures;
    std::string told;  // all toasts, in their order

private:
    const bool plays, endsFights;
};

// A server, and the clients that join it.
struct Battle {
    explicit Battle(const Conditions& conditions = {.delay = 0.05, .loss = 0.1},
                    std::uint64_t seed = 1, Setup setup = {});
    struct Sockets {};
    explicit Battle(Sockets, Setup setup = {});  // of this machine, in place of a simulated network

    Peer& Join(std::int32_t userId);
    Peer& Join(std::int32_t userId, std::string secret, const Net::Edition& edition = {});

    void Run(double seconds);
    void RunUntil(const std::function<bool()>& due, double atMost);
    void RunClients();          // a frame of them alone
    void SetPace(double pace);  // at 0 nobody moves on, but what was said arrives
    void Cut(Peer& peer, bool isCut);

    // Lets all that was said arrive, and compares everything that the network keeps equal. Names
    // what a client with a player has otherwise than the server; empty when nothing.
    std::string Difference();

    BattlePeers Peers();  // the latest client of each player

    const Setup setup;
    std::optional<SimNetwork> network;
    Net::Address address = SimNetwork::At(1);  // the server's
    Peer server;
    std::deque<Peer> clients;

private:
    std::map<std::int32_t, std::string> Secrets() const;
    BattleAccess AccessOf(Peer& peer, std::map<std::int32_t, std::string> secrets,
                          const Net::Edition& edition = {});
    std::uint16_t lastPort = 1;
};

const Tables& BattleTables();  // read once for the process
