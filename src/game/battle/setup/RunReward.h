#pragma once
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

// How a battle has ended for one of its players. Players who leave before the last room have lost,
// even if their companion wins.
ENUM(RunOutcome, Lost, LostInLastRoom, Won)

struct RunReward {
    std::int32_t star = 0;  // stardust, a currency
    std::int32_t medal = 0;
    std::int32_t wins = 0;    // wins that count towards chests
    std::int32_t points = 0;  // points that count towards gem chests
    RECORD(RunReward, star, medal, wins, points)
    bool operator==(const RunReward&) const = default;
};

struct CreditedRun {        // a battle whose reward the game server has added to the account
    std::int32_t room = 0;  // number of the battle's room on the game server
    RunReward brought;
    RECORD(CreditedRun, room, brought)
    bool operator==(const CreditedRun&) const = default;
};

// The functions below calculate rewards, both on the game server and on the client. A season card
// doubles the whole reward.
RunReward GetDoubledReward(const RunReward& reward);
RunReward GetWinReward(bool hasSeasonCard);
// `promised`: the reward for winning, already doubled if the player has a season card. `isTired`:
// the player has reached today's limit and only gets stardust.
RunReward CalculateReward(RunOutcome outcome, const RunReward& promised, bool isTired);
