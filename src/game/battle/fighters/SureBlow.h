#pragma once
#include "engine/net/NetObject.h"
#include "game/battle/run/NetworkData.h"

// A blow that a command has a client report: the server takes it whatever reach and pace.
struct SureBlow {
    NetId attacker = 0;  // 0: none is under way
    DamageNetworkData told;

    bool Take(NetId by, const DamageNetworkData& report) {
        const bool isThis = attacker != 0 && attacker == by &&
                            told.defenderNetId == report.defenderNetId && told.type == report.type;
        if (isThis) attacker = 0;
        return isThis;
    }
};
