#pragma once
#include <string>
#include <vector>

#include "game/account/requests/SocialRequests.h"

// What boards tell of places, which count from 1.

// On the board of equipment, players of the same score share a place.
std::vector<int> ComputeRanks(const std::vector<pantheonData>& players, bool areShared);

std::string FormatRank(int place);                   // "-" for none, "2K" for 2,500
std::string FormatPercentile(int place, int total);  // how many of all players are behind
