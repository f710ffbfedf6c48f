#pragma once
#include <map>
#include <mutex>
#include <string>

#include "engine/net/ReliableTransport.h"
#include "game/battle/run/BattleHost.h"
#include "game/battle/run/BattleServices.h"
#include "game/match/BattleOrder.h"

// Opens the battles that are ordered, plays them on threads of its own, and reports when players
// may come and how each has ended.
class BattleRooms {
public:
    // Players reach the battles at this address of the machine. With a port, they come from the
    // same machine, one battle after another. Throws when the content for battles is missing or
    // broken.
    BattleRooms(const Tables& tables, const std::string& address, std::uint16_t port = 0);

    void Open(BattleOrder order);
    std::vector<BattleReport> TakeReports();  // the new ones
    std::size_t Count() const { return host.Count(); }
    double TakeLateness() { return host.TakeLateness(); }  // see BattleHost

private:
    std::unique_ptr<App> Make(const BattleOrder& order, std::vector<PlayerEnd>& ends);
    std::uint16_t Start(App& battle, const BattleOrder& order) const;
    void Report(BattleReport report);
    bool HasLeft(const std::string& matchRoomId, std::int32_t userId);
    void Forget(const BattleOrder& order);
    class Attendance;

    const BattleContent content;
    const Net::Edition edition;
    const Net::Address address;
    std::mutex mutex;  // guards the next two
    std::vector<BattleReport> reports;
    std::map<std::int32_t, std::string> latest;  // the room to which each player was sent last
    BattleHost host;
};
