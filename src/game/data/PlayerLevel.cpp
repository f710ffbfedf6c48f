#include "game/data/PlayerLevel.h"

#include <algorithm>

PlayerLevel GetLevel(const std::vector<MedalData>& medals, int medal) {
    constexpr PlayerLevel highest{30, 1, 1};
    const auto next =
        std::ranges::find_if(medals, [medal](const MedalData& row) { return row.medal > medal; });
    if (next == medals.end()) return highest;
    const int level = next->level - 1;
    int start = -1;
    for (const MedalData& row : medals)
        if (row.level == level) start = row.medal;
    if (start < 0) return {1, 1, 0};  // fewer medals than the first level requires
    return {level, next->medal - start, medal - start};
}

PlayerLevel GetLevel(const Tables& tables, int medal) {
    return GetLevel(tables.GetAllMedals(), medal);
}
