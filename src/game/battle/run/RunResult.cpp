#include "game/battle/run/RunResult.h"

static constexpr int starForLastRoom = 6;

RunResult ForWinning(bool hasSeasonCard) {
    const int times = hasSeasonCard ? 2 : 1;
    return {.star = 12 * times, .medal = times, .wins = times, .points = times};
}

RunResult ResultOf(RunEnd end, const RunResult& promised, bool isTired, bool hasSeasonCard) {
    if (end == RunEnd::Lost) return {};
    if (end == RunEnd::LostInLastRoom) return {.star = starForLastRoom * (hasSeasonCard ? 2 : 1)};
    return isTired ? RunResult{.star = promised.star} : promised;
}
