#include "game/ranks/SeasonalRankEnemies.h"

#include <algorithm>

static std::string FormatMinimum(int score, int step) {
    return std::to_string(score / step * step) + "+";
}

std::string FormatApproximateScore(int score) { return FormatMinimum(score, 100); }

std::string FormatApproximateEquipScore(int score) {
    return score < 1000 ? FormatMinimum(score, 100) : FormatMinimum(std::min(score, 6000), 1000);
}
