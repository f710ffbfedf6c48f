#pragma once
#include <string>
#include <vector>

#include "game/account/requests/SocialRequests.h"

// Functions for ranks on leaderboards, which start at 1.

// Returns the rank of each player. `players` must start with the best one. If `areTiesShared` is
// true, players with the same score have the same rank, as on the leaderboard for equipment.
std::vector<int> ComputeRanks(const std::vector<pantheonData>& players, bool areTiesShared);

std::string FormatRank(int rank);  // "-" without a rank, "2K" for 2,500, "1W" for 12,000
// returns "超过 90.00% 的玩家" (ahead of 90 % of the players) for rank 10 of 100
std::string FormatPercentile(int rank, int total);
