#include "game/ranks/Leaderboard.h"

#include <cmath>
#include <cstdio>

std::vector<int> ComputeRanks(const std::vector<pantheonData>& players, bool areTiesShared) {
    std::vector<int> ranks;
    for (int i = 0; i < std::ssize(players); ++i) {
        const bool isTie = areTiesShared && i > 0 && players[i].score == players[i - 1].score;
        ranks.push_back(isTie ? ranks.back() : i + 1);
    }
    return ranks;
}

std::string FormatRank(int rank) {
    if (rank < 1) return "-";
    if (rank >= 10000) return std::to_string(rank / 10000) + "W";
    return rank > 1000 ? std::to_string(rank / 1000) + "K" : std::to_string(rank);
}

std::string FormatPercentile(int rank, int total) {
    const double fraction = total > 0 ? double(total - rank) / total : 0;
    char text[32];
    std::snprintf(text, sizeof text, "%.2f", std::floor(fraction * 10000 + 1e-6) / 100);
    return std::string("超过 ") + text + "% 的玩家";
}
