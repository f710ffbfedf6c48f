#include "game/ranks/SeasonalRankEnemies.h"

#include <algorithm>

static std::string From(int score, int step) { return std::to_string(score / step * step) + "+"; }

std::string FormatApproximateScore(int score) { return From(score, 100); }

std::string FormatApproximateEquipScore(int score) {
    return score < 1000 ? From(score, 100) : From(std::min(score, 6000), 1000);
}
