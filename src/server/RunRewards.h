#pragma once
#include <vector>

#include "game/battle/setup/RunReward.h"
#include "game/data/StructInfos.h"

class GameServer;
struct BattleSetup;
struct BattleReport;
struct PlayerRecord;

// Writes the reward for winning a matched run into `room`. A season card doubles it.
void SetWinRewards(StructInfos& room, const PlayerRecord& player, std::int64_t now);

// `SaveUnrewardedRun` stores that the players of a new battle must be rewarded when it ends.
// `CreditReport` rewards them when the battle reports its results, even after a restart of the
// server, and never twice.
void SaveUnrewardedRun(GameServer& server, const BattleSetup& setup);
void CreditReport(GameServer& server, const BattleReport& report);

struct PlayedRun {  // how a run has ended for one of its players
    std::int32_t player = 0;
    RunOutcome outcome{};
    bool hadSeasonCard = false;      // when the run started
    bool isAlreadyRewarded = false;  // whether the player got the reward when they left the run
};

// Rewards the players of a run. Call this when the first player has left, and again when the run
// has ended for all players. The last call also rewards the player whose equipment the boss had, if
// the boss has won.
void RewardRunPlayers(GameServer& server, const StructInfos& room,
                      const std::vector<PlayedRun>& players);

// Gives moon dust to the player who has invited this one to the game, but only once this player has
// a name and has won a run. Otherwise, a script could earn it by creating accounts. Call this when
// the player enters the invite code, and after each win.
void RewardInviter(GameServer& server, PlayerRecord& player);
constexpr int maxInvitedPlayers = 50;  // number of invited players who bring their inviter a reward

// Lets the winner of a snowball fight claim moon dust, and counts their wins against this friend.
void RewardSnowballFight(GameServer& server, const std::vector<PlayedRun>& players);

// Doubles the rewards of the run for which the player has ordered a season card: during the run or
// on its result screen.
void DoubleRewardsOfCardRun(GameServer& server, PlayerRecord& player);
