#include "game/data/LevelGates.h"

#include <limits>

#include "game/data/LevelRows.h"
#include "game/data/Tables.h"

static int GetMedalsRequiredForLevel(const Tables& tables, int level) {
    const MedalData* row = tables.GetMedalByLevel(level).second;
    return row ? row->medal : std::numeric_limits<int>::max();
}

int GetMedalsToUnlockPvp(const Tables& tables) { return GetMedalsRequiredForLevel(tables, 6); }

bool GetGuildModeEnable(const Tables& tables, int medal) {
    return medal >= GetMedalsRequiredForLevel(tables, 5);
}
bool GetPvpModeEnable(const Tables& tables, int medal) {
    return medal >= GetMedalsToUnlockPvp(tables);
}
