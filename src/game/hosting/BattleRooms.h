#pragma once
#include <map>
#include <mutex>
#include <string>

#include "engine/net/UdpSocket.h"
#include "game/battle/run/BattleHost.h"
#include "game/battle/run/BattleServices.h"
#include "game/hosting/BattleSetup.h"

// Opens the battles that are ordered, plays them on threads of its own, and reports when players
// may come and how each has ended.
class BattleRooms {
public:
    struct Options {
        std::string listen{};  // an address of this machine, in numbers; empty: all that it has
        std::pair<std::uint16_t, std::uint16_t> ports{};  // the first and the last; 0: any free one
        bool isLocal = false;  // for a client on this machine, one battle after another
    };
    // Throws when the content for battles is missing or broken.
    BattleRooms(const Tables& tables, const Options& place);

    void Open(BattleSetup order);
    std::vector<BattleReport> TakeReports();  // the new ones
    bool HasReports();
    std::size_t Count() const { return host.Count(); }
    bool IsFull() const;                     // with as many battles as it has ports
    std::string PortFailure() const;         // why another would find none; empty when it would
    std::string GetProtocolVersion() const;  // of its rules and tables, as text
    double TakeMaxFrameDelay() { return host.TakeMaxFrameDelay(); }  // see BattleHost

private:
    std::unique_ptr<App> Make(const BattleSetup& order, std::vector<PlayerOutcome>& ends);
    std::uint16_t Start(App& battle, const BattleSetup& order) const;
    std::unique_ptr<Net::UdpSocket> OpenPort(const Net::Address& address) const;
    void Report(BattleReport report);
    bool HasLeft(const std::string& matchRoomId, std::int32_t userId);
    void Forget(const BattleSetup& order);
    class LeaverCheck;

    const BattleContent content;
    const Net::ProtocolVersion protocolVersion;
    const Options place;
    const Net::Address address;
    std::mutex mutex;  // guards the next two
    std::vector<BattleReport> reports;
    std::map<std::int32_t, std::string>
        latestRoomOf;  // the room to which each player was sent last
    BattleHost host;
};
