#include "game/battle/setup/RunReward.h"

RunReward Doubled(const RunReward& result) {
    return {2 * result.star, 2 * result.medal, 2 * result.wins, 2 * result.points};
}

RunReward GetWinReward(bool hasSeasonCard) {
    constexpr RunReward usual{.star = 12, .medal = 1, .wins = 1, .points = 1};
    return hasSeasonCard ? Doubled(usual) : usual;
}

RunReward CalculateReward(RunOutcome end, const RunReward& promised, bool isTired) {
    if (end == RunOutcome::Lost) return {};
    if (end == RunOutcome::LostInLastRoom) return {.star = promised.star / 2};
    return isTired ? RunReward{.star = promised.star} : promised;
}
