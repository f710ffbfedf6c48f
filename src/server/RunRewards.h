#pragma once
#include <vector>

#include "game/battle/run/RunResult.h"
#include "game/data/StructUserRaw.h"

class GameServer;
struct BattleOrder;
struct BattleReport;
struct PlayerRecord;

// What winning a matched run brings this player. It goes into the room that the player is told of;
// a season card doubles it.
void PromiseRewards(StructInfos& room, const PlayerRecord& player, std::int64_t now);

// What the players of a battle are to get once it is reported, be it after a restart; each report
// is credited once.
void Owe(GameServer& server, const BattleOrder& order);
void Credit(GameServer& server, const BattleReport& report);

struct PlayedRun {
    std::int32_t player = 0;
    RunEnd end{};
    bool hadCard = false;     // for the season, as it began
    bool isCredited = false;  // since they left
};

// Credits the players, and whoever's boss they met once there is an end for both. Players look for
// it once they are home, so call it as soon as one has left, and again when the run is decided.
void CreditRun(GameServer& server, const StructInfos& room, const std::vector<PlayedRun>& players);

// The winner of a snowball fight may claim moon dust for it.
void CreditSnowballs(GameServer& server, const std::vector<PlayedRun>& players);

// For a season card that was ordered on the way home from a run, however late it comes.
void DoubleLastRun(GameServer& server, PlayerRecord& player);
