#pragma once
#include "engine/net/NetObject.h"
#include "game/battle/fighters/Damage.h"

// A hit that a client reports because of a console command. The server accepts it without checking
// distance or attack speed.
struct ForcedHit {
    NetId attackerId = 0;  // 0: no hit is expected
    DamageNetworkData expectedReport;

    bool AcceptIfExpected(NetId reportedAttackerId, const DamageNetworkData& report) {
        const bool isExpected = attackerId != 0 && attackerId == reportedAttackerId &&
                                expectedReport.defenderNetId == report.defenderNetId &&
                                expectedReport.type == report.type;
        if (isExpected) attackerId = 0;
        return isExpected;
    }
};
