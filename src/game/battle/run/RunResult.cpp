#include "game/battle/run/RunResult.h"

RunResult ForWinning(bool hasSeasonCard) {
    const int times = hasSeasonCard ? 2 : 1;
    return {.star = 12 * times, .medal = times, .wins = times, .points = times};
}

RunResult ResultOf(RunEnd end, const RunResult& promised, bool isTired) {
    if (end == RunEnd::Lost) return {};
    if (end == RunEnd::LostInLastRoom) return {.star = promised.star / 2};
    return isTired ? RunResult{.star = promised.star} : promised;
}
