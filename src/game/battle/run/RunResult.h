#pragma once
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

// How a run has ended for one of its players. Who left it before the last room has lost, whatever
// became of the other.
ENUM(RunEnd, Lost, LostInLastRoom, Won)

// What a run brings one of its players.
struct RunResult {
    std::int32_t star = 0, medal = 0, wins = 0;
    std::int32_t points = 0;  // towards gem chests
    RECORD(RunResult, star, medal, wins, points)
    bool operator==(const RunResult&) const = default;
};

// What a run has brought a player, as the game server has booked it.
struct BookedRun {
    std::int32_t room = 0;  // its number
    RunResult brought;
    RECORD(BookedRun, room, brought)
    bool operator==(const BookedRun&) const = default;
};

// Season cards double everything. Game server and client both go by these three.
RunResult Doubled(const RunResult& result);
RunResult ForWinning(bool hasSeasonCard);
// `promised` is for winning, by the card as the run began; who is tired has had all of today's but
// the dust.
RunResult ResultOf(RunEnd end, const RunResult& promised, bool isTired);
