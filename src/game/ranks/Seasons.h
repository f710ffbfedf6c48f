#pragma once
#include <string>

struct SeasonalRankStatus;

// Returns the name of a season and when it ends, such as "2026 第三赛季 12 天后结束".
// `daysLeft` includes the last day.
std::string FormatSeason(int number, int daysLeft, std::int64_t now);

// The progress to the next reward for ranked duels. Rewards are five duels apart.
struct DuelReward {
    static constexpr int duelsPerReward = 5;
    bool isRewardReady = false;
    int duelsSinceReward = 0;
    bool operator==(const DuelReward&) const = default;
};
DuelReward GetNextDuelReward(const SeasonalRankStatus& season, int daysLeft);
