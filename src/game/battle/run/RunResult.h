#pragma once
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

// How a run has ended for one of its players. Who left it before the last room has lost, whatever
// became of the other.
ENUM(RunOutcome, Lost, LostInLastRoom, Won)

// What a run brings one of its players.
struct RunReward {
    std::int32_t star = 0, medal = 0, wins = 0;
    std::int32_t points = 0;  // towards gem chests
    RECORD(RunReward, star, medal, wins, points)
    bool operator==(const RunReward&) const = default;
};

// What a run has brought a player, as the game server has booked it.
struct CreditedRun {
    std::int32_t room = 0;  // its number
    RunReward brought;
    RECORD(CreditedRun, room, brought)
    bool operator==(const CreditedRun&) const = default;
};

// Season cards double everything. Game server and client both go by these three.
RunReward Doubled(const RunReward& result);
RunReward GetWinReward(bool hasSeasonCard);
// `promised` is for winning, by the card as the run began; who is tired has had all of today's but
// the dust.
RunReward CalculateReward(RunOutcome end, const RunReward& promised, bool isTired);
