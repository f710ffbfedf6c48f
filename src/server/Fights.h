#pragma once
#include <cstdint>

class GameServer;
struct PlayerRecord;

// A fight against a player's recorded boss: of one who challenged it, or of two who met it in their
// dream.
struct Fight {
    std::int32_t challenger = 0, partner = 0;
    bool bossHasLost = false;
    std::int32_t score = 0;  // what it changed in the boss's season
    bool isRevenge = false, isRevengeable = false;
};

// The boss's player will read of it.
void KeepFight(GameServer& server, PlayerRecord& boss, const Fight& fight);
