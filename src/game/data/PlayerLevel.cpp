#include "game/data/PlayerLevel.h"

#include <algorithm>

#include "game/data/LevelRows.h"
#include "game/data/Tables.h"

PlayerLevel GetLevel(const std::vector<MedalData>& medals, int medal) {
    constexpr PlayerLevel highest{30, 1, 1};
    const auto nextLevel =
        std::ranges::find_if(medals, [medal](const MedalData& row) { return row.medal > medal; });
    if (nextLevel == medals.end()) return highest;
    const int level = nextLevel->level - 1;
    int startMedals = -1;
    for (const MedalData& row : medals)
        if (row.level == level) startMedals = row.medal;
    // the player has fewer medals than the first level requires
    if (startMedals < 0) return {1, 1, 0};
    return {level, nextLevel->medal - startMedals, medal - startMedals};
}

PlayerLevel GetLevel(const Tables& tables, int medal) {
    return GetLevel(tables.GetAllMedals(), medal);
}
