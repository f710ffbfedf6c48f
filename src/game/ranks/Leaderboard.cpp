#include "game/ranks/Leaderboard.h"

#include <cmath>
#include <cstdio>

std::vector<int> ComputeRanks(const std::vector<pantheonData>& players, bool areShared) {
    std::vector<int> places;
    for (int i = 0; i < std::ssize(players); ++i) {
        const bool isTie = areShared && i > 0 && players[i].score == players[i - 1].score;
        places.push_back(isTie ? places.back() : i + 1);
    }
    return places;
}

std::string FormatRank(int place) {
    if (place < 1) return "-";
    if (place >= 10000) return std::to_string(place / 10000) + "W";
    return place > 1000 ? std::to_string(place / 1000) + "K" : std::to_string(place);
}

std::string FormatPercentile(int place, int total) {
    const double share = total > 0 ? double(total - place) / total : 0;
    char text[32];
    std::snprintf(text, sizeof text, "%.2f", std::floor(share * 10000 + 1e-6) / 100);
    return std::string("超过 ") + text + "% 的玩家";
}
