#include "game/battle/run/RunResult.h"

RunResult Doubled(const RunResult& result) {
    return {2 * result.star, 2 * result.medal, 2 * result.wins, 2 * result.points};
}

RunResult ForWinning(bool hasSeasonCard) {
    constexpr RunResult usual{.star = 12, .medal = 1, .wins = 1, .points = 1};
    return hasSeasonCard ? Doubled(usual) : usual;
}

RunResult ResultOf(RunEnd end, const RunResult& promised, bool isTired) {
    if (end == RunEnd::Lost) return {};
    if (end == RunEnd::LostInLastRoom) return {.star = promised.star / 2};
    return isTired ? RunResult{.star = promised.star} : promised;
}
