#pragma once
#include "game/account/Api.h"
#include "game/match/BattleRooms.h"

// Hosts battles for a game server on another machine: asks it for rooms, one after another, and
// tells it how they go. Its app has Data, Web and WorldTime.
class BattleOutpost final : public Tracked {
public:
    struct Place {
        std::string server;      // the game server's address
        std::string key;         // by which it knows us
        std::string address;     // where players reach the battles
        std::uint16_t port = 0;  // where all come, one battle after another; 0: each has its own
    };
    BattleOutpost(App& app, const Tables& tables, Place place);

    // To be called 60 times a second. The battles don't wait for it.
    void Frame();

private:
    Task<> TakeOrders();
    Task<> Tell(BattleReport report);

    App& app;
    const Place place;
    Api orders, reports;
    BattleRooms rooms;
};
