#include "game/ranks/Seasons.h"

#include <algorithm>

#include "game/data/GameDay.h"
#include "game/data/SeasonalRank.h"

std::string FormatSeason(int number, int daysLeft, std::int64_t now) {
    static constexpr const char* numerals[] = {"一", "二", "三", "四", "五",
                                               "六", "七", "八", "九", "十"};
    const std::string name =
        number >= 1 && number <= 10 ? numerals[number - 1] : " " + std::to_string(number) + " ";
    const std::string line = GetToday(now).substr(0, 4) + " 第" + name + "赛季";
    if (daysLeft < 1) return line + "已结束";
    return daysLeft == 1 ? line + "最后一天" : line + " " + std::to_string(daysLeft) + " 天后结束";
}

DuelReward GetNextDuelReward(const SeasonalRankStatus& season, int daysLeft) {
    static constexpr int maxRewardedDuels = 120;
    const bool isBought = season.unlockedPaid != 0, hasLegend = season.legend5 != 0;
    const int rewardedDuels = std::min(season.battleTotal, maxRewardedDuels);
    // `season.paid` is the number of duels for which the player has already claimed the paid
    // rewards. Claiming the first paid reward, a legendary item, does not change `season.paid`.
    const int paid =
        isBought && hasLegend ? std::max(season.paid, DuelReward::duelsPerReward) : season.paid;
    const int unclaimedDuels =
        std::max(rewardedDuels - season.free, isBought ? rewardedDuels - paid : 0);
    const bool canClaimLegend =
        isBought && !hasLegend && season.battleTotal >= DuelReward::duelsPerReward;
    if (canClaimLegend || unclaimedDuels >= DuelReward::duelsPerReward)
        return {true, DuelReward::duelsPerReward};
    if (season.battleTotal > maxRewardedDuels || daysLeft < 1) return {};
    return {false, unclaimedDuels};
}
