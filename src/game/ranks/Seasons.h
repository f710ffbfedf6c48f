#pragma once
#include <string>

#include "game/data/SeasonalRank.h"

// A season's name and how long it still runs, such as "2026 第三赛季 12 天后结束". Its last day
// counts.
std::string FormatSeason(int number, int daysLeft, std::int64_t now);

// Each five duels of a season bring a reward.
struct DuelReward {
    static constexpr int duels = 5;
    bool isReady = false;
    int fought = 0;  // towards the next one
    bool operator==(const DuelReward&) const = default;
};
DuelReward GetNextDuelReward(const SeasonalRankStatus& season, int daysLeft);
