#pragma once
#include <string>

#include "engine/anim/Machine.h"
#include "engine/net/ReliableTransport.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/RoomPieces.h"
#include "game/battle/run/BattleHost.h"
#include "game/data/Tables.h"
#include "game/match/BattleOrder.h"

// Opens the battles that are ordered, plays them, and reports when players may come and how each
// has ended. It has no thread of its own.
class BattleRooms {
public:
    // Players reach the battles at this address of the machine. With a port, they come from the
    // same machine, one battle after another.
    BattleRooms(const Tables& tables, const std::string& address, std::uint16_t port = 0);

    void Open(const BattleOrder& order);
    double Play(double now) { return host.Play(now); }  // see BattleHost
    std::size_t Count() const { return host.Count(); }

    std::vector<BattleReport> reports;  // new ones, for the caller to take

private:
    std::uint16_t Start(App& battle, const BattleOrder& order) const;

    const Tables& tables;
    const PassGrids grids;
    const RoomPieces pieces;
    const Machines machines;
    const Net::Edition edition;
    const Net::Address address;
    BattleHost host;
};
