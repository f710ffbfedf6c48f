#include "game/battle/setup/RunReward.h"

RunReward GetDoubledReward(const RunReward& reward) {
    return {2 * reward.star, 2 * reward.medal, 2 * reward.wins, 2 * reward.points};
}

RunReward GetWinReward(bool hasSeasonCard) {
    constexpr RunReward standardReward{.star = 12, .medal = 1, .wins = 1, .points = 1};
    return hasSeasonCard ? GetDoubledReward(standardReward) : standardReward;
}

RunReward CalculateReward(RunOutcome outcome, const RunReward& promised, bool isTired) {
    if (outcome == RunOutcome::Lost) return {};
    if (outcome == RunOutcome::LostInLastRoom) return {.star = promised.star / 2};
    return isTired ? RunReward{.star = promised.star} : promised;
}
