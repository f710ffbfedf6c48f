#pragma once
#include <cstdint>

class GameServer;
struct PlayerRecord;

// Ranked seasons and those of the guild war last a month each, and are counted within the year.
struct Season {
    std::int32_t id = 0;              // of its own among all years
    std::int32_t number = 0;          // 1 to 12
    std::int64_t start = 0, end = 0;  // first and last second
};
Season SeasonAt(std::int64_t now);

// What a place in either brings: an achievement once, or 0 for none, and for the season that
// follows the trail that players leave in battle.
struct Prize {
    int moonChests, achievement, honor;
};
void OwePrize(GameServer& server, std::int32_t player, const Prize& prize);

// Owes theirs to the best of a ranked season that is over. Its board loses each player with their
// first change after it, so this goes into the file before any.
void EndRankedSeason(GameServer& server);

// Between two requests: gives a few of those that are owed.
void GivePrizes(GameServer& server);
