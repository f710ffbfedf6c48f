#pragma once
#include "engine/net/NetObject.h"
#include "game/battle/run/NetworkData.h"

// A blow that a command has a client report: the server takes it whatever reach and pace.
struct ForcedHit {
    NetId attacker = 0;  // 0: none is under way
    DamageNetworkData expectedReport;

    bool TryConsume(NetId by, const DamageNetworkData& report) {
        const bool isThis = attacker != 0 && attacker == by &&
                            expectedReport.defenderNetId == report.defenderNetId &&
                            expectedReport.type == report.type;
        if (isThis) attacker = 0;
        return isThis;
    }
};
