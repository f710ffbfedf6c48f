#include "game/data/LevelGates.h"

#include <limits>

static int GetMedalsForLevel(const Tables& tables, int level) {
    const MedalData* row = tables.GetMedalByLevel(level).second;
    return row ? row->medal : std::numeric_limits<int>::max();
}

int GetMedalsForPvp(const Tables& tables) { return GetMedalsForLevel(tables, 6); }

bool GetGuildModeEnable(const Tables& tables, int medal) {
    return medal >= GetMedalsForLevel(tables, 5);
}
bool GetPvpModeEnable(const Tables& tables, int medal) { return medal >= GetMedalsForPvp(tables); }
